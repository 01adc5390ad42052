import type { Code } from '../base/code.ts';
import { writeAmount } from '../core/numbers.ts';
import type { Item } from '../model/item.ts';

const HALF_A_CENT = 0.005;

/** What a member owes or is owed: once he has left, nobody can settle it. Nothing when he is quits. */
export function writeOpenBalance(item: Item, userCode?: Code): string | undefined {
  if (!item.hasBalances()) return undefined;
  const { users } = item.getCostsPerPersonAsObject().getNewest();
  const balance = users[userCode as Code]?.balance ?? 0;
  if (Math.abs(balance) < HALF_A_CENT) return undefined;
  return writeAmount(balance, item.getConfig('valueCurrency'));
}
