// Builds everything and starts the local service, which prints its address and a log-in.
import { spawn } from 'node:child_process';
import { createServer } from 'node:net';
import { build } from './build.mjs';
import { onceEnded } from './run.mjs';

let service;
onceEnded((signal) => (service ? service.kill(signal) : process.exit(1)));

await refuseTakenPort();
await build();
service = spawn('node', ['dist/service/main.js'], { stdio: 'inherit' });
service.on('close', (code) => process.exit(code ?? 0));

/** Before the build: it would replace the files of the service that runs there. */
async function refuseTakenPort() {
  const { KORVALTA_HOST, KORVALTA_PORT = '4300' } = process.env;
  const error = await new Promise((resolve) => {
    const probe = createServer().once('error', resolve);
    // What isn't a port is told by the service itself.
    const address = { host: KORVALTA_HOST || '127.0.0.1', port: Number(KORVALTA_PORT) || 0 };
    probe.listen(address, () => probe.close(() => resolve()));
  });
  if (!error) return;
  console.error(`Korvalta can't start: ${error.message}`);
  process.exit(1);
}
