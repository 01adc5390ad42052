/*
 * Checks that one user's requests can't use up the service for the others. The first test counts
 * how many requests have begun while answers are held back or stay unread; the second measures how
 * much of one user's work is done while another waits. Both add paths of their own to a running
 * service and let two users ask.
 */
import { type ClientRequest, request } from 'node:http';
import { setImmediate as nextTurn } from 'node:timers/promises';
import { expect, onTestFinished, test } from 'vitest';
import type { Answer } from '../src/core/protocol.ts';
import { userPath } from './path.ts';
import { startService, TestUser } from './testing/client.ts';

const DONE = { success: true };

test('who leaves his answers unread gets no further ones, and nobody else waits', async () => {
  let begun = 0;
  let letGo = (): void => {};
  // Keeps the later requests under way until `letGo` is called, so that the counts below stand
  // still.
  const held = new Promise<void>((resolve) => {
    letGo = resolve;
  });
  const tree = userPath('tree', async (): Promise<Answer> => {
    // Only what is too long for the way stays unread.
    if (begun++ === 0) return { ...DONE, object: 'x'.repeat(10_000_000) };
    await held;
    return DONE;
  });
  const running = await startService({}, [tree]);
  const mia = await TestUser.signUp(running, 'Mia');
  const ben = await TestUser.signUp(running, 'Ben');
  const headers = { cookie: [...mia.cookies].map(([name, value]) => `${name}=${value}`).join('; ') };
  const ask = (): ClientRequest => {
    // Nothing takes what comes.
    const asked = request(`${running.address}/app/1.8/tree`, { method: 'POST', headers, agent: false });
    // A listener is needed: without one Node would throw the answer away, and it would count as
    // taken. Destroying a request may raise an error, which is ignored here.
    return asked.on('response', (answer) => answer.pause()).on('error', () => {});
  };
  const unread = ask().end();
  // The unread answer has to be the first one, as only that is long.
  await expect.poll(() => begun).toBe(1);
  const requests = Array.from({ length: 29 }, () => ask().end());
  onTestFinished(() => [unread, ...requests].forEach((asked) => void asked.destroy()));
  // The unread one and 19 of the 29 fill the twenty places; ten wait.
  await expect.poll(() => begun).toBe(20);
  const answer = ben.send('tree');
  await expect.poll(() => begun).toBe(21);
  unread.destroy();
  // The closed connection frees one place, and one of those waiting moves up: 20 + Ben's + 1.
  await expect.poll(() => begun).toBe(22);
  letGo();
  expect(await answer).toMatchObject(DONE);
  // All have begun in the end: Mia's 30 and Ben's one.
  await expect.poll(() => begun).toBe(31);
});

test('who sends much work at once leaves the others time for what takes many turns', async () => {
  let worked = 0;
  const work = userPath('work', (): Answer => {
    const end = performance.now() + 40;
    // Blocks the whole process for 40 milliseconds, as real computing would.
    while (performance.now() < end);
    return { success: worked++ >= 0 };
  });
  const open = userPath('open', async (): Promise<Answer> => {
    const before = worked;
    // Between two of these turns other work can slip in, so fifteen turns could cost fifteen
    // works.
    for (let turn = 0; turn < 15; turn++) await nextTurn();
    return { success: true, object: worked - before };
  });
  const running = await startService({}, [work, open]);
  const [mia, ben] = await Promise.all(['Mia', 'Ben'].map((name) => TestUser.signUp(running, name)));
  const all = Promise.all(Array.from({ length: 20 }, () => mia!.send('work')));
  // Ben asks only when Mia's works are in full swing.
  await expect.poll(() => worked).toBeGreaterThan(1);
  const { object } = await ben!.send('open');
  // Counts the works that ended between the start and the end of Ben's request, of twenty in all.
  expect(object).toBeLessThan(5);
  expect(await all).toHaveLength(20);
});
