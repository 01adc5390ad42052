/*
 * Holds the table of texts against itself and against the sources. The table is read once into
 * rows of cells that the tests share, and the last tests search the .ts and .css files under src
 * and service for names that the tables lack. Paths are relative, so the tests must run from the
 * folder that holds src, service and art.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { expect, test } from 'vitest';

const readTable = (path: string): string[][] => {
  const [, ...rows] = readFileSync(path, 'utf8').trimEnd().split('\n');
  return rows.map((row) => row.split('\t'));
};
const texts = readTable('service/texts/texts.tsv');
/**
 * Order and repetition don't count: "{1} {0} {1}" gives "{0},{1}". A text without placeholders
 * gives an empty string.
 */
const getPlaceholders = (text = ''): string => [...new Set(text.match(/\{\d+\}/g))].sort().join();

test('every text is there once, sorted by its key, in every language and with the same placeholders', () => {
  const keys = texts.map(([key]) => key);
  expect(keys).toEqual([...new Set(keys)].sort());
  // Skips the key and the note on placeholders, then wants four texts, none of them empty, that
  // agree with the first.
  const isWhole = ([, , ...all]: string[]): boolean =>
    all.length === 4 && all.every((text) => text && getPlaceholders(text) === getPlaceholders(all[0]));
  expect(texts.filter((row) => !isWhole(row))).toEqual([]);
});

test('no French punctuation mark can begin a line', () => {
  expect(texts.filter(([, , , , french = '']) => /« |\S [?!:;»]/.test(french))).toEqual([]);
});

const sources = ['src', 'service'].flatMap((folder) =>
  readdirSync(folder, { recursive: true, encoding: 'utf8' })
    .filter((path) => /\.(ts|css)$/.test(path) && !/testing|\.test\./.test(path))
    .map((path) => `${folder}/${path}`),
);

/**
 * The pattern needs the g flag, or matchAll throws, and its first group must hold the name.
 */
function findUnknown(uses: RegExp, isThere: (name: string) => boolean): string[] {
  return sources.flatMap((path) =>
    [...readFileSync(path, 'utf8').matchAll(uses)]
      .filter(([, name = '']) => !isThere(name))
      .map(([, name]) => `${path}: ${name}`),
  );
}

test.each([
  ['text', texts, /(?<!\.)\b(?:text|textMarkup)\(\s*(?:\w+, )?'([^']+)'/g],
  ['picture', readTable('art/resources.tsv'), /(?:\b(?:getImageUrl|createBarButton)\(\s*'|images\/)([\w.-]+)/g],
])('the code names no %s that there isn’t', (_, table, uses) => {
  const known = new Set(table.map(([name]) => name));
  expect(findUnknown(uses, (name) => known.has(name))).toEqual([]);
});

test('what the code names like a text is one, or a piece of its key', () => {
  const keys = texts.map(([key = '']) => key);
  const beginnings = new Set(keys.map((key) => key.split('.')[0]));
  const isThere = (name: string): boolean => {
    // What a template fills in may be anything.
    const piece = new RegExp(`\\b${name.replace(/\$\{.*?\}/g, '.*')}\\b`);
    // A name whose first part begins no key passes as something else. Otherwise "about.${page}"
    // becomes about.* and has to be found within some key.
    return !beginnings.has(name.split('.')[0]) || keys.some((key) => piece.test(key));
  };
  const isFile = /\.(png|jpe?g|svg|mp3|csv|json|pdf)$/;
  const named = /['`]((?:[\w.]|\$\{[^{}`]*\})+)['`]/g;
  expect(findUnknown(named, (name) => isFile.test(name) || isThere(name))).toEqual([]);
});
