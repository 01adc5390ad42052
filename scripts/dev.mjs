// Live reload: Vite serves the client, the service is built again and restarted whenever its files change.
import { spawn } from 'node:child_process';
import { build, createServer } from 'vite';
import { mustRun, onceEnded } from './run.mjs';
import { refuseTakenPort } from './taken-port.mjs';

await refuseTakenPort();
// The one of the pages.
await refuseTakenPort(1);
await mustRun('node', ['scripts/icons.mjs']);

let service;
let restarting = Promise.resolve();
const start = () => {
  // What it prints names the places in the sources.
  const args = ['--enable-source-maps', 'dist/service/main.js'];
  service = spawn('node', args, { stdio: 'inherit', env: { ...process.env, KORVALTA_DEV: '1' } });
};
const restart = () => {
  restarting = restarting.then(async () => {
    if (service && service.exitCode === null) {
      const ended = new Promise((resolve) => service.once('close', resolve));
      service.kill('SIGTERM');
      await ended;
    }
    start();
  });
};

const watcher = await build({ logLevel: 'warn', build: { ssr: 'service/main.ts', sourcemap: true, watch: {} } });
watcher.on('event', (event) => {
  if (event.code === 'BUNDLE_END') restart();
});

const server = await createServer();
await server.listen();
server.printUrls();

onceEnded(async (signal) => {
  service?.kill(signal);
  await watcher.close();
  await server.close();
  process.exit(0);
});
