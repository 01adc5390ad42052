import type { Code } from '../base/code.ts';
import { makeCodeMap } from './code-map.ts';
import { myKey } from './people.ts';
import { negative, type SplitExplanation } from './split-explanation.ts';

/** What the use of an item means for one member. */
export interface UsageShare {
  readonly splittedValue: number;
  readonly balanceChange: number;
  readonly savings: number;
  readonly realCosts: number;
}

export interface UsageExplanation extends SplitExplanation {
  readonly split: Readonly<Record<string, UsageShare>>;
  readonly totalRealCosts: number;
  readonly mySplittedValue: number;
  readonly myBalanceChange: number;
  readonly mySavings: number;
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
  const key = `${total} ${members} ${receivers} ${receiverSavings} ${myKey()}`;
  let explanation = known.get(key);
  if (!explanation) {
    if (known.size === MOST_KNOWN) known.clear();
    explanation = explainUsage(total, members, receivers, receiverSavings);
    known.set(key, explanation);
  }
  return explanation;
}

/**
 * The same people share the same few hours again and again, most of them at no cost: their bookings have one
 * explanation in common.
 */
const known = new Map<string, UsageExplanation>();
const MOST_KNOWN = 1000;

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
