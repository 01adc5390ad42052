import type { Code } from '../base/code.ts';

/**
 * What an entry means for one member. A payment between two members only changes their balances. Explanations are
 * replaced, never changed: entries may have one in common.
 */
export interface MemberExplanation {
  /** Positive: the others owe the member. */
  readonly balanceChange: number;
  /** The member's part of the value. */
  readonly splittedValue?: number;
  /** What the member really bears. */
  readonly realCosts?: number;
  /** Against paying alone. */
  readonly savings?: number;
  /** The member's share, 0 to 1. */
  readonly percentage?: number;
}

/** How an entry changes the balances, by user code, and for the user of the client (`my…`). */
export interface SplitExplanation {
  readonly split: Readonly<Record<string, MemberExplanation>>;
  readonly mySplittedValue?: number;
  /** None when the user has no part in a payment between two members. */
  readonly myBalanceChange?: number;
  readonly mySavings?: number;
  /** What all together really bear; only where the use of the item costs something. */
  readonly totalRealCosts?: number;
}

export function balanceChangeOf(explanation: SplitExplanation | undefined, userCode: Code): number {
  return explanation?.split[userCode]?.balanceChange ?? 0;
}

/** The negative of an amount; of nothing it is nothing, since a minus before a zero would show. */
export function negative(amount: number): number {
  return amount === 0 ? 0 : -amount;
}
