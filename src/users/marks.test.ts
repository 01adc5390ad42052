/*
 * Checks that marks keep their order, ignore repeats and yield the right lists for adding and for
 * removing people.
 */
import { expect, test } from 'vitest';
import { type MarkedRow, Marks, TYPED } from './marks.ts';

/**
 * Person 12 is marked before 7, yet 7 is expected first in what is sent, because integer-like keys
 * of an object come in ascending order and other keys follow as inserted.
 */
const rows: MarkedRow[] = [
  { userCode: 'priya@example.net', name: 'Priya Raman', isNonAppUser: true },
  { userCode: '12', name: 'Anna' },
  { userCode: TYPED, name: 'tom@example.org' },
  { userCode: '7', name: 'Ben' },
  { userGroupCode: '9', name: 'Sailors' },
  { itemCode: 30, name: 'Boat' },
  { itemCode: 4, name: 'Van' },
];

test.each([
  [
    'added by what is known of them',
    true,
    [
      { userCode: '7' },
      { userCode: '12' },
      { name: 'Priya Raman', id: 'priya@example.net' },
      { name: 'tom', id: 'tom@example.org' },
    ],
  ],
  ['removed by their codes', false, ['7', '12', 'priya@example.net', TYPED]],
])('people are %s', (_, isAdding, users) => {
  const marks = new Marks();
  // Going through the rows twice shows that a repeated mark changes nothing.
  for (const row of [...rows, ...rows]) marks.add(row);
  // The code is a string here and a number in the row; both must lead to the same mark.
  marks.remove({ itemCode: '4', name: '' });
  expect([...marks.rows.values()].map(({ name }) => name)).toEqual(rows.slice(0, -1).map(({ name }) => name));
  const params = marks.getParams(isAdding);
  const sent = Object.fromEntries(Object.entries(params).map(([name, list]) => [name, JSON.parse(String(list))]));
  expect(sent).toEqual({ users, groups: ['9'], items: ['30'] });
});
