/*
 * Checks that matches are found in plain text but marked in the escaped one, and that a long text
 * is cut before a distant match. The search text counts literally, so signs such as `+` or `(`
 * have no special meaning.
 */
import { expect, test } from 'vitest';
import { SearchHelper } from './search-helper.ts';

const mark = (text: string): string => `<strong class="highlight">${text}</strong>`;

test.each([
  ['ann', 'Ann and Joanna', `${mark('Ann')} and Jo${mark('ann')}a`],
  ['aa', 'aaaa', mark('aa') + mark('aa')],
  ['amp', 'Lamp & amplifier', `L${mark('amp')} &amp; ${mark('amp')}lifier`],
  ['<', 'a < b', `a ${mark('&lt;')} b`],
  ['& b', 'a & b', `a ${mark('&amp; b')}`],
  ['c++', 'C++, not C', `${mark('C++')}, not C`],
  ['(', 'f(x)', `f${mark('(')}x)`],
  ['🚗 r', 'our 🚗 ride', `our ${mark('🚗 r')}ide`],
])('"%s" is marked in "%s"', (searchText, text, expected) => {
  // `match` has to come first, since `highlightText` works from the match it remembers.
  const search = new SearchHelper({ searchText });
  expect(search.match(text)).not.toBeNull();
  expect(search.highlightText().html).toBe(expected);
});

test('finds nothing in an empty text or without a match', () => {
  const search = new SearchHelper({ searchText: 'boat' });
  for (const text of ['', undefined, 'a car']) {
    expect(search.match(text)).toBeNull();
    // The failed match has cleared the remembered one, so even a text with 'boat' in it yields
    // nothing.
    expect(search.highlightText('a boat').html).toBe('');
  }
});

test('a match far behind is brought into sight, from a whole word on', () => {
  const search = new SearchHelper({ searchText: 'boat' });
  // The match is at 100, beyond 40. The last space up to 79 is at 79, so the text starts at 80,
  // four words before it.
  search.match(`${'word '.repeat(20)}boat, at last`);
  expect(search.highlightText().html).toBe(`...word word word word ${mark('boat')}, at last`);
  // Without a space there is no word to start from, and the text stays whole.
  search.match(`${'x'.repeat(100)}boat`);
  expect(search.highlightText().html).toBe('x'.repeat(100) + mark('boat'));
});
