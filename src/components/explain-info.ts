/*
 * Divides an amount evenly among those who share it and, separately, among those who receive it,
 * then draws both lists and the resulting balances as three tables. The component passes itself to
 * explainSplit, which reads just three of its fields and so also works on a plain object. The
 * order of each list depends on the user's code in the app's configuration at the time of the
 * call.
 */
import './explain-info.css';
import { type Code, sameCode } from '../base/code.ts';
import { Component } from '../base/component.ts';
import { type Markup, markup } from '../base/markup.ts';
import { lookup } from '../base/registry.ts';
import { App } from '../core/app.ts';
import { writeAmount } from '../core/numbers.ts';
import { text } from '../core/texts.ts';
import { getMemberPicture } from './member-row.ts';

/** Members by their codes. */
type Members = Readonly<Record<string, unknown>>;
type Amounts = [userCode: Code, amount: number][];

/** Explains how one amount moves the balances: what those pay who share it, and what those get whom it is for. */
export class ExplainInfo extends Component {
  override baseCls = 'explainInfo';
  usersSplit: Members = {};
  usersReceiver: Members = {};
  value = 0;
  /** Pixels. */
  fontSize?: number;

  protected override initComponent(): void {
    super.initComponent();
    if (this.fontSize) this.el.style.fontSize = this.el.style.lineHeight = `${this.fontSize}px`;
    const { costs, receipts, balances } = explainSplit(this);
    this.setHTML([
      drawAmounts('costs.explain.costs', costs),
      drawAmounts('costs.explain.receivers', receipts),
      drawAmounts('costs.explain.balance', balances),
    ]);
  }
}

/** The user comes first, then the others in the order of their codes. */
export function explainSplit({
  usersSplit,
  usersReceiver,
  value,
}: Pick<ExplainInfo, 'usersSplit' | 'usersReceiver' | 'value'>) {
  // An empty group gives an empty list, so nothing is ever divided by zero.
  const share = (members: Members): Amounts => {
    const codes = Object.keys(members).sort((first, second) => order(first) - order(second));
    return codes.map((userCode) => [userCode, value / codes.length]);
  };
  const [costs, receipts] = [share(usersSplit), share(usersReceiver)];
  const find = (amounts: Amounts, userCode: string): number => amounts.find(([code]) => code === userCode)?.[1] ?? 0;
  // Here share merely merges and sorts the members; its amounts are dropped. Who stands in both
  // groups appears once: with 12.5 shared by 1 and 2 for 2 alone, member 2 ends at 12.5 - 6.25 =
  // 6.25 and member 1 at 0 - 6.25 = -6.25.
  const balances = share({ ...usersSplit, ...usersReceiver }).map(([userCode]): Amounts[number] => {
    const code = String(userCode);
    return [userCode, find(receipts, code) - find(costs, code)];
  });
  return { costs, receipts, balances };
}

/**
 * Negative infinity sorts the user before every numeric code.
 */
function order(userCode: string): number {
  return sameCode(userCode, App.config.myUserCode) ? Number.NEGATIVE_INFINITY : Number(userCode);
}

function drawAmounts(title: string, amounts: Amounts): Markup {
  return markup`<h3>${text(title)}</h3><table>${amounts.map(([userCode, amount]) => {
    const name = lookup('TreeStore').getUser(userCode)?.name;
    return markup`<tr><td><img src="${getMemberPicture(userCode)}" alt=""></td><td>${name}</td><td>${writeAmount(amount)}</td></tr>`;
  })}</table>`;
}
