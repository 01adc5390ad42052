// Builds the pictures, the client and the local service into dist/.
import { bin, mustRun } from './run.mjs';

export async function build() {
  await mustRun('node', ['scripts/icons.mjs']);
  await Promise.all([
    mustRun(bin('vite'), ['build', '--logLevel', 'warn']),
    mustRun(bin('vite'), ['build', '--ssr', '--logLevel', 'warn']),
  ]);
}

if (process.argv[1]?.endsWith('build.mjs')) await build();
