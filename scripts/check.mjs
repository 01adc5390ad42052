// What is quick to check while writing: mends the format, then shows what lint, types and floors say.
import { bin, run } from './run.mjs';

const codes = [
  await run(bin('biome'), ['check', '--write', '.']),
  ...(await Promise.all([
    run(bin('tsc'), ['-p', 'tsconfig.json']),
    run(bin('tsc'), ['-p', 'tsconfig.node.json']),
    run(bin('vitest'), ['run', '--project', 'node', 'floors.test.ts'], { quiet: true }),
  ])),
];
process.exit(Math.max(...codes));
