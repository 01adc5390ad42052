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
  const open = ignoreRest(amount);
  return Math.sign(open) * Math.round(Math.abs(open) * 100 + 1e-6);
}

/**
 * The payments that settle all balances as far as they match: who owes most pays first, and pays those who are owed
 * most. Everybody gets the same ones, in whatever order his screen lists the members.
 */
export function settle(balances: readonly Balance[]): Transfer[] {
  const members = roundTogether(balances).sort((first, second) => first.cents - second.cents || byCode(first, second));
  const transfers: Transfer[] = [];
  for (const payer of members) {
    while (payer.cents < 0) {
      const receiver = members.at(-1)!;
      const cents = Math.min(-payer.cents, receiver.cents);
      if (cents <= 0) return transfers;
      transfers.push({ from: payer.userCode, to: receiver.userCode, value: cents / 100 });
      payer.cents += cents;
      receiver.cents -= cents;
      if (receiver.cents === 0) members.pop();
    }
  }
  return transfers;
}

interface Rounded {
  userCode: Code;
  cents: number;
}

const byCode = (first: Rounded, second: Rounded): number => Number(first.userCode) - Number(second.userCode);

/**
 * The balances in whole cents that add up as the balances do. Rounded one by one they don't: in a large club that would
 * be as much as somebody's whole debt. So some of those whose rounding has brought it about are a cent off.
 */
function roundTogether(balances: readonly Balance[]): Rounded[] {
  const members = balances.map((member) => ({
    userCode: member.userCode as Code,
    balance: member.balance,
    cents: toCents(member.balance),
  }));
  const total = balances.reduce((sum, { balance }) => sum + balance, 0);
  const excess = members.reduce((sum, { cents }) => sum + cents, 0) - toCents(total);
  const step = Math.sign(excess);
  // Whoever was a cent off and has paid has that cent left: he comes first, so that he needn't pay it after all.
  const order = ({ cents }: Rounded): number => -step / cents;
  members
    .filter(({ cents, balance }) => cents !== 0 && (cents - balance * 100) * step > 0.001)
    .sort((first, second) => order(first) - order(second) || byCode(first, second))
    .slice(0, Math.abs(excess))
    .forEach((member) => {
      member.cents -= step;
    });
  return members;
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
