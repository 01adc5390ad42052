import '../toolkit/glyphs.css';
import './balance-change.css';
import { type Markup, markup } from '../base/markup.ts';
import { writeAmount } from '../core/numbers.ts';
import { ignoreRest } from '../model/pay-off.ts';

export const isDebt = (balance: number): boolean => ignoreRest(balance) < 0;

/** Without its sign, which an arrow stands for. */
export const writeBalance = (balance: number): string => writeAmount(Math.abs(ignoreRest(balance)));

/** By how much a balance changes, or what it is: an amount with an arrow up or down; nothing for no change. */
export function drawBalanceChange(amount: number): Markup {
  return amount === 0 ? markup`` : drawBalance(amount);
}

export function drawBalance(amount: number): Markup {
  const [cls, arrow, sign] = isDebt(amount) ? ['Negativ', 'negative', '−'] : ['Positiv', 'positive', '+'];
  return markup`<span class="balanceChange fontColorBalance${cls}">${writeBalance(amount)}<span class="valueArrow ${arrow} small" role="img" aria-label="${sign}"></span></span>`;
}
