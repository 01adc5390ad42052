/*
 * Starts services and sends them requests through test clients, so that paths, log-ins and
 * settings are checked together. The first test follows who gets as far as an action, the second
 * what a restart with other settings changes, the third what a refusal writes to the console.
 */
import { expect, test, vi } from 'vitest';
import type { Answer } from '../src/core/protocol.ts';
import { Refused } from './calls.ts';
import { openPath, superUserOnly, userPath } from './path.ts';
import { explained } from './refusals.ts';
import { startService, TestClient, TestUser } from './testing/client.ts';

test('actions for super users refuse everybody else before they run, also on a path for all', async () => {
  const names: string[] = [];
  const greet = (): Answer => ({ success: true });
  const count = superUserOnly({
    // push returns the new length, so the first call that gets here answers 1 and the second 2; a
    // refused call that ran all the same would shift them.
    count: ({ user }): Answer & { seen: number } => ({ success: true, seen: names.push(user.name) }),
  });
  const settings = { superUsers: ['SUE@example.org'], tenantAdmins: ['tom@example.org'] };
  const running = await startService(settings, [
    userPath('room', { greet, ...count }),
    openPath('hall', { greet, ...count }),
  ]);
  const [mia, tom, sue] = await Promise.all(['Mia', 'Tom', 'Sue'].map((name) => TestUser.signUp(running, name)));
  const visitor = new TestClient(running.address);

  for (const path of ['room', 'hall']) {
    const ask = (client: TestClient) => client.send(path, { action: 'count' });
    // In 'room' the path itself finds nobody logged in; 'hall' lets strangers through, and there
    // superUserOnly answers the same code 0.
    expect(await ask(visitor)).toEqual({ success: false, code: 0 });
    for (const other of [mia!, tom!]) {
      expect(await ask(other)).toEqual({ success: false });
      expect(await other.send(path, { action: 'greet' })).toEqual({ success: true });
    }
  }
  expect(names).toEqual([]);
  // In turn, not at once: 'room' must answer 1, then 'hall' 2.
  for (const seen of [1, 2])
    expect(await sue!.send(['room', 'hall'][seen - 1]!, { action: 'count' })).toMatchObject({ seen });
  expect(names).toEqual(['Sue', 'Sue']);
  expect([tom, sue].map((user) => [user!.tree.config?.superUser, user!.tree.config?.mandant])).toMatchObject([
    [false, { isMandantAdmin: true }],
    [true, { isMandantAdmin: false }],
  ]);
});

test('a right that the settings no longer give is gone after the next start, and clients hear of it', async () => {
  const running = await startService({ superUsers: ['sue@example.org'] });
  const sue = await TestUser.signUp(running, 'Sue');
  expect(sue.tree.config?.superUser).toBe(true);
  await running.app.close();
  const again = await startService({ dataFolder: running.folder, superUsers: [] });
  const client = new TestClient(again.address);
  for (const [name, value] of sue.cookies) client.cookies.set(name, value);
  // The sync time is from before the restart, so the lost right must count as a change since then.
  const { sync } = await client.send('treeData', { sy_ts: sue.tree.syncTime });
  expect(sync?.data.find(({ code }) => code === 0)?.object).toMatchObject({ superUser: false });
});

test('where something was refused is told in the log while the service is developed, and never else', async () => {
  const log = vi.spyOn(console, 'info').mockReturnValue();
  const guard = (): Answer => {
    throw new Refused();
  };
  for (const development of [false, true]) {
    const running = await startService({ development }, [userPath('gate', explained(guard))]);
    const mia = await TestUser.signUp(running, 'Mia');
    await mia.send('gate');
  }
  // One call in all: the round without development logs nothing, and the other's stack names the
  // function that threw, so guard must keep its name.
  expect(log.mock.calls).toEqual([[expect.stringContaining('at guard')]]);
});
