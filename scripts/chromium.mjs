// Finds Chromium for the tests: in the setting CHROMIUM_PATH, on PATH, else from the system's package manager.
import { spawnSync } from 'node:child_process';
import { accessSync, constants } from 'node:fs';
import { delimiter, join } from 'node:path';

/**
 * The order counts: a "chromium" in the last folder of PATH is taken before a "google-chrome" in
 * the first, and PLACES come after the whole of PATH.
 */
const NAMES = ['chromium', 'chromium-browser', 'google-chrome-stable', 'google-chrome', 'chrome'];
const PLACES = [
  '/Applications/Chromium.app/Contents/MacOS/Chromium',
  '/Applications/Google Chrome.app/Contents/MacOS/Google Chrome',
  'C:\\Program Files\\Google\\Chrome\\Application\\chrome.exe',
];

function isProgram(path) {
  try {
    accessSync(path, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}

/** Where it stands on this machine, if it does. */
export function locateChromium() {
  const folders = (process.env.PATH ?? '').split(delimiter);
  return [...NAMES.flatMap((name) => folders.map((folder) => join(folder, name))), ...PLACES].find(isProgram);
}

function install() {
  // Windows has no getuid, so the answer there is undefined and nothing is installed.
  const isRoot = process.getuid?.() === 0;
  // Without apt-get the status is null, not 0, which ends it here as well.
  if (!isRoot || spawnSync('apt-get', ['--version']).status !== 0) return;
  console.log('Installing Chromium for the tests …');
  spawnSync('apt-get', ['update', '-qq'], { stdio: 'inherit' });
  spawnSync('apt-get', ['install', '-y', '-qq', 'chromium'], {
    stdio: ['ignore', 'ignore', 'inherit'],
    env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
  });
}

export function findChromium() {
  const given = process.env.CHROMIUM_PATH;
  if (given) {
    // A wrong setting ends the run and isn't passed over, or the tests would quietly use another
    // browser than the one named.
    if (isProgram(given)) return given;
    console.error(`CHROMIUM_PATH names no program: ${given}`);
    process.exit(1);
  }
  let path = locateChromium();
  if (!path) {
    install();
    // install() reports neither success nor failure; looking again is what tells.
    path = locateChromium();
  }
  if (path) return path;
  console.error(
    'The tests need Chromium. Install it, for example with\n\n    sudo apt-get install chromium\n\nor name it in CHROMIUM_PATH.',
  );
  process.exit(1);
}
