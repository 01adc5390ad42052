// Installs the packages when node_modules doesn't match the lock file. Runs before start, dev and test.
import { spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { existsSync, readFileSync, writeFileSync } from 'node:fs';

const [major, minor] = process.versions.node.split('.').map(Number);
// 20.18 is refused; 20.19 and 22.0 pass.
if (major < 20 || (major === 20 && minor < 19)) {
  console.error(`Korvalta needs Node.js 20.19 or newer; this is ${process.versions.node}.`);
  process.exit(1);
}

const MARK = 'node_modules/.korvalta-installed';
/**
 * Platform, processor and the version of Node's binary interface count too: packages with native
 * parts that were installed for another one wouldn't load.
 */
const wanted = createHash('sha256')
  .update(readFileSync('package-lock.json'))
  .update(`${process.platform} ${process.arch} ${process.versions.modules}`)
  .digest('hex');
const isInstalled = existsSync(MARK) && readFileSync(MARK, 'utf8') === wanted;

if (!isInstalled) {
  console.log('Installing packages (about a minute, once) …');
  const { status } = spawnSync('npm', ['ci', '--no-fund', '--no-audit', '--loglevel=error'], {
    stdio: 'inherit',
    shell: process.platform === 'win32',
  });
  // The status is null when npm couldn't be started or was killed; that ends with 1.
  if (status !== 0) {
    console.error('The packages could not be installed: see above.');
    process.exit(status ?? 1);
  }
  // Written last, so that an installation that broke off is tried again at the next start.
  writeFileSync(MARK, wanted);
}
