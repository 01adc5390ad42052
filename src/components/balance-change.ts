import '../toolkit/glyphs.css';
import './balance-change.css';
import { type Markup, markup } from '../base/markup.ts';
import { writeAmount } from '../core/numbers.ts';

/** A part of a cent, which stays when costs are split and settled, is no debt. */
export const isDebt = (amount: number): boolean => Math.round(amount * 100) < 0;

/** By how much a balance changes, or what it is: an amount with an arrow up or down; nothing for no change. */
export function drawBalanceChange(amount: number): Markup {
  return amount === 0 ? markup`` : drawBalance(amount);
}

export function drawBalance(amount: number): Markup {
  const [cls, arrow, sign] = isDebt(amount) ? ['Negativ', 'negative', '−'] : ['Positiv', 'positive', '+'];
  return markup`<span class="balanceChange fontColorBalance${cls}">${writeAmount(Math.abs(amount))}<span class="valueArrow ${arrow} small" role="img" aria-label="${sign}"></span></span>`;
}
