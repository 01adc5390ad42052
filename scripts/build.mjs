// Builds the pictures, the client and the local service into dist/.
import { createHash } from 'node:crypto';
import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { gzipSync } from 'node:zlib';
import { build as bundle } from 'vite';
import { refuseWrongVariables } from './build-variables.mjs';
import { mustRun } from './run.mjs';

export async function build() {
  refuseWrongVariables();
  await mustRun('node', ['scripts/icons.mjs']);
  const define = { 'import.meta.env.PICTURES': JSON.stringify(digest('node_modules/.korvalta-pictures.json')) };
  await bundle({ logLevel: 'warn', define });
  compress('dist/client/assets');
  await bundle({ logLevel: 'warn', build: { ssr: true } });
}

/** Changes with the drawings that the file lists. */
function digest(file) {
  return createHash('sha256').update(readFileSync(file)).digest('hex').slice(0, 8);
}

/** The service sends scripts and style sheets packed. */
function compress(folder) {
  for (const name of readdirSync(folder).filter((file) => /\.(js|css)$/.test(file))) {
    writeFileSync(`${folder}/${name}.gz`, gzipSync(readFileSync(`${folder}/${name}`), { level: 9 }));
  }
}

if (process.argv[1]?.endsWith('build.mjs')) await build();
