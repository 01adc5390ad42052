// Builds everything and starts the local service, which prints its address and a log-in.
import { spawn } from 'node:child_process';
import { build } from './build.mjs';

await build();
const service = spawn('node', ['dist/service/main.js'], { stdio: 'inherit' });
for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, () => service.kill(signal));
service.on('close', (code) => process.exit(code ?? 0));
