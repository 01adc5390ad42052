import '../toolkit/glyphs.css';
import './inline-info.css';
import { type Markup, type MarkupValue, markup } from '../base/markup.ts';
import { register } from '../base/registry.ts';
import { App } from '../core/app.ts';
import { formatDate, getSimpleTime } from '../core/dates.ts';
import { writeAmount } from '../core/numbers.ts';
import { isDebt, writeBalance } from './balance-change.ts';

export interface InlineInfoOptions {
  type: 'money' | 'date' | 'people' | 'savings' | 'balance' | 'time' | 'track' | 'items';
  /** A number for money and balance, a date for a date, otherwise a number or a text that shows as it is. */
  value: number | string | Date | null | undefined;
  /** false: an amount that is written already. */
  format?: boolean;
  /** Nothing at all for 0, or below it. */
  hideOnNull?: boolean;
  hideOnMinus?: boolean;
  /** Only the sign for 0. */
  hideValueOnNull?: boolean;
  afterText?: MarkupValue;
  afterTextCls?: string;
  /** The sign stands behind the value. */
  iconAfter?: boolean;
  /** A space before the badge that no line breaks at. */
  nbsp?: boolean;
  /** A chip in the colour of a record for something new, in grey for a change. */
  background?: 'booking' | 'costs' | 'location' | 'notes' | 'green' | 'orange' | 'gray';
  cls?: string;
}

declare module '../base/registry.ts' {
  interface Controllers {
    InlineInfo: typeof InlineInfo;
  }
}

const ICONS: Partial<Record<InlineInfoOptions['type'], string>> = {
  money: 'iconMoney',
  people: 'iconPeople',
  savings: 'iconSavings',
  time: 'iconTime',
  track: 'iconTrack',
  items: 'iconItems',
};

/** A value with the sign of its kind, small enough for a line of text: an amount, a date, a number of people. */
export const InlineInfo = {
  getMarkup(options: InlineInfoOptions): Markup {
    const { type, value, afterText, nbsp, background, cls = '' } = options;
    const number = value instanceof Date ? value.getTime() : Number(value ?? 0);
    const isNull = number === 0;
    if ((options.hideOnNull && isNull) || (options.hideOnMinus && number < 0)) return markup``;
    const shown = options.hideValueOnNull && isNull ? '' : writeValue(options);
    const classes = [
      type === 'balance' ? `statusBalance ${isDebt(number) ? 'negative' : 'positive'}` : 'statusCtn',
      !shown && 'valueNull',
      background && `infoChip infoChip-${background}`,
      cls,
    ];
    const icon = drawIcon(type, number);
    const isAfter = options.iconAfter || type === 'balance';
    const parts = [icon, icon && shown && '\u00a0', shown];
    return markup`${nbsp && '\u00a0'}<span class="statusCtnContainer"><span class="${classes.filter(Boolean).join(' ')} listInfoBox">${
      isAfter ? parts.reverse() : parts
    }</span>${afterText && markup`<span class="afterText ${options.afterTextCls}">${afterText}</span>`}</span>`;
  },
};

function drawIcon(type: InlineInfoOptions['type'], value: number): MarkupValue {
  if (type !== 'balance') return ICONS[type] && markup`<span class="icon ${ICONS[type]}"></span>`;
  // Whoever can't see the arrow hears the sign.
  return isDebt(value)
    ? markup`<span class="icon negative small valueArrow" role="img" aria-label="−"></span>`
    : markup`<span class="icon positive small valueArrow" role="img" aria-label="+"></span>`;
}

function writeValue({ type, value, format }: InlineInfoOptions): string {
  if (value instanceof Date) {
    return `${getSimpleTime(value, { time: false })} | ${formatDate(value, App.config.formatTime)}`;
  }
  if (type === 'balance') return writeBalance(Number(value ?? 0));
  if (type === 'money' && format !== false) return writeAmount(value ?? 0);
  return String(value ?? '');
}

register('InlineInfo', InlineInfo);
