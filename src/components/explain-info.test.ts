/*
 * Checks the balances that explainSplit works out, with the user's own code set in the app's
 * shared configuration and taken out again after each case.
 */
import { afterEach, expect, test } from 'vitest';
import { App } from '../core/app.ts';
import { explainSplit } from './explain-info.ts';

afterEach(() => {
  App.config.myUserCode = undefined;
});

test.each([
  ['shared by two, for one other', [1, 2], [3], { 2: -6.25, 1: -6.25, 3: 12.5 }],
  ['for one who shares it', [1, 2], [2], { 2: 6.25, 1: -6.25 }],
  ['for nobody', [1], [], { 1: -12.5 }],
])('an amount %s', (_, sharers, receivers, expected) => {
  // Member 2 is the user, so wherever 2 shares the amount it must head the balances, before 1.
  App.config.myUserCode = 2;
  const byCode = (codes: number[]) => Object.fromEntries(codes.map((code) => [code, true]));
  const { balances } = explainSplit({ usersSplit: byCode(sharers), usersReceiver: byCode(receivers), value: 12.5 });
  expect(Object.fromEntries(balances)).toEqual(expected);
  if (sharers.includes(2)) expect(balances[0]?.[0]).toBe('2');
});
