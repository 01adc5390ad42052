import type { Code } from '../base/code.ts';

/** What an entry means for one member. A payment between two members only changes their balances. */
export interface MemberExplanation {
  /** Positive: the others owe the member. */
  balanceChange: number;
  /** The member's part of the value. */
  splittedValue?: number;
  /** What the member really bears. */
  realCosts?: number;
  /** Against paying alone. */
  savings?: number;
  /** The member's share, 0 to 1. */
  percentage?: number;
}

/** How an entry changes the balances, by user code, and for the user of the client (`my…`). */
export interface SplitExplanation {
  split: Record<string, MemberExplanation>;
  mySplittedValue?: number;
  /** None when the user has no part in a payment between two members. */
  myBalanceChange?: number;
  mySavings?: number;
  /** What all together really bear; only where the use of the item costs something. */
  totalRealCosts?: number;
}

export function balanceChangeOf(explanation: SplitExplanation | undefined, userCode: Code): number {
  return explanation?.split[userCode]?.balanceChange ?? 0;
}

/** The negative of an amount; of nothing it is nothing, since a minus before a zero would show. */
export function negative(amount: number): number {
  return amount === 0 ? 0 : -amount;
}
