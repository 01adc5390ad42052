/*
 * Checks how BalanceObject finds periods by date, when it keeps a member's row, and how finishing
 * marks and sorts the rows. Each test builds its own sums from the same templates. The user's own
 * code lives in the shared App.config, so it is cleared after each test.
 */
import { afterEach, expect, test } from 'vitest';
import { registerFake } from '../base/testing/registry-fake.ts';
import { App } from '../core/app.ts';
import { BalanceObject, type MemberSums } from './balance-object.ts';
import { ItemUser } from './item-user.ts';

afterEach(() => {
  App.config.myUserCode = undefined;
});

const day = (date: number): Date => new Date(2024, 0, date);

interface Sums extends MemberSums {
  total: number;
}

function makeSums() {
  return new BalanceObject<{ costs: number[]; all: number }, Sums>(
    { total: 0, userDeleted: true, userInvited: false, sorter: 0 },
    { costs: [], all: 0 },
  );
}

test('finds the period of a date by the ends alone, also when these do not rise', () => {
  const sums = makeSums();
  for (const date of [1, 10, 5, 20, 20]) sums.addPeriod(day(date));
  // Each period notes its own index. This works only because the template's array is cloned: in a
  // shared one, costs[0] would be 0 for every period.
  for (const [index, { object }] of sums.periods.entries()) object.costs.push(index);
  const periodOf = (date: number) => sums.getPeriod(day(date))?.costs[0];
  // The second one ends before it begins, the fourth is empty.
  expect([0, 4, 9, 10, 19, 20, 30].map(periodOf)).toEqual([0, 0, 0, 2, 2, 4, 4]);
  expect(sums.getNewest().costs).toEqual([4]);
});

test('keeps a member only when the sums are added to', () => {
  const sums = makeSums();
  // This call adds the period but not the member, so the kept row is made by the next call and has
  // the string '47' as its userCode. The number 47 then finds the same row: 5 + 2 = 7.
  expect(sums.get(day(3), 47, true).total).toBe(0);
  sums.get(day(3), '47').total += 5;
  sums.get(day(4), 47).total += 2;
  expect(sums.periods).toHaveLength(1);
  expect(sums.getNewest().users).toEqual({
    47: { userCode: '47', total: 7, userDeleted: true, userInvited: false, sorter: 0 },
  });
});

test('puts the members in order: me, the others, the invited, those who left', () => {
  App.config.myUserCode = 3;
  registerFake('TreeStore', { getUser: () => ({ name: 'Zoe' }) });
  const sums = makeSums();
  // Code 9 isn't among the members below, so its row keeps userDeleted and takes its name from the
  // faked store.
  sums.get(day(1), 9).total = 1;
  sums.addPeriod(day(2));
  sums.finalize([
    new ItemUser(1, 'Bert', true, true),
    new ItemUser('3', 'Me', true, true),
    new ItemUser(4, 'Anna', false, true),
    new ItemUser(5, 'Waits', true, false),
    new ItemUser(6, undefined, true, true),
  ]);
  // Rows come in ascending order of their codes, not by sorter: 9 was added first and still stands
  // last.
  const rows = (index: number) =>
    Object.values(sums.periods[index]?.object.users ?? {}).map(({ userCode, sorter, userDeleted, userInvited }) => [
      userCode,
      sorter,
      userDeleted,
      userInvited,
    ]);
  expect(rows(1)).toEqual([
    [1, '1_bert', false, false],
    ['3', '1_', false, false],
    [4, '2_anna', false, true],
    [6, '1_', false, false],
  ]);
  // Anna hasn't accepted and has no sums here, so only the newest period lists her.
  expect(rows(0)).toEqual([
    [1, '1_bert', false, false],
    ['3', '1_', false, false],
    [6, '1_', false, false],
    [9, '3_zoe', true, false],
  ]);
});
