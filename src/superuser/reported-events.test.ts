import { expect, test } from 'vitest';
import { readPage } from './reported-events.ts';

test.each([
  ['items', 'items'],
  ['UserPath||items||UserPath||', 'items||UserPath||'],
  ['3.1 UserPath||items', 'items'],
])('the page in "%s"', (reported, page) => {
  expect(readPage(reported)).toBe(page);
});
