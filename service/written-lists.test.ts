/*
 * Compares answers put together from shared lists with what JSON.stringify gives, both joined as
 * they are and after unpacking the gzip file.
 */
import { gunzipSync } from 'node:zlib';
import { expect, test } from 'vitest';
import { joinPieces, packPieces, writeAnswer, writeOnce } from './written-lists.ts';

test('an answer with lists that others get too reads like any other, packed or not', async () => {
  // Quotes and characters of several bytes would reveal wrong escaping, or a length counted in
  // characters.
  const rows = Array.from({ length: 3000 }, (_, index) => ({ name: `é🚐 "${index}"` }));
  const [list, empty] = [writeOnce(rows), writeOnce([])];
  for (const answer of [
    { list, text: 'a' },
    { text: '🚐'.repeat(50_000), lists: [empty, list, list] },
  ]) {
    // Outside writeAnswer a marked list is written in full, so this is the plain form.
    const plain = JSON.stringify(answer);
    const pieces = writeAnswer(answer);
    if (typeof pieces === 'string') throw new Error('The lists were written again');
    expect(String(joinPieces(pieces)) === plain).toBe(true);
    expect(String(gunzipSync(await packPieces(pieces))) === plain).toBe(true);
  }
  expect(writeAnswer({ text: 'a' })).toBe('{"text":"a"}');
});
