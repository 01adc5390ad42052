/*
 * Runs the built service as a real process, to see what is left after it was killed and how it
 * ends when asked to. start() spawns it and reads its addresses from what it prints; the long test
 * then kills it amid a row of requests, starts another on the same data folder and compares that
 * with the last answer that had arrived. The steps depend on each other: the sign-up begun with
 * the first process is confirmed at the second. The last test is about signals that have to get
 * through a shell.
 */
import { type ChildProcess, execFile, spawn } from 'node:child_process';
import { once } from 'node:events';
import { promisify } from 'node:util';
import { build } from 'vite';
import { expect, onTestFinished, test } from 'vitest';
import { synced, TestClient, temporaryFolder } from './testing/client.ts';

/** Inside the project, so that the built service finds its packages. */
const OUTPUT = 'node_modules/.cache/korvalta-restart';

interface Started {
  process: ChildProcess;
  address: string;
  outbox: string;
  log: () => string;
}

async function start(dataFolder: string): Promise<Started> {
  // Port 0 lets the system choose a free one, so the address is only known from the log.
  const env = { ...process.env, KORVALTA_PORT: '0', KORVALTA_DATA: dataFolder, KORVALTA_PASSWORD_COST: '8' };
  const service = spawn(process.execPath, [`${OUTPUT}/main.js`], { env });
  // Also cleans up when an expectation fails halfway; for a process that has already ended it does
  // nothing.
  onTestFinished(() => void service.kill('SIGKILL'));
  let log = '';
  for (const stream of [service.stdout, service.stderr]) stream.on('data', (text) => (log += text));
  // Output comes in pieces of any size. The line break at the end of the pattern makes sure that
  // the outbox address is there as a whole before it is read.
  while (!/\/outbox.*\n/.test(log)) await Promise.race([once(service.stdout, 'data'), once(service, 'exit')]);
  const find = (address: RegExp) => address.exec(log)![0];
  return { process: service, address: find(/http:\S+:\d+/), outbox: find(/http:\S+\/outbox\S+/), log: () => log };
}

async function readCode({ outbox }: Started): Promise<string> {
  const page = await (await fetch(outbox)).text();
  // Takes three digits that stand alone before a full stop and a space: "123. " gives 123.
  return /\b(\d{3})\b(?=\. )/.exec(page)![1]!;
}

test('a killed service starts again with everything that it had answered, and stops when it is told to', async () => {
  await build({ logLevel: 'silent', build: { ssr: 'service/main.ts', outDir: OUTPUT } });
  const folder = temporaryFolder();
  const first = await start(folder);
  expect(first.log()).toContain('Log in as mia@example.org with the password korvalta');

  const mia = new TestClient(first.address);
  await mia.logIn('mia@example.org', 'korvalta');
  const nora = new TestClient(first.address);
  await nora.send('account', { action: 'add', email: 'nora@example.org', pw: 'abcd' });
  const code = await readCode(first);

  const [taken, free] = [new URL(first.address).port, temporaryFolder()];
  // Each case has a single cause to fail: the first two have a folder of their own but the port of
  // the running service, the third a free port but the folder in use.
  for (const [program, port, data, reason] of [
    [`${OUTPUT}/main.js`, taken, free, `port ${taken} is taken`],
    ['scripts/start.mjs', taken, free, `port ${taken} is taken`],
    [`${OUTPUT}/main.js`, '0', folder, 'Korvalta runs already'],
  ] as const) {
    const env = { ...process.env, KORVALTA_PORT: port, KORVALTA_DATA: data };
    // Meanwhile the test hears that the first service ends a connection that rests: it sends nothing more there.
    const late = await promisify(execFile)(process.execPath, [program], { env }).catch((failure) => failure);
    // The pattern covers all of stderr, and its dot matches no line break: a stack trace after the
    // one line would fail here.
    expect([late.code, late.stderr]).toEqual([1, expect.stringMatching(`^Korvalta can't start: ${reason}.*\\n$`)]);
  }

  // The kill comes at any moment of this, once something was answered.
  let answered = { name: 'Mia Sommer', sy_ts: 0 };
  // The loop has no end of its own. It stops when a request fails because the service is gone,
  // which is why that failure is swallowed below.
  const rename = async () => {
    for (let count = 0; ; count++) {
      const name = `Mia ${count}`;
      const { sync } = await mia.send('userData', { action: 'insert', name, sy_ts: 0 });
      // Set only once the answer is there, so it holds the last change that the service has
      // confirmed.
      answered = { name, ...(synced({ success: true, sync }, 99) as { sy_ts: number }) };
      if (count === 0) setTimeout(() => first.process.kill('SIGKILL'), 300);
    }
  };
  await rename().catch(() => undefined);
  // Still 0 if the very first request had failed, which the catch above would hide.
  expect(answered.sy_ts).toBeGreaterThan(0);

  const second = await start(folder);
  const miaAgain = new TestClient(second.address);
  // The second service has to accept the log-in that was made at the first.
  for (const [name, value] of mia.cookies) miaAgain.cookies.set(name, value);
  const tree = await miaAgain.send('treeData', { sy_ts: '' });
  // The last request may have been done without its answer having come.
  const next = `Mia ${Number(answered.name.slice(4)) + 1}`;
  // If "Mia 7" was the last name answered, "Mia 7" and "Mia 8" are both right; an older one would
  // be a lost change.
  expect([answered.name, next]).toContain(synced(tree, 0)?.name);
  expect((synced(tree, 99) as { sy_ts: number }).sy_ts).toBeGreaterThanOrEqual(answered.sy_ts);
  const confirmation = { action: 'confirm', email: 'nora@example.org', confirmationCode: code, pw: 'abcd' };
  expect(await new TestClient(second.address).send('account', confirmation)).toMatchObject({ newUser: true });

  // Listens before the signal is sent, so that the exit can't be missed.
  const ended = once(second.process, 'exit');
  second.process.kill('SIGTERM');
  // The exit code and the signal: a process that the signal itself had ended would give null and
  // SIGTERM.
  expect(await ended).toEqual([0, null]);
});

test('what npm has started hears that npm was ended, also through the shell between them', async () => {
  const script = `import { onceEnded } from './scripts/run.mjs';
    setInterval(() => {}, 1000);
    onceEnded((signal) => {
      console.log(signal);
      process.exit();
    });
    console.log('started');`;
  // The arguments after the script become $0 and $1. The exit after the command keeps the shell
  // from replacing itself with node, so the signal below reaches the shell alone.
  const shell = spawn('sh', ['-c', '"$0" --input-type=module -e "$1"; exit', process.execPath, script]);
  let log = '';
  shell.stdout.on('data', (text) => (log += text));
  // The script prints this after it has called onceEnded, so the signal can't come too early.
  await once(shell.stdout, 'data');
  shell.kill('SIGTERM');
  // The script holds the same stdout as the shell, so this closes only when both have ended and
  // the log is complete.
  await once(shell.stdout, 'close');
  expect(log).toBe('started\nSIGTERM\n');
});
