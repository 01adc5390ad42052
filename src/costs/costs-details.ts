/*
 * Provides the entries of one balance period as a shared store, taken from the sums that the item
 * keeps per person. The sorter text of an entry serves twice: sorted downwards it gives the order,
 * and its leading number chooses the heading. An item without that period gives an empty list.
 */
import { text } from '../core/texts.ts';
import { CostsDetailsModel } from '../model/cost.ts';
import type { Item } from '../model/item.ts';
import { StorePeriodical } from '../model/paged-store.ts';
import { shareStore } from '../model/shared-stores.ts';

/** All entries of a balance period of an item: what is still to come first, then by kind, the newest first. */
class CostsDetailsStore extends StorePeriodical<CostsDetailsModel, Item> {
  override model = CostsDetailsModel;
  override refreshListeners = ['BalanceChange', 'UpdatedCosts', 'UpdatedBookings', 'UpdatedMovements', 'Destroy'];
  override sorters = [{ property: 'sorter', direction: 'DESC' as const }];

  override getDataFromItem(item: Item | undefined, periodStart?: Date): readonly CostsDetailsModel[] {
    return item?.getCostsPerPersonAsObject().getPeriod(periodStart)?.costs ?? [];
  }

  override getGroupString({ data }: CostsDetailsModel): string {
    const usesMotor = this.itemObject?.hasMotorHours();
    const headings: Record<number, string> = {
      30: 'item.costs.details.list.futureExpenses',
      20: 'item.costs.form.costsType.payoff',
      10: 'item.costs.form.costsType.expense',
      9: `item.costs.form.costsType.${usesMotor ? 'motorhours' : 'distance'}`,
    };
    // parseInt stops at the underscore, so "20_7_2024-03-05 14:07:09" gives 20, the heading of
    // payments. A number that has no heading here falls to bookings.
    return text(headings[Number.parseInt(data.sorter, 10)] ?? 'item.costs.form.costsType.bookings');
  }
}

export const CostsDetails = shareStore(new CostsDetailsStore());
