/*
 * Feeds settle with balances by user code and compares the payments it returns, in the order they
 * are made, each written as from>to value. The cases cover who comes first, rounding to cents and
 * sides that don't add up.
 */
import { expect, test } from 'vitest';
import { settle } from './pay-off.ts';

const [ME, B, C, D] = [1, 2, 3, 4];

test.each([
  ['the largest credit first', { [ME]: -30, [B]: -10, [C]: 25, [D]: 15 }, ['1>3 25', '1>4 5', '2>4 10']],
  ['the largest debt first', { [ME]: -10, [B]: -20, [C]: 25 }, ['2>3 20', '1>3 5']],
  ['nothing below a cent', { [ME]: -0.004, [B]: -5, [C]: 5.004, [D]: 0.004 }, ['2>3 5']],
  ['half cents as they are written', { [ME]: -40.005, [B]: 40.005 }, ['1>2 40.01']],
  ['nothing of half a cent that is left', { [ME]: -40.005 + 40.01, [B]: 40.005 - 40.01 }, []],
  ['what can be matched', { [ME]: -30, [C]: 20 }, ['1>3 20']],
  ['thirds', { [ME]: -33.333333, [B]: -33.333333, [C]: 66.666666 }, ['1>3 33.33', '2>3 33.33']],
  ['nobody owes', { [ME]: 0, [C]: 12 }, []],
])('settles balances: %s', (_, balances, expected) => {
  // Object.entries gives the codes back as strings, which changes nothing here because the
  // transfers are compared as text.
  const list = Object.entries(balances).map(([userCode, balance]) => ({ userCode, balance }));
  expect(settle(list).map(({ from, to, value }) => `${from}>${to} ${value}`)).toEqual(expected);
});
