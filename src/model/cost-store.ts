import { now } from '../base/clock.ts';
import type { Code } from '../base/code.ts';
import { getMonthInterval } from '../core/numbers.ts';
import { COST_BALANCE_RECORD, CostsDetailsModel, PAY_OFF } from './cost.ts';
import { CostPeriods } from './cost-periods.ts';
import { explainCost, GROUP_EXPENSE, shareByUsage, shareEqually } from './cost-split.ts';
import { ItemStore, type ItemStoreConfig } from './item-store.ts';

/** Recurring costs are listed by their next date, the latest first. */
const FAR_FUTURE = Date.UTC(2099, 0, 1);

/** An item's costs, recurring ones included. */
export class ItemStoreCost extends ItemStore<CostsDetailsModel> {
  constructor(config: ItemStoreConfig = {}) {
    super(CostsDetailsModel, [{ property: 'modifyTime' }], config);
    if (config.data) this.updateData(config.data);
  }

  protected override complete(records: readonly CostsDetailsModel[]): readonly CostsDetailsModel[] {
    const counterparts = pairPayOffs(records);
    const members = this.itemObject?.getUserCodes() ?? [];
    for (const { data } of records) {
      if (data.costType === GROUP_EXPENSE && data.split.length === 0) data.split = [...members];
      if (data.costsIntervalCode !== 0 || (data.costsCode === -1 && data.interval > 0)) {
        data.sorter = `30_${FAR_FUTURE - nextDate(data).getTime()}`;
      }
    }
    return records.filter((record) => !counterparts.has(record));
  }

  getCost(costsCode: Code): CostsDetailsModel | undefined {
    return this.getBy('costsCode', costsCode);
  }

  getCostInterval(costsIntervalCode: Code): CostsDetailsModel | undefined {
    return this.getBy('costsIntervalCode', costsIntervalCode);
  }

  /**
   * The entries by balance period. An entry is put by its date into the periods that there were when it was saved: one
   * that was saved before a reset belongs to what the reset closed, whatever its date. Only recurring costs go on.
   */
  getAllCosts(withoutDefinitions = false): CostPeriods {
    const periods = new CostPeriods();
    const isDefinition = ({ data }: CostsDetailsModel): boolean => data.costsIntervalCode > 0;
    for (const record of this.items) {
      if (isDefinition(record)) continue;
      const { costType, valuta = new Date(now()) } = record.data;
      if (costType === COST_BALANCE_RECORD) periods.reset(valuta);
      else periods.put(record, valuta);
    }
    if (!withoutDefinitions) for (const record of this.items.filter(isDefinition)) periods.putDefinition(record);
    return periods;
  }

  /** Explains every entry anew from what the members have booked and driven by now. */
  updateCostExplainPath(): void {
    const share = this.itemObject ? shareByUsage(this.itemObject) : shareEqually;
    for (const { data } of this.items) data.splitExplaination = explainCost(data, share);
  }
}

function nextDate({ valuta, interval }: CostsDetailsModel['data']): Date {
  return getMonthInterval(valuta as Date, interval, new Date(now()));
}

/**
 * A payment may come as two entries: that of the payer, without a receiver, and that of the receiver. The first takes
 * over the receiver; the others are answered, since they are no payments of their own.
 */
function pairPayOffs(records: readonly CostsDetailsModel[]): Set<CostsDetailsModel> {
  const answers = new Map<number, CostsDetailsModel>();
  for (const record of records) {
    const { parentCostsCode } = record.data;
    if (parentCostsCode !== 0 && !answers.has(parentCostsCode)) answers.set(parentCostsCode, record);
  }
  const counterparts = new Set<CostsDetailsModel>();
  for (const { data } of records) {
    if (data.costType !== PAY_OFF || data.split.length > 0 || data.parentCostsCode !== 0) continue;
    const answer = answers.get(data.costsCode);
    if (!answer) continue;
    data.toUserCode = answer.data.userCode;
    data.split = [answer.data.userCode];
    counterparts.add(answer);
  }
  return counterparts;
}
