import type { Code } from '../base/code.ts';
import { writeAmount } from '../core/numbers.ts';
import type { Item } from '../model/item.ts';
import { isDebt } from './balance-change.ts';

export interface OpenBalance {
  isDebt: boolean;
  /** With its sign and currency. */
  written: string;
}

/** What a member owes or is owed, for whoever wants him to leave. Nothing when he is quits. */
export function findOpenBalance(item: Item, userCode?: Code): OpenBalance | undefined {
  if (!item.hasBalances()) return undefined;
  const { users } = item.getCostsPerPersonAsObject().getNewest();
  const balance = users[userCode as Code]?.openBalance ?? 0;
  return balance === 0
    ? undefined
    : { isDebt: isDebt(balance), written: writeAmount(balance, item.getConfig('valueCurrency')) };
}
