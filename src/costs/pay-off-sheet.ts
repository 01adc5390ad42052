/*
 * Turns the balances of an item's newest period into a list of payments that would settle them,
 * and books those the user selects. The constructor works everything out once from the current
 * sums, and show hands text, list and buttons to the instructions controller. The panel exists
 * only from onCreateCallback on, and from then a change of the costs closes the sheet. pay sends
 * the selected rows as one batch through sendEntry and sendCosts. The insert ids live outside the
 * sheet, so they outlast closing and opening it again.
 */
import './pay-off-sheet.css';
import { now } from '../base/clock.ts';
import { type Code, sameCode } from '../base/code.ts';
import { type Markup, markup } from '../base/markup.ts';
import { DataRecord } from '../base/record.ts';
import { dispatch, lookup } from '../base/registry.ts';
import { Store } from '../base/store.ts';
import { getMemberPicture } from '../components/member-row.ts';
import { closeWhenOutdated } from '../components/outdated-sums.ts';
import { sendEntry } from '../components/send-entry.ts';
import { alert } from '../core/alert.ts';
import { App } from '../core/app.ts';
import { formatDate, getTimezoneInfo, SERVER_FORMAT } from '../core/dates.ts';
import { checkDemo } from '../core/demo-guard.ts';
import { createInsertId } from '../core/helpers.ts';
import type { InstructionMessage } from '../core/instruction-message.ts';
import { writeAmount } from '../core/numbers.ts';
import type { SentEntry } from '../core/returned-text.ts';
import { text, textMarkup, writeLabel } from '../core/texts.ts';
import { PAY_OFF } from '../model/cost.ts';
import type { Item } from '../model/item.ts';
import { settle, type Transfer, toCents } from '../model/pay-off.ts';
import type { FloatingList, ListOptions } from '../toolkit/floating-list.ts';
import type { CostRequest } from './cost-request.ts';
import { COSTS_FAILURE, sendCosts } from './kept-costs.ts';
import { listMembers } from './overview-rows.ts';

interface TransferRow extends Transfer {
  /** The user pays: he can enter it here. */
  isMine: boolean;
  /**
   * Copied into the row when the sheet is built, so a sheet that is open keeps its ids even when
   * the remembered ones are deleted.
   */
  insertId: string;
  fromName: string;
  toName: string;
}

class TransferModel extends DataRecord<TransferRow> {}

/**
 * The name under which the panel finds the button again, to change its text, lock it or show that
 * it is loading.
 */
const PAY_BUTTON = 'selectionCount';

/** What each payment is entered under. Paid again after a lost answer, it is the same one. */
const insertIds = new WeakMap<Item, Map<string, string>>();

/** Proposes who pays whom to settle an item's balances, and enters what the user pays. */
export function showPayOff(itemCode: Code): void {
  const item = lookup('TreeStore').getItem(itemCode);
  if (item) new PayOff(item).show();
}

/**
 * Serves a single sheet: balance and rows are not worked out again after the constructor.
 */
class PayOff {
  /** Before a log-in it's the owner whose payments are shown. */
  private readonly me: Code | undefined;
  /** In cents. */
  private readonly balance: number;
  private readonly store = Store.create<Store<TransferModel>>({ model: TransferModel });
  private panel?: FloatingList;
  /**
   * Does nothing until the panel is created, so close can call it at any time.
   */
  private stopListening = (): void => {};

  constructor(private readonly item: Item) {
    const { myUserCode } = App.config;
    const members = listMembers(item.getCostsPerPersonAsObject().getNewest(), myUserCode);
    const isMember = members.some(({ userCode }) => sameCode(userCode, myUserCode));
    // Has to be set before the balance and the rows, as both ask isMe. A user who is among the
    // members is shown his own payments even in the demo.
    this.me = isMember || !checkDemo(true) ? myUserCode : item.userCode;
    // Whoever isn't among the members counts as settled, with a balance of 0.
    this.balance = toCents(members.find(({ userCode }) => this.isMe(userCode))?.openBalance ?? 0);
    const rows = settle(members).map((transfer) => this.describe(transfer));
    // What the user pays comes first, then what he receives, then payments between others. The
    // sort is stable, so within each of the three the order of settle remains.
    const order = ({ isMine, to }: TransferRow): number => (isMine ? 0 : this.isMe(to) ? 1 : 2);
    this.store.loadRecords(rows.sort((first, second) => order(first) - order(second)));
  }

  private isMe(userCode: Code | undefined): boolean {
    return sameCode(userCode, this.me);
  }

  private describe(transfer: Transfer): TransferRow {
    // A member the store doesn't know gets an empty name instead of an error.
    const getName = (userCode: Code): string => lookup('TreeStore').getUser(userCode)?.name ?? '';
    const { from, to } = transfer;
    const isMine = this.isMe(from);
    return {
      ...transfer,
      insertId: getInsertId(this.item, transfer),
      isMine,
      fromName: isMine ? text('you') : getName(from),
      toName: this.isMe(to) ? text('toYou') : getName(to),
    };
  }

  show(): void {
    // A negative balance is a debt. Without one there is nothing to enter, so the sheet has no pay
    // button and no row can be selected.
    const isPaying = this.balance < 0;
    const pay = {
      name: PAY_BUTTON,
      text: text('item.cost.transer.button.pay'),
      disabled: true,
      callback: () => this.pay(),
    };
    const cancel = { text: text('cancel'), callback: () => this.close() };
    showMessage({
      title: { text: text('item.cost.transer.title') },
      text: this.getText(),
      autoHide: false,
      hideOnMaskTap: false,
      list: this.getListOptions(isPaying),
      buttonConfig: isPaying ? [pay, cancel] : [cancel],
      onCreateCallback: (panel) => {
        this.panel = panel as FloatingList;
        this.panel.list.addListener('selectionchange', () => this.updatePayButton());
        // Keeps the function that ends the listening, since pay has to call it before its own
        // entry changes the costs.
        this.stopListening = closeWhenOutdated(this.panel, this.item, text('item.cost.transer.title'));
      },
    });
  }

  private getText(): Markup {
    // The sign is dropped because the text for minus, plus or zero tells the direction: -3213
    // cents become 32.13 with the text for minus.
    const amount = this.writeAmount(Math.abs(this.balance) / 100);
    const kind = this.balance < 0 ? 'minus' : this.balance > 0 ? 'plus' : 'zero';
    return textMarkup(`item.cost.transer.${kind}.text`, [amount]);
  }

  private writeAmount(value: number): string {
    return writeAmount(value, this.item.getConfig('valueCurrency'));
  }

  private getListOptions(isPaying: boolean): ListOptions<TransferModel> {
    const hasRows = this.store.getCount() > 0;
    return {
      store: this.store,
      itemTpl: drawTransfer,
      cls: `ux-noSelectionBackground payOffList ${isPaying ? 'isPaying' : ''} ${hasRows ? '' : 'x-hidden-display'}`,
      simpleSelect: true,
      multiSelect: true,
      // Refuses the selection of payments that others make, so the rows that pay reads are the
      // user's own.
      onBeforeSelect: (_panel, { data }) => isPaying && data.isMine,
    };
  }

  private updatePayButton(): void {
    const count = this.panel?.getSelectedRecords().length ?? 0;
    const button = this.panel?.getButton(PAY_BUTTON);
    const label = 'item.cost.transer.button.pay';
    // With two rows selected the label includes the count. With one or none it is the plain label,
    // and with none the button is disabled as well.
    button?.setText(count > 1 ? text(`${label}.multi`, [count]) : text(label));
    button?.setDisabled(count === 0);
  }

  private close(): void {
    this.stopListening();
    this.panel?.hide(true);
  }

  /** The answer brings the new balances. What else there is to tell would wait behind the sheet. */
  private pay(): void {
    const { panel } = this;
    if (!panel) return;
    // In the demo nothing is sent. The sheet is closed before the second call, so that it doesn't
    // cover what that call may show.
    if (checkDemo(true)) {
      this.close();
      checkDemo();
      return;
    }
    panel.getButton(PAY_BUTTON)?.setLoading(true);
    // The rows are read once for sending, so the selection must not change while the answer is
    // awaited.
    panel.list.getSelectionModel().setLocked(true);
    // The payment itself changes the costs. Still listening, the sheet would take its own success
    // for outdated sums.
    this.stopListening();
    const rows = (panel.getSelectedRecords() as readonly TransferModel[]).map(({ data }) => data);
    const form = { isLeft: false, sentEntry: this.describeSent(rows) };
    // The form object is shared with sendEntry, which can see through isLeft that the sheet was
    // hidden before the answer came.
    const stopWaiting = panel.addListener('hide', () => {
      form.isLeft = true;
      // With a log-out, too, the sheet goes. That is explained by others.
      if (App.started) alert({ title: text('item.cost.transer.title'), msg: text('item.cost.transer.saving') });
    });
    // Built once, outside of send: if sendEntry sends again, the payments keep their ids and their
    // times.
    const list = rows.map((row) => this.toPayment(row));
    const params = { action: 'batch', list: JSON.stringify(list) };
    sendEntry({
      // Each attempt gets its own copy of the params. The requests go along because sendCosts
      // keeps them on the device if the log-in is refused, and remembers their ids if the answer
      // is lost.
      send: (callback) => sendCosts({ ...params }, list.map(toCostRequest), callback),
      form,
      ...COSTS_FAILURE,
      // The hide listener has to go first, otherwise close would set it off and the user would
      // read that the payment is still being saved.
      onEnd: () => {
        stopWaiting();
        this.close();
      },
    });
  }

  /**
   * Describes the batch in words, one line for each payment with receiver and amount.
   */
  private describeSent(rows: readonly TransferRow[]): SentEntry {
    const lines = rows.map(({ toName, value }) => writeLabel(toName, this.writeAmount(value)));
    return { title: writeLabel(this.item.name, text('item.cost.transer.title')), typed: lines.join('\n') };
  }

  /**
   * The receiver alone is in the split, so the whole value counts for him. The value goes out as
   * text with two decimals, 32.1 as "32.10".
   */
  private toPayment({ to, value, insertId }: TransferRow) {
    // One moment serves both the time and its timezone, so the two can't disagree.
    const time = new Date(now());
    return {
      action: 'insert' as const,
      insertId,
      valuta: formatDate(time, SERVER_FORMAT),
      timezone: getTimezoneInfo(time),
      value: value.toFixed(2),
      itemCode: this.item.itemCode as Code,
      split: [to],
      costType: PAY_OFF,
      interval: 0,
    };
  }
}

/**
 * Derived from the method, so a field added there is also known to toCostRequest.
 */
type Payment = ReturnType<PayOff['toPayment']>;

/** As the form of a cost would send it. */
function toCostRequest({ value, timezone, split, ...payment }: Payment): CostRequest {
  // The text "32.10" becomes the number 32.1 again, and a split of [3] becomes the text "[3]". The
  // other fields, among them insertId, pass unchanged, so a kept entry has the same id as the one
  // that was sent.
  return {
    ...payment,
    value: Number(value),
    info: '',
    timezone: JSON.stringify(timezone),
    split: JSON.stringify(split),
  };
}

/** Stays the same until the service tells of other costs: then what was paid is among them. */
function getInsertId(item: Item, { to, value }: Transfer): string {
  const ids = insertIds.get(item) ?? rememberIds(item);
  // A payment of 32.13 to member 3 has the key "3 32.13". The payer isn't part of it, which is
  // enough because only the user's own rows are ever sent. Another amount gives another id.
  const key = `${to} ${value}`;
  const insertId = ids.get(key) ?? createInsertId();
  ids.set(key, insertId);
  return insertId;
}

function rememberIds(item: Item): Map<string, string> {
  const ids = new Map<string, string>();
  insertIds.set(item, ids);
  // One listener for each remembered item. It removes the ids and then itself, and the next sheet
  // starts with a new map and a new listener.
  const stop = lookup('TreeStore').addListener('AppStoreItemCostsChanged', (items) => {
    if (!items.includes(item)) return;
    insertIds.delete(item);
    stop();
  });
  return ids;
}

function showMessage(messages: InstructionMessage): void {
  const defaults = { highlight: 'box', ui: 'confirm' } as const;
  dispatch({ controller: 'controllerInstructions', action: 'showMessages', defaults, messages });
}

/**
 * Rows the user can't select get the class "fixed" on their select box, by the same isMine that
 * onBeforeSelect asks.
 */
function drawTransfer({ from, to, fromName, toName, value, isMine }: TransferRow): Markup {
  return markup`<div class="ux-standard-list-item-wrapper"><span class="selectBox ${!isMine && 'fixed'}"></span>
    <div class="payOffPictures"><img src="${getMemberPicture(from)}" alt=""><img src="${getMemberPicture(to)}" alt=""></div>
    <div class="ux-standard-list-content">
      <div class="ux-standard-list-line"><div class="ux-standard-list-title">${fromName}</div></div>
      <div class="ux-standard-list-line"><span class="payOffArrow" role="img" aria-label="→"></span><div class="ux-standard-list-text">${toName}</div></div>
    </div><div class="ux-standard-list-value">${writeAmount(value)}</div></div>`;
}
