import { type MarkupValue, markup } from '../base/markup.ts';
import { drawBalanceChange } from '../components/balance-change.ts';
import { writeAmount } from '../core/numbers.ts';
import { text } from '../core/texts.ts';
import type { CostsDetailsModel } from '../model/cost.ts';
import type { Item } from '../model/item.ts';
import type { SelectionSheet } from '../shell/selection-sheet.ts';
import { Toolbar } from '../toolkit/title-toolbar.ts';

/** Shows in the rows of a member selection what an entry would mean for everybody who is chosen. */
export function showSplitPreview(cost: CostsDetailsModel, item: Item, sheet: SelectionSheet): void {
  const hasReceivers = cost.data.split.length > 0;
  cost.setCostsExpaination(item);
  for (const row of sheet.list.store.records) {
    const { userCode } = row.data;
    const change = hasReceivers ? cost.getBalanceChange(userCode) : 0;
    row.set({ topRight: drawBalanceChange(change), info: describeUse(cost, item, userCode) });
  }
  const bar = sheet.dockedItems.find((component) => component instanceof Toolbar);
  const kind = cost.isGroupExpense() ? 'expense' : 'payoff';
  bar?.setTitle({ top: text(`item.costs.form.costsType.${kind}`), bottom: text('item.movement.form.moveWith') });
}

/** What a member has used in the period, as far as the entry is shared by that. */
function describeUse(cost: CostsDetailsModel, item: Item, userCode: string): MarkupValue {
  const { movements, bookings, valuta } = cost.data;
  if (!cost.isGroupExpense() || !valuta) return '';
  const parts: string[] = [];
  if (bookings) parts.push(`${writeAmount(item.getBookingsPerPersonAsObject().get(valuta, userCode, true).total)} h`);
  if (movements) {
    const { total } = item.getMovementPerPersonAsObject().get(valuta, userCode, true);
    parts.push(`${writeAmount(total)} ${item.getDistanceUnit()}`);
  }
  return markup`${parts.join(', ')}`;
}
