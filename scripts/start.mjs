// Builds everything and starts the local service, which prints its address and a log-in.
import { spawn } from 'node:child_process';
import { build } from './build.mjs';
import { onceEnded } from './run.mjs';
import { refuseTakenPort } from './taken-port.mjs';

let service;
onceEnded((signal) => (service ? service.kill(signal) : process.exit(1)));

// Before the build: it would replace the files of the service that runs there.
await refuseTakenPort();
await build();
service = spawn('node', ['dist/service/main.js'], { stdio: 'inherit' });
service.on('close', (code) => process.exit(code ?? 0));
