import { BalanceObject } from './balance-object.ts';
import type { CostsDetailsModel } from './cost.ts';

export interface CostPeriod {
  costs: CostsDetailsModel[];
}

/** Cost entries by balance period: stored ones, and what trips and bookings cost. */
export class CostPeriods extends BalanceObject<CostPeriod> {
  private isFirstBeforeReset = false;

  constructor() {
    super(undefined, { costs: [] });
  }

  /**
   * Everybody is quits. Trips and bookings may have cost something before the first cost was saved, so the first reset
   * closes a period even when it finds none.
   */
  reset(date: Date): void {
    if (this.periods.length === 0) {
      this.addPeriod(date);
      this.isFirstBeforeReset = true;
    }
    this.addPeriod(date);
  }

  /** Puts an entry into the period that holds the date from which it counts. */
  put(cost: CostsDetailsModel, date: Date): void {
    this.get(date).costs.push(cost);
    const [first] = this.periods;
    // Nobody knew when it began. A closed period is found again by its start, which has to lie in it.
    if (this.isFirstBeforeReset && first && date < first.from) first.from = date;
  }

  /** A recurring cost is still to come: it belongs to the newest period, whenever it was saved. */
  putDefinition(cost: CostsDetailsModel): void {
    (this.getPeriod() ?? this.get(cost.data.valuta as Date)).costs.push(cost);
  }
}
