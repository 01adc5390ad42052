import type { Code } from '../base/code.ts';

/** How much a member is owed; below 0 he owes it. */
export interface Balance {
  userCode?: Code;
  balance: number;
}

export interface Transfer {
  from: Code;
  to: Code;
  /** In whole cents. */
  value: number;
}

/** Half a cent; costs are split to the millionth. */
const MOST_LEFT = 0.005001;

/** What stays of a cent when costs are split and settled is nobody's debt: it could be paid back and forth for ever. */
export const ignoreRest = (balance: number): number => (Math.abs(balance) < MOST_LEFT ? 0 : balance);

/** As amounts are written. */
export function toCents(amount: number): number {
  return Math.round(Number(ignoreRest(amount).toFixed(2)) * 100);
}

/**
 * The payments that settle all balances as far as they match: who owes most pays first, and pays those who are owed
 * most. All is taken in whole cents: payments that are rounded one by one leave some cents to be paid after them.
 */
export function settle(balances: readonly Balance[]): Transfer[] {
  const members = balances.map(({ userCode, balance }) => ({ userCode: userCode as Code, cents: toCents(balance) }));
  members.sort((first, second) => first.cents - second.cents);
  const transfers: Transfer[] = [];
  for (const payer of members) {
    for (const receiver of members.toReversed()) {
      const cents = Math.min(-payer.cents, receiver.cents);
      if (cents <= 0) continue;
      transfers.push({ from: payer.userCode, to: receiver.userCode, value: cents / 100 });
      payer.cents += cents;
      receiver.cents -= cents;
    }
  }
  return transfers;
}

/**
 * The balances without what is left when everybody has paid: half a cent of each member at most, which can be some cents
 * of one who was paid by many. Nobody could settle that.
 */
export function dropRests(balances: readonly Balance[]): Map<Code, number> {
  const open = new Set(settle(balances).flatMap(({ from, to }) => [from, to]));
  const mostLeft = MOST_LEFT * balances.length;
  const isOpen = ({ userCode, balance }: Balance): boolean =>
    open.has(userCode as Code) || Math.abs(balance) > mostLeft;
  return new Map(balances.map((member) => [member.userCode as Code, isOpen(member) ? member.balance : 0]));
}
