import type { Code } from '../base/code.ts';
import { ignoreRest } from '../components/balance-change.ts';

/** How much a member is owed; below 0 he owes it. */
export interface Balance {
  userCode: Code;
  balance: number;
}

export interface Transfer {
  from: Code;
  to: Code;
  /** In whole cents. */
  value: number;
}

/**
 * The payments that settle all balances as far as they match: who owes most pays first, and pays those who are owed
 * most.
 */
export function settle(balances: readonly Balance[]): Transfer[] {
  const members = balances.map(({ userCode, balance }) => ({ userCode, sum: balance }));
  members.sort((first, second) => first.sum - second.sum);
  const transfers: Transfer[] = [];
  for (const payer of members) {
    if (toCents(payer.sum) >= 0) break;
    let debt = -payer.sum;
    for (const receiver of members.toReversed()) {
      if (toCents(debt) <= 0) break;
      if (toCents(receiver.sum) <= 0) continue;
      const amount = Math.min(receiver.sum, debt);
      transfers.push({ from: payer.userCode, to: receiver.userCode, value: toCents(amount) / 100 });
      debt -= amount;
      receiver.sum -= amount;
    }
  }
  return transfers;
}

/** As amounts are written. */
export function toCents(amount: number): number {
  return Math.round(Number(ignoreRest(amount).toFixed(2)) * 100);
}
