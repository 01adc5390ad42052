import type { Code } from '../base/code.ts';
import { getAverage } from '../core/numbers.ts';
import type { BalanceObject, MemberSums } from './balance-object.ts';
import { makeCodeMap } from './code-map.ts';
import { myKey } from './people.ts';
import { type MemberExplanation, negative, type SplitExplanation } from './split-explanation.ts';

type MemberTotals = BalanceObject<object, MemberSums & { total: number }>;

/** What the members of an item drove and booked, by balance period. */
export interface UsageSums {
  getMovementPerPersonAsObject(): MemberTotals;
  getBookingsPerPersonAsObject(): MemberTotals;
}

/** Somebody paid for all who share the entry; every other kind is a payment between two members. */
export const GROUP_EXPENSE = 1;

/** What a cost entry says about who pays for whom. */
export interface SharedCost {
  costType: number;
  /** Who paid. */
  userCode: Code;
  /** Who shares it; of a payment the receiver. */
  split: readonly Code[];
  value: number;
  valuta?: Date;
  /** Whether savings are counted. */
  savings: boolean;
  /** Shared by distance, by booked hours. */
  movements: boolean;
  bookings: boolean;
}

/** The share, 0 to 1, of each member in a group expense, in the order of its `split`. */
export type ShareCost = (entry: SharedCost) => number[];

/** Everybody's share is the same. */
export const shareEqually: ShareCost = ({ split }) => split.map(() => 1 / split.length);

/**
 * Shares by how far each member went and how many hours each booked in the balance period of an entry's date, as the
 * entry asks for it. Entries of one period that ask for the same share the same numbers.
 */
export function shareByUsage(item: UsageSums): ShareCost {
  const known = new Map<string, number[]>();
  return (entry) => {
    const { movements, bookings, split, valuta } = entry;
    const measures: MemberTotals[] = [];
    if (movements) measures.push(item.getMovementPerPersonAsObject());
    if (bookings) measures.push(item.getBookingsPerPersonAsObject());
    if (measures.length === 0 || !valuta) return shareEqually(entry);
    const key = `${movements} ${measures.map((sums) => sums.getPeriodIndex(valuta))} ${split}`;
    let shares = known.get(key);
    if (!shares) {
      shares = getAverage(measures.map((sums) => split.map((userCode) => sums.get(valuta, userCode, true).total)));
      known.set(key, shares);
    }
    return shares;
  };
}

/** How a cost entry changes each member's balance. */
export function explainCost(entry: SharedCost, share: ShareCost): SplitExplanation {
  return entry.costType === GROUP_EXPENSE ? explainExpense(entry, share(entry)) : explainPayment(entry);
}

function explainPayment({ userCode, value, split: [receiver] }: SharedCost): SplitExplanation {
  const split = makeCodeMap<MemberExplanation>();
  split[userCode] = { balanceChange: value };
  // Without a receiver the payment counts for everybody who looks at it.
  if (receiver === undefined) return { split, myBalanceChange: value };
  split[receiver] = { balanceChange: negative(value) };
  const me = myKey();
  if (String(userCode) === me) return { split, myBalanceChange: value };
  return String(receiver) === me ? { split, myBalanceChange: negative(value) } : { split };
}

function explainExpense(entry: SharedCost, shares: readonly number[]): SplitExplanation {
  const split = makeCodeMap<MemberExplanation>();
  explainShares(entry, shares, (userCode, explanation) => {
    split[userCode] = explanation;
  });
  const mine = split[myKey()];
  return {
    split,
    mySplittedValue: mine?.realCosts ?? 0,
    myBalanceChange: mine?.balanceChange ?? 0,
    mySavings: mine?.savings ?? 0,
  };
}

/** Tells what a group expense means for each who shares it, and for the payer when he doesn't. */
export function explainShares(
  { userCode, value, savings, split }: SharedCost,
  shares: readonly number[],
  tell: (userCode: Code, explanation: MemberExplanation) => void,
): void {
  const payer = String(userCode);
  const explain = (percentage: number, isPayer: boolean): MemberExplanation => {
    const part = toMillionths(value * percentage);
    return {
      percentage,
      splittedValue: part,
      realCosts: part,
      balanceChange: isPayer ? value - part : negative(part),
      savings: savings ? value - part : 0,
    };
  };
  let isPayerOutside = true;
  // In a large group, equal shares are the rule: they have one explanation in common.
  let last: MemberExplanation | undefined;
  split.forEach((member, index) => {
    const percentage = shares[index] as number;
    if (String(member) === payer) {
      isPayerOutside = false;
      tell(member, explain(percentage, true));
      return;
    }
    if (last?.percentage !== percentage) last = explain(percentage, false);
    tell(member, last);
  });
  if (isPayerOutside) {
    tell(userCode, { percentage: 0, splittedValue: value, realCosts: 0, balanceChange: value, savings: 0 });
  }
}

/** Half a millionth rounds up. */
function toMillionths(amount: number): number {
  return Math.round(amount * 1e6) / 1e6;
}
