import '../toolkit/glyphs.css';
import './balance-box.css';
import { type Markup, type MarkupValue, markup } from '../base/markup.ts';
import { AppCodes } from '../core/codes.ts';
import { getFormattedSplit } from '../core/numbers.ts';
import { text } from '../core/texts.ts';
import { isDebt } from './balance-change.ts';
import { InlineInfo } from './inline-info.ts';

/** How somebody stands with the others. */
export interface BalanceBoxValues {
  /** Positive: the others owe him. */
  balance: number;
  /** His part of all costs; below 0 he has earned more than he bears. */
  valueSplitValue: number;
  /** Against paying alone, and what that would have cost. */
  savings?: number;
  totalFullCosts?: number;
  /** An amount below the share that was saved. */
  savingsSubValue?: number;
  currency?: unknown;
  /** The address of a picture. */
  picture?: string;
  /** A tap on it leads on. */
  hasArrow?: boolean;
}

/** The figures in the box "myBalance". */
export function drawBalanceBox(values: BalanceBoxValues): Markup {
  const { balance, valueSplitValue, picture, hasArrow, currency } = values;
  const afterText = AppCodes.getCurrencySymbol(currency, '');
  const isNegative = isDebt(balance);
  const arrow = isNegative ? 'negative' : 'positive';
  const share = `item.costs.topEl.splitValue.${valueSplitValue < 0 ? 'negative' : 'positive'}`;
  return markup`${picture && markup`<img src="${picture}" alt="">`}<dl>
    <dt>${text('item.costs.yourBalance')}</dt>
    <dd class="totalBalance fontColorBalance${isNegative ? 'Negativ' : 'Positiv'}"><span>${getFormattedSplit(
      Math.abs(balance),
      { precision: 2, afterText },
    )}</span><span class="valueArrow ${arrow}" role="img" aria-label="${isNegative ? '−' : '+'}"></span></dd>
    <dt>${text(share)}</dt>
    <dd class="totalValue"><span>${getFormattedSplit(Math.round(Math.abs(valueSplitValue)), { precision: 0, afterText })}</span></dd>
    ${drawSavings(values)}</dl>${hasArrow && markup`<div class="option_narrow"></div>`}`;
}

/** What somebody earns by a price counts as saved, too: then he may have saved more than all that it would have cost. */
function drawSavings({ savings = 0, totalFullCosts = 0, savingsSubValue }: BalanceBoxValues): MarkupValue {
  if (savings <= 0 || savings > totalFullCosts) return '';
  const percentage = (savings / totalFullCosts) * 100;
  const written = getFormattedSplit(percentage, { precision: percentage < 10 ? 2 : 0, afterText: '%' });
  return markup`<dt>${text('item.costs.form.savings')}</dt><dd class="totalSavings"><span>${written}</span></dd>${
    savingsSubValue !== undefined &&
    markup`<dt></dt><dd>${InlineInfo.getMarkup({ type: 'money', value: savingsSubValue })}</dd>`
  }`;
}
