import { readdirSync, readFileSync } from 'node:fs';
import { expect, test } from 'vitest';

const readTable = (path: string): string[][] => {
  const [, ...rows] = readFileSync(path, 'utf8').trimEnd().split('\n');
  return rows.map((row) => row.split('\t'));
};
const texts = readTable('service/texts/texts.tsv');
const getPlaceholders = (text = ''): string => [...new Set(text.match(/\{\d+\}/g))].sort().join();

test('every text is there once, sorted by its key, in every language and with the same placeholders', () => {
  const keys = texts.map(([key]) => key);
  expect(keys).toEqual([...new Set(keys)].sort());
  const isWhole = ([, , ...all]: string[]): boolean =>
    all.length === 4 && all.every((text) => text && getPlaceholders(text) === getPlaceholders(all[0]));
  expect(texts.filter((row) => !isWhole(row))).toEqual([]);
});

test('no French punctuation mark can begin a line', () => {
  expect(texts.filter(([, , , , french = '']) => /« |\S [?!:;»]/.test(french))).toEqual([]);
});

test.each([
  ['text', texts, /\b(?:text|textMarkup)\(\s*'([^']+)'/g],
  ['picture', readTable('art/resources.tsv'), /(?:\b(?:getImageUrl|createBarButton)\(\s*'|images\/)([\w.-]+)/g],
])('the client names no %s that there isn’t', (_, table, uses) => {
  const known = new Set(table.map(([name]) => name));
  const files = readdirSync('src', { recursive: true, encoding: 'utf8' }).filter((path) => /\.(ts|css)$/.test(path));
  const unknown = files
    .filter((path) => !/testing|\.test\./.test(path))
    .flatMap((path) => {
      const names = [...readFileSync(`src/${path}`, 'utf8').matchAll(uses)].map(([, name]) => name);
      return names.filter((name) => !known.has(name)).map((name) => `${path}: ${name}`);
    });
  expect(unknown).toEqual([]);
});
