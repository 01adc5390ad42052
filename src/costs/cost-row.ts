import './cost-row.css';
import { type Code, sameCode } from '../base/code.ts';
import { type Markup, type MarkupValue, markup } from '../base/markup.ts';
import { lookup } from '../base/registry.ts';
import { drawBalanceChange } from '../components/balance-change.ts';
import { InlineInfo } from '../components/inline-info.ts';
import { App } from '../core/app.ts';
import { getSimpleTime } from '../core/dates.ts';
import { logError } from '../core/log.ts';
import { formatMoney } from '../core/numbers.ts';
import { prepareTextForPrinting, text } from '../core/texts.ts';
import { getImageUrl } from '../core/urls.ts';
import { type CostData, type CostsDetailsModel, PAY_OFF } from '../model/cost.ts';
import { GROUP_EXPENSE } from '../model/cost-split.ts';
import type { Item } from '../model/item.ts';
import { balanceChangeOf } from '../model/split-explanation.ts';

/** What somebody paid, from the point of view of the member whose list it stands in. */
export function drawCostRow(cost: CostsDetailsModel, item: Item, listedUser: Code): Markup {
  const { data } = cost;
  const change = balanceChangeOf(data.splitExplaination, listedUser);
  const amount = cost.isCostsPer()
    ? InlineInfo.getMarkup({ type: 'money', value: cost.getRealCostsValue(listedUser) })
    : formatMoney(getShownValue(data, item), 2, '.', ',');
  return drawRow({
    picture: getPayerPicture(data),
    title: amount,
    change: [drawUsageSigns(data), drawBalanceChange(change)],
    lines: [drawText(data), drawDetails(cost, listedUser)],
  });
}

/** The newest entry, above the list: who paid it, and when. */
export function drawNewestCost({ data }: CostsDetailsModel, item: Item, fromName: Markup): Markup {
  const change = data.splitExplaination?.myBalanceChange ?? 0;
  const background = change < 0 ? 'ux-background-hot' : change > 0 ? 'ux-background-lightGreen' : 'ux-background-white';
  return drawRow({
    cls: background,
    picture: getPayerPicture(data),
    title: formatMoney(getShownValue(data, item), 2, '.', ','),
    change: [drawUsageSigns(data), drawBalanceChange(change)],
    lines: [fromName],
  });
}

interface RowParts {
  cls?: string;
  picture: string;
  title: MarkupValue;
  change: MarkupValue;
  lines: MarkupValue[];
}

function drawRow({ cls, picture, title, change, lines }: RowParts): Markup {
  return markup`<div class="ux-standard-list-item-wrapper ${cls}">
    <div class="ux-standard-list-picture user"><img src="${picture}" alt="" loading="lazy"></div>
    <div class="ux-standard-list-content">
      <div class="ux-standard-list-line"><div class="ux-standard-list-title">${title}</div>
        <div class="ux-standard-list-value">${change}</div></div>
      ${lines.filter(Boolean).map((line) => markup`<div class="ux-standard-list-line"><div class="ux-standard-list-text">${line}</div></div>`)}
    </div><div class="option_narrow"></div></div>`;
}

function getPayerPicture({ userCode }: CostData): string {
  return lookup('TreeStore').getUser(userCode)?.getPicture() ?? getImageUrl('individual.png');
}

/** Who must not know the others sees only his own part of what they paid. */
function getShownValue({ value, userCode, splitExplaination }: CostData, item: Item): number {
  const isHidden = item.isAnonymized() && !sameCode(userCode, App.config.myUserCode);
  return isHidden ? (splitExplaination?.mySplittedValue ?? 0) : value;
}

/** By what use of the item the entry is shared. */
function drawUsageSigns({ movements, bookings }: CostData): MarkupValue {
  const draw = (icon: string, label: string): Markup =>
    markup`<span class="listInfoBox costUsage"><span class="icon ${icon}" role="img" aria-label="${label}"></span></span>`;
  return [movements && draw('iconTrack', text('distances')), bookings && draw('iconTime', text('bookingTime'))];
}

function drawText({ userCode, info }: CostData): MarkupValue {
  const isMine = sameCode(userCode, App.config.myUserCode);
  const name = isMine ? '' : (lookup('TreeStore').getUser(userCode)?.name ?? '');
  const written = info && prepareTextForPrinting(info);
  if (!name) return written;
  return markup`<b>${name}</b>${written && markup`: ${written}`}`;
}

function drawDetails(cost: CostsDetailsModel, listedUser: Code): MarkupValue {
  const { costType, split } = cost.data;
  try {
    if (costType === GROUP_EXPENSE || cost.isCostsPer()) return drawExpenseDetails(cost, listedUser);
    if (costType !== PAY_OFF) return '';
    const receiver = lookup('TreeStore').getUser(split[0])?.name ?? '';
    return `${writeDay(cost.data.valuta)}\u00a0${text('message.item.field.costsTo')} ${receiver}`;
  } catch (error) {
    logError(`Error ItemCostsDetails render list: ${error}`);
    return '';
  }
}

function drawExpenseDetails(cost: CostsDetailsModel, listedUser: Code): MarkupValue {
  const { offlineId, split, savings, value } = cost.data;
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
  if (cost.isCostsPer()) return writeDay(modifyTime);
  if (!costsIntervalCode || !cost.isInterval()) return writeDay(valuta);
  return `${writeDay(cost.getNextExecution())}, ${text(`item.costs.form.interval.${interval}.label`)}`;
}

function writeDay(date: Date | undefined): string {
  return date ? getSimpleTime(date, { showTime: false }) : '';
}
