import type { Code } from '../base/code.ts';
import { makeCodeMap } from './code-map.ts';
import { myKey } from './people.ts';
import { negative, type SplitExplanation } from './split-explanation.ts';

/** What the use of an item means for one member. */
export interface UsageShare {
  splittedValue: number;
  balanceChange: number;
  savings: number;
  realCosts: number;
}

export interface UsageExplanation extends SplitExplanation {
  split: Record<string, UsageShare>;
  totalRealCosts: number;
  mySplittedValue: number;
  myBalanceChange: number;
  mySavings: number;
}

/** What a receiver saves: a trip's receipt counts as savings, that of a booking doesn't. */
export type ReceiverSavings = 'receipt' | 'own';

/**
 * The cost of a booking or a trip: the members who share it pay equal parts, those who receive it get equal parts.
 */
export function splitUsage(
  total: number,
  members: readonly Code[],
  receivers: readonly Code[],
  receiverSavings: ReceiverSavings,
): UsageExplanation {
  // The occurrences of a series ask for the same split again and again. Explanations are replaced, never changed.
  const key = `${total} ${members} ${receivers} ${receiverSavings} ${myKey()}`;
  if (last?.key !== key) last = { key, explanation: explainUsage(total, members, receivers, receiverSavings) };
  return last.explanation;
}

let last: { key: string; explanation: UsageExplanation } | undefined;

function explainUsage(
  total: number,
  members: readonly Code[],
  receivers: readonly Code[],
  receiverSavings: ReceiverSavings,
): UsageExplanation {
  const split = makeCodeMap<UsageShare>();
  const part = total / members.length;
  for (const member of members) {
    split[member] = { splittedValue: part, balanceChange: negative(part), savings: total - part, realCosts: part };
  }
  const receipt = total / receivers.length;
  for (const receiver of receivers) {
    const { splittedValue, balanceChange, savings } = split[receiver] ?? NOTHING;
    const balance = balanceChange + receipt;
    split[receiver] = {
      splittedValue: splittedValue - receipt,
      balanceChange: balance,
      savings: receiverSavings === 'receipt' ? balance : savings,
      realCosts: splittedValue === 0 ? 0 : Math.abs(splittedValue - receipt),
    };
  }
  let totalRealCosts = 0;
  for (const member in split) totalRealCosts += (split[member] as UsageShare).realCosts;
  const mine = split[myKey()] ?? NOTHING;
  return {
    totalRealCosts,
    mySplittedValue: mine.splittedValue,
    myBalanceChange: mine.balanceChange,
    mySavings: mine.savings,
    split,
  };
}

const NOTHING: UsageShare = { splittedValue: 0, balanceChange: 0, savings: 0, realCosts: 0 };
