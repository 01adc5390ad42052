import { spawn } from 'node:child_process';

/** The program of a package that the project has installed. */
export const bin = (name) => `node_modules/.bin/${name}`;

/** Runs a program to its end; answers its exit code. */
export function run(command, args, { env = {}, quiet = false } = {}) {
  return new Promise((resolve) => {
    const child = spawn(command, args, {
      stdio: quiet ? ['ignore', 'ignore', 'inherit'] : 'inherit',
      env: { ...process.env, ...env },
      shell: process.platform === 'win32',
    });
    child.on('close', (code) => resolve(code ?? 1));
  });
}

/**
 * Calls `end` once, when the program is told to end. When npm is, it ends only the shell between them, which passes
 * nothing on: then the parent is another one.
 */
export function onceEnded(end) {
  const parent = process.ppid;
  const watch = setInterval(() => process.ppid !== parent && stop('SIGTERM'), 200);
  watch.unref();
  const stop = (signal) => {
    clearInterval(watch);
    end(signal);
    end = () => {};
  };
  for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, stop);
}

export async function mustRun(command, args, options) {
  const code = await run(command, args, options);
  if (code !== 0) process.exit(code);
}
