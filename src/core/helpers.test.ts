/*
 * Covers copying, loose comparison, address checks and the list and object helpers. Most cases
 * rest on the rule that the service sends a code now as a number, now as a text, so 5 and "5" have
 * to count as equal. The user's own code comes from the shared App.config, which is why it is put
 * back at the end.
 */
import { afterAll, describe, expect, test } from 'vitest';
import { DataRecord } from '../base/record.ts';
import { App } from './app.ts';
import { ArrayHelper, clone, compare, ObjectHelper, validateEmail } from './helpers.ts';

test('a copy can be changed without the original', () => {
  const record = new DataRecord({ name: 'Ann' });
  const original = { list: [new Date(5), { deep: [1] }], none: null, run: clone, record };
  const copy = clone(original);
  expect(copy).toEqual(original);
  (copy.list[0] as Date).setTime(9);
  (copy.list[1] as { deep: number[] }).deep.push(2);
  copy.record.set('name', 'Bob');
  expect(original.list).toEqual([new Date(5), { deep: [1] }]);
  expect(record.get('name')).toBe('Ann');
});

describe('comparing', () => {
  // The first value sets what is asked for, so extra members of the second don't matter, but lists
  // need the same length and order. Dates count in whole seconds: 1100 and 1900 both give 1, 2100
  // gives 2.
  test.each<[unknown, unknown, boolean]>([
    [5, '5', true],
    [null, undefined, true],
    [{ a: 1 }, { a: 1, b: 2 }, true],
    [{ a: 1, b: 2 }, { a: 1 }, false],
    [{ a: { b: [1, 2] } }, { a: { b: ['1', 2] } }, true],
    [[1, 2], [2, 1], false],
    [[1], [1, 2], false],
    [{}, undefined, true],
    [{ a: undefined }, undefined, false],
    [new Date(1100), new Date(1900), true],
    [new Date(1100), new Date(2100), false],
    [new Date(1100), 'then', false],
  ])('%j with %j: %s', (first, second, expected) => {
    expect(compare(first, second)).toBe(expected);
  });
});

test.each([
  ['ann.b_c-d@mail.example.co', true],
  ['ann@mail.c', false],
  ['ann@mail.abcdefghijk', false],
  ['ann@mail.c0m', false],
  ['ann+car@mail.com', false],
  ['ann@mail.com\n', false],
  ['@mail.com', false],
])('%j is an address: %s', (address, expected) => {
  expect(validateEmail(address)).toBe(expected);
});

describe('lists and objects', () => {
  afterAll(() => {
    App.config.myUserCode = undefined;
  });

  test('values are found and told apart by their text', () => {
    expect(ArrayHelper.indexOf(['3', '5'], 5)).toBe(1);
    expect(ArrayHelper.indexOf(null, 5)).toBe(-1);
    // The first entry of each text stays, with its own type.
    expect(ArrayHelper.set([3, '5', 5, '3', 1])).toEqual([3, '5', 1]);
    // The entry with 0 is left out as falsy, and the last one replaces the first, since 1 and "1"
    // make the same key.
    expect(ArrayHelper.toObject([{ c: 1 }, { c: 0 }, { c: '1', last: true }], 'c')).toEqual({
      1: { c: '1', last: true },
    });
  });

  test("the user's own entry comes first", () => {
    App.config.myUserCode = '7';
    const people = { 3: { name: 'Ann' }, 7: { name: 'me' }, 9: { name: 'Bob' } };
    expect(ObjectHelper.transformToArray(people, true)).toEqual([
      { name: 'me', userCode: '7' },
      { name: 'Ann', userCode: '3' },
      { name: 'Bob', userCode: '9' },
    ]);
  });
});
