/*
 * Draws a cost as a row with the payer's picture, an amount, signs for the use it is shared by,
 * and the change of balance. drawCostRow serves a member's list and adds details that depend on
 * the kind of cost, while drawNewestCost takes the user's own change and colours the row by it.
 * The value of a cost passes through getShownValue, which on anonymized items replaces what others
 * paid.
 */
import './cost-row.css';
import { type Code, sameCode } from '../base/code.ts';
import { type Markup, type MarkupValue, markup } from '../base/markup.ts';
import { lookup } from '../base/registry.ts';
import { drawBalanceChange } from '../components/balance-change.ts';
import { InlineInfo } from '../components/inline-info.ts';
import { drawMemberRow, drawNote, getMemberPicture } from '../components/member-row.ts';
import { App } from '../core/app.ts';
import { getSimpleTime } from '../core/dates.ts';
import { logError } from '../core/log.ts';
import { writeAmount } from '../core/numbers.ts';
import { text } from '../core/texts.ts';
import { type CostData, type CostsDetailsModel, PAY_OFF } from '../model/cost.ts';
import { GROUP_EXPENSE } from '../model/cost-split.ts';
import type { Item } from '../model/item.ts';
import { balanceChangeOf } from '../model/split-explanation.ts';

/** What somebody paid, from the point of view of the member whose list it stands in. */
export function drawCostRow(cost: CostsDetailsModel, item: Item, listedUser: Code): Markup {
  const { data } = cost;
  // This is the change for the member whose list it is, while the note below is drawn for the
  // app's own user.
  const change = balanceChangeOf(data.splitExplaination, listedUser);
  const amount = cost.isCostsPer()
    ? InlineInfo.getMarkup({ type: 'money', value: cost.getRealCostsValue(listedUser) })
    : writeValue(data, item);
  return drawMemberRow({
    picture: getMemberPicture(data.userCode),
    title: amount,
    value: [drawUsageSigns(data), drawBalanceChange(change)],
    lines: [drawNote(data, App.config.myUserCode), drawDetails(cost, listedUser)],
  });
}

/** The newest entry, above the list: who paid it, and when. */
export function drawNewestCost({ data }: CostsDetailsModel, item: Item, fromName: Markup): Markup {
  // Without an explanation the change counts as 0, which leaves the row uncoloured.
  const change = data.splitExplaination?.myBalanceChange ?? 0;
  const background = change < 0 ? 'ux-background-hot' : change > 0 ? 'ux-background-lightGreen' : '';
  return drawMemberRow({
    cls: background,
    picture: getMemberPicture(data.userCode),
    title: writeValue(data, item),
    value: [drawUsageSigns(data), drawBalanceChange(change)],
    lines: [fromName],
  });
}

function writeValue(data: CostData, item: Item): string {
  return writeAmount(getShownValue(data, item), item.getConfig('valueCurrency'));
}

/** Who must not know the others sees only his own part of what they paid. */
function getShownValue({ value, userCode, splitExplaination }: CostData, item: Item): number {
  // If somebody else paid 30 and the user's split value is 10, he sees 10, or 0 without an
  // explanation. A cost of his own shows the full 30.
  const isHidden = item.isAnonymized() && !sameCode(userCode, App.config.myUserCode);
  return isHidden ? (splitExplaination?.mySplittedValue ?? 0) : value;
}

/** By what use of the item the entry is shared. */
function drawUsageSigns({ movements, bookings }: CostData): MarkupValue {
  const draw = (icon: string, label: string): Markup =>
    markup`<span class="listInfoBox costUsage"><span class="icon ${icon}" role="img" aria-label="${label}"></span></span>`;
  return [movements && draw('iconTrack', text('distances')), bookings && draw('iconTime', text('bookingTime'))];
}

function drawDetails(cost: CostsDetailsModel, listedUser: Code): MarkupValue {
  const { costType, split } = cost.data;
  // An entry whose details can't be drawn is logged and goes without them, so the row itself still
  // appears.
  try {
    // Costs for which isCostsPer holds get these details whatever their type, so this comes before
    // the types are told apart. Kinds that are neither expense nor payment have no details.
    if (costType === GROUP_EXPENSE || cost.isCostsPer()) return drawExpenseDetails(cost, listedUser);
    if (costType !== PAY_OFF) return '';
    const day = writeDay(cost.data.valuta);
    // He may be hidden.
    const receiver = lookup('TreeStore').getUser(split[0])?.name;
    return receiver ? `${day}\u00a0${text('message.item.field.costsTo')} ${receiver}` : day;
  } catch (error) {
    logError(`Error ItemCostsDetails render list: ${error}`);
    return '';
  }
}

function drawExpenseDetails(cost: CostsDetailsModel, listedUser: Code): MarkupValue {
  const { offlineId, split, savings, value } = cost.data;
  // A saving of 2.5 on a value of 10 is written as 25%. It is left out when savings is off or this
  // member saved nothing.
  const saved = cost.getSavings(listedUser);
  return [
    offlineId && markup`<span class="offlineMark">Offline</span>, `,
    writeDate(cost),
    split.length > 1 && InlineInfo.getMarkup({ type: 'people', value: split.length, nbsp: true }),
    savings &&
      saved > 0 &&
      InlineInfo.getMarkup({ type: 'savings', value: `${Math.round((saved / value) * 100)}%`, nbsp: true }),
  ];
}

/** When a recurring cost is due next, and how often it is. */
function writeDate(cost: CostsDetailsModel): string {
  const { costsIntervalCode, interval, valuta, modifyTime } = cost.data;
  // Where isCostsPer holds, the day comes from modifyTime. Otherwise it is that of valuta, unless
  // there is an interval code and isInterval holds: then the next due day is followed by a label,
  // for interval 1 that of item.costs.form.interval.1.label.
  if (cost.isCostsPer()) return writeDay(modifyTime);
  if (!costsIntervalCode || !cost.isInterval()) return writeDay(valuta);
  return `${writeDay(cost.getNextExecution())}, ${text(`item.costs.form.interval.${interval}.label`)}`;
}

function writeDay(date: Date | undefined): string {
  return date ? getSimpleTime(date, { showTime: false }) : '';
}
