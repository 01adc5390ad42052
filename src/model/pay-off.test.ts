/*
 * Checks that settle turns balances into payments that clear the debts, and that dropRests leaves
 * nobody owing afterwards. A negative balance is a debt, a positive one a credit. Simple cases
 * compare the payments as text; the larger ones carry them out member by member and look at the
 * balances that remain.
 */
import { expect, test } from 'vitest';
import { type Balance, dropRests, settle } from './pay-off.ts';

const [ME, B, C, D] = [1, 2, 3, 4];

// In the first case 1 owes 30: he pays 25 to the largest credit and his last 5 to the next, which
// leaves 10 for 2 to pay.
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
  // Object.entries turns the codes into text, so settle gets them as strings here.
  const list = Object.entries(balances).map(([userCode, balance]) => ({ userCode, balance }));
  expect(settle(list).map(({ from, to, value }) => `${from}>${to} ${value}`)).toEqual(expected);
});

test('two who owe the same read the same payments, though each stands first on his own screen', () => {
  const members = Object.entries({ 1: 25, 2: 5, 3: -15, 4: -15 }).map(([userCode, balance]) => ({ userCode, balance }));
  // Puts each member at the head of the list once; the order of the input must not decide between
  // the equal debts of 3 and 4.
  const [first, ...others] = members.map((me) => settle([me, ...members.filter((member) => member !== me)]));
  expect(first).toHaveLength(3);
  for (const payments of others) expect(payments).toEqual(first);
});

/** What the members have paid for all, by who paid it. */
function share(members: number, paid: Record<number, number>): Balance[] {
  // Shares are rounded to six decimals, so balances needn't add up to zero: 20 among three gives
  // 13.333333 and twice -6.666667.
  const part = Object.values(paid).reduce((sum, value) => sum + Math.round((value / members) * 1e6) / 1e6, 0);
  return Array.from({ length: members }, (_, userCode) => ({ userCode, balance: (paid[userCode] ?? 0) - part }));
}

test.each([
  ['three share 20', share(3, { 0: 20 })],
  ['three share 10', share(3, { 1: 10 })],
  ['twelve share 100', share(12, { 0: 100 })],
  ['two share half a cent', share(2, { 1: 36.81 })],
  ['a club, each a bit more than half a cent', share(150, { 0: 25 })],
  ['a club, each a bit less than half a cent, and one is owed little', share(150, { 0: 20, 149: 0.5 })],
  ['two are owed something', [-10.0034, -5.0067, 8.0067, 7.0034].map((balance, userCode) => ({ userCode, balance }))],
])('everybody pays or gets what he should, to the cent, and then nobody owes anything: %s', (_, members) => {
  const before = members.map(({ balance }) => balance);
  for (const payer of members) {
    // Settled afresh for each payer, from balances that earlier payers have already changed. He
    // carries out only his own payments, so the plans must agree with each other along the way.
    for (const { from, to, value } of settle(members)) {
      if (from !== payer.userCode) continue;
      payer.balance += value;
      // Works as an index because share numbers the members from 0.
      members[to as number]!.balance -= value;
    }
    expect(dropRests(members).get(payer.userCode!)).toBeGreaterThanOrEqual(0);
  }
  expect([...dropRests(members).values()]).toEqual(before.map(() => 0));
  // The raw balances may keep a remainder, but less than a cent.
  for (const { balance } of members) expect(Math.abs(balance)).toBeLessThan(0.01);
});

test.each([
  ['a cent', [0.02, -0.01, -0.01]],
  ['what nobody owes', [12, 0, 0]],
])('%s is no rest', (_, balances) => {
  // A debt of a full cent must survive, and so must a credit that no debt stands against.
  const members = balances.map((balance, userCode) => ({ userCode, balance }));
  expect([...dropRests(members).values()]).toEqual(balances);
});
