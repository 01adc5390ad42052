import { readdirSync, readFileSync } from 'node:fs';
import { dirname, join, sep } from 'node:path';
import { expect, test } from 'vitest';

/**
 * The house: the folders of `src/`, a floor in each line, the highest first. Code imports from its own folder and from
 * the floors below; what is above, or in another folder of its floor, it looks up by its registered name.
 */
const FLOORS = [
  ['main.ts'],
  ['start'],
  ['superuser'],
  ['account', 'bookings', 'chat', 'costs', 'itemform', 'items', 'market', 'movement', 'stats', 'users'],
  ['shell'],
  ['components'],
  ['toolkit'],
  ['net'],
  ['model'],
  ['core'],
  ['base'],
];

/** What the local service imports of the client. */
const SHARED_WITH_SERVICE = ['model', 'core'];

const IMPORT = /\b(?:from|import)\s*\(?\s*'(\.[^']+\.(?:ts|css))'/g;

test('each folder has its floor', () => {
  expect(readdirSync('src').sort()).toEqual(FLOORS.flat().sort());
});

test('code imports from its own folder and from the floors below, and from testing/ only in tests', () => {
  const wrong = [...listFiles('src'), ...listFiles('service')].flatMap((file) =>
    [...readFileSync(file, 'utf8').matchAll(IMPORT)]
      .map(([, path = '']) => join(dirname(file), path))
      .filter((imported) => !mayImport(file, imported))
      .map((imported) => `${file} imports ${imported}`),
  );
  expect(wrong).toEqual([]);
});

function mayImport(file: string, imported: string): boolean {
  if (isForTests(imported) && !isForTests(file)) return false;
  const [folder, other] = [folderOf(file), folderOf(imported)];
  if (folder === 'service') return other === 'service' || SHARED_WITH_SERVICE.includes(other);
  return folder === other || floorOf(other) > floorOf(folder);
}

function listFiles(folder: string): string[] {
  const names = readdirSync(folder, { recursive: true, encoding: 'utf8' });
  return names.filter((name) => name.endsWith('.ts')).map((name) => join(folder, name));
}

/** `src/base/clock.ts` is in "base", everything of the service in "service". */
const folderOf = (file: string): string => file.replace(`src${sep}`, '').split(sep)[0]!;

const floorOf = (folder: string): number => FLOORS.findIndex((folders) => folders.includes(folder));

const isForTests = (file: string): boolean => file.includes(`${sep}testing${sep}`) || /\.(test|bench)\.ts$/.test(file);
