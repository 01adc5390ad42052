import { expect, test } from 'vitest';
import { dropRests, settle } from './pay-off.ts';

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
  const list = Object.entries(balances).map(([userCode, balance]) => ({ userCode, balance }));
  expect(settle(list).map(({ from, to, value }) => `${from}>${to} ${value}`)).toEqual(expected);
});

test.each([
  ['three share 20', [13.333334, -6.666667, -6.666667]],
  ['three share 10', [6.666666, -3.333333, -3.333333]],
  ['twelve share 100', [91.666663, ...Array(11).fill(-8.333333)]],
  ['two are owed something', [-10.0034, -5.0067, 8.0067, 7.0034]],
])('when each has paid what is proposed to him, nobody owes or gets anything: %s', (_, balances) => {
  const members = balances.map((balance, userCode) => ({ userCode, balance }));
  for (const payer of members) {
    for (const { from, to, value } of settle(members)) {
      if (from !== payer.userCode) continue;
      payer.balance += value;
      members[to as number]!.balance -= value;
    }
    expect(dropRests(members).get(payer.userCode)).toBeGreaterThanOrEqual(0);
  }
  expect([...dropRests(members).values()]).toEqual(balances.map(() => 0));
});

test.each([
  ['a cent', [0.02, -0.01, -0.01]],
  ['what nobody owes', [12, 0, 0]],
])('%s is no rest', (_, balances) => {
  const members = balances.map((balance, userCode) => ({ userCode, balance }));
  expect([...dropRests(members).values()]).toEqual(balances);
});
