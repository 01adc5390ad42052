import type { CostData, CostsDetailsModel } from '../../src/model/cost.ts';
import { explainCost, explainShares, GROUP_EXPENSE, type ShareCost } from '../../src/model/cost-split.ts';

/** What the others owe each, or what each has booked or driven, by user code. */
export type Sums = Map<string, number>;

/**
 * What the others owe each by the costs of a balance period: before the first of some new ones, and after each of them.
 * All are added up in the clients' order, since another one gives other last digits.
 */
export function followBalances(
  costs: readonly CostsDetailsModel[],
  share: ShareCost,
  newCodes: readonly number[],
): Sums[] {
  const moments = [0, ...newCodes];
  const balances = new Map<number, Float64Array>();
  for (const { data } of costs) {
    const first = newCodes.indexOf(data.costsCode) + 1;
    explainEach(data, share, (userCode, { balanceChange }) => {
      let own = balances.get(Number(userCode));
      if (!own) {
        own = new Float64Array(moments.length);
        balances.set(Number(userCode), own);
      }
      for (let moment = first; moment < own.length; moment++) own[moment]! += balanceChange;
    });
  }
  return moments.map((_, moment) => new Map([...balances].map(([userCode, own]) => [`${userCode}`, own[moment]!])));
}

/** Of an expense without a list of its own for everybody: thousands of those take longer than everything else. */
function explainEach(cost: CostData, share: ShareCost, tell: Parameters<typeof explainShares>[2]): void {
  if (cost.costType === GROUP_EXPENSE) {
    explainShares(cost, share(cost), tell);
    return;
  }
  // Trips and bookings explain theirs themselves.
  const { split } = cost.splitExplaination ?? explainCost(cost, share);
  for (const userCode in split) tell(userCode, split[userCode]!);
}
