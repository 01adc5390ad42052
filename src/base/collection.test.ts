/*
 * Checks that a `Collection` keeps one entry for each key and can change during a walk, and that
 * `sortBy` orders by several values.
 */
import { expect, test } from 'vitest';
import { Collection, sortBy } from './collection.ts';

test('holds one entry for a key, and a walk goes on when entries are taken out', () => {
  const pairs = new Collection<{ code: number; of?: number }>(({ code }) => String(code));
  pairs.add({ code: 1 }, { code: 2, of: 1 }, { code: 3 });
  pairs.add({ code: 3, of: 9 });
  const snapshot = pairs.clone();
  const walked: number[] = [];
  for (const pair of pairs) {
    walked.push(pair.code);
    const counterpart = pairs.find(({ of }) => of === pair.code);
    // At code 1 the entry 2 is taken out before the walk gets there, so it sees 1 and 3. The clone
    // has its own map and keeps all three.
    if (counterpart) pairs.remove(counterpart);
  }
  expect(walked).toEqual([1, 3]);
  expect(pairs.get('3')).toEqual({ code: 3, of: 9 });
  expect([pairs.size, snapshot.size]).toEqual([2, 3]);
});

test('sorts by several values, keeps the order of equals and puts missing values first', () => {
  const day = (date: number) => new Date(2024, 0, date);
  const rows = [
    { id: 'a', to: day(2), type: 0 },
    { id: 'b', to: day(1), type: 0 },
    { id: 'c', to: day(2), type: 99 },
    { id: 'd', to: day(1), type: 0 },
    { id: 'e', to: undefined, type: 0 },
  ];
  // "e" has no date and leads; "b" and "d" tie on day 1 and keep their order; on day 2 the
  // descending type puts "c" (99) before "a" (0).
  const sorted = sortBy(rows, [{ property: 'to' }, { property: 'type', direction: 'DESC' }]);
  expect(sorted.map(({ id }) => id).join('')).toBe('ebdca');
});
