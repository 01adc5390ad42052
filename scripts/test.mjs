// Everything that must hold before a change lands: format and lint, types, build, and the tests.
import { build } from './build.mjs';
import { findChromium } from './chromium.mjs';
import { bin, mustRun } from './run.mjs';

const step = (title) => console.log(`\n— ${title}`);
const CHROMIUM_PATH = findChromium();

step('Format, lint and types');
await mustRun(bin('biome'), ['ci', '.']);
await mustRun(bin('tsc'), ['-p', 'tsconfig.json']);
await mustRun(bin('tsc'), ['-p', 'tsconfig.node.json']);

step('Build');
await build();

step('Tests');
await mustRun(bin('vitest'), ['run', ...process.argv.slice(2)], { env: { CHROMIUM_PATH } });
