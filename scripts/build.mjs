// Builds the pictures, the client and the local service into dist/.
import { build as bundle } from 'vite';
import { mustRun } from './run.mjs';

export async function build() {
  await mustRun('node', ['scripts/icons.mjs']);
  await bundle({ logLevel: 'warn' });
  await bundle({ logLevel: 'warn', build: { ssr: true } });
}

if (process.argv[1]?.endsWith('build.mjs')) await build();
