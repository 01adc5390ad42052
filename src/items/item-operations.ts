/*
 * Carries out the operations on an item that can't simply be taken back: resetting balances,
 * handing over, deleting or leaving, and turning a wish into an item. Each builds a question and,
 * once it is confirmed, sends a request through the tree store, whose answer reaches the caller as
 * true or false. Declining also ends in false. Questions live on while news arrives, so the list
 * for a reset closes when it is outdated, and the question before a deletion rewrites its advice.
 * The functions are exported and also registered together as one controller.
 */
import './item-operations.css';
import { type Code, sameCode } from '../base/code.ts';
import type { Component } from '../base/component.ts';
import { type Markup, markup } from '../base/markup.ts';
import { DataRecord } from '../base/record.ts';
import { dispatch, lookup, register } from '../base/registry.ts';
import { Store } from '../base/store.ts';
import { findOpenBalance } from '../components/open-balance.ts';
import { closeWhenOutdated } from '../components/outdated-sums.ts';
import { alert, takeAnswer } from '../core/alert.ts';
import { App } from '../core/app.ts';
import { tellFailure } from '../core/failures.ts';
import type { MessageStyle } from '../core/instruction-message.ts';
import { writeAmount } from '../core/numbers.ts';
import { SAMPLE_ITEM_CODE } from '../core/protocol.ts';
import { MandantConfig } from '../core/tenant.ts';
import { text, textMarkup } from '../core/texts.ts';
import type { Item } from '../model/item.ts';
import type { TreeRequest } from '../net/tree.ts';
import type { FloatingList } from '../toolkit/floating-list.ts';
import type { FloatingPanel } from '../toolkit/floating-panel.ts';

/** Operations that end something for good: each asks first and tells its caller whether it was done. */
type Done = (success: boolean) => void;

/**
 * For the reset alone; the other operations here pass no timeout.
 */
const RESET_TIMEOUT = 120_000;

/**
 * One row of the reset list. The id goes to the server among the targets; the other fields are
 * already worded and formatted for the user.
 */
export interface BalanceOption {
  id: 'cost' | 'movement' | 'booking';
  name: string;
  text: string;
  value: string;
}

/** What of the item isn't balanced. */
function listUnbalanced(item: Item): BalanceOption[] {
  const options: BalanceOption[] = [];
  // A part is offered only if the item uses it and it isn't even; the value shown is the total
  // over all users.
  if (item.hasBalances() && !item.isCostsBalanced()) {
    const value = writeAmount(item.getCostsPerPersonAsObject().getNewest().totalAllUsers);
    options.push({ id: 'cost', name: text('item.costs.title'), text: text('item.expenses.total'), value });
  }
  if (item.isOn('hasMovement') && !item.isMovementsBalanced()) {
    // Serves as a text key and as the stem of another: "item.movement" also gives
    // "item.movement.total".
    const kind = item.hasMotorHours() ? 'item.motorhours' : 'item.movement';
    const value = `${writeAmount(item.getMovementPerPersonAsObject().getNewest().totalAllUsers)} ${item.getDistanceUnit()}`;
    options.push({ id: 'movement', name: text(kind), text: text(`${kind}.total`), value });
  }
  if (item.isOn('hasBookings') && !item.isBookingsBalanced()) {
    const value = text('date.hour.short', [writeAmount(item.getBookingsPerPersonAsObject().getNewest().totalAllUsers)]);
    options.push({
      id: 'booking',
      name: text('item.edit.bookings'),
      text: text('item.booking.total.bookingTime'),
      value,
    });
  }
  return options;
}

/** Whether members still owe each other something that they could settle. */
function hasOpenBalances(item: Item): boolean {
  if (!item.hasBalances()) return false;
  const { users } = item.getCostsPerPersonAsObject().getNewest();
  // This can be false although the costs count as not balanced: 0.01 split between two leaves
  // nothing that anybody could settle. Users who were deleted don't count.
  return Object.values(users).some(({ userDeleted, openBalance }) => !userDeleted && openBalance !== 0);
}

/** Asks what to reset. The answer: the chosen parts, none when everything is balanced, false when the user didn't want to. */
export function getBalanceOptions(item: Item, callback: (chosen: BalanceOption[] | false) => void): void {
  // Taken once. The open list isn't refreshed when the item changes; closeWhenOutdated closes it
  // instead.
  const options = listUnbalanced(item);
  if (options.length === 0) {
    callback([]);
    return;
  }
  const store = Store.create<Store>({ model: DataRecord });
  store.add(...options);
  const { answer, onCreateCallback } = takeAnswer(callback);
  // Does nothing until the panel exists and puts the real function here, so the OK button can call
  // it in any case.
  let stopListening = (): void => {};
  dispatch({
    controller: 'controllerInstructions',
    action: 'showMessages',
    defaults: { highlight: 'box', ui: 'confirm' },
    messages: {
      title: { text: text('reset'), ui: 'confirm' },
      text: markup`${textMarkup('item.balance.option.text')} ${hasOpenBalances(item) && textMarkup('item.balance.option.open')}`,
      hideOnMaskTap: false,
      list: {
        store,
        cls: 'balanceOptions',
        multiSelect: true,
        simpleSelect: true,
        itemTpl: (data: BalanceOption) => drawOption(data),
      },
      buttonConfig: [
        {
          name: 'OK',
          text: text('reset'),
          ui: 'confirm',
          callback: (panel) => {
            // The news that the reset itself brings may come while the panel still fades.
            stopListening();
            // The records wrap the options that were put into the store, so their data is handed
            // back, in the form that listUnbalanced made.
            answer((panel as FloatingList).getSelectedRecords().map(({ data }) => data as BalanceOption));
          },
        },
        { name: 'CANCEL', text: text('cancel'), callback: () => answer(false) },
      ],
      onCreateCallback: (panel) => {
        chooseAll(panel as FloatingList);
        stopListening = closeWhenOutdated(panel as FloatingList, item, text('reset'));
        onCreateCallback(panel);
      },
    },
  });
}

/**
 * Everything is chosen at first, so a plain OK resets all that is listed. From then on each change
 * of the selection sets the button, which is disabled as long as nothing is chosen.
 */
function chooseAll(panel: FloatingList): void {
  const selection = panel.list.getSelectionModel();
  selection.select(panel.list.store.records);
  panel.list.addListener('selectionchange', () =>
    panel.getButton('OK')?.setDisabled(selection.getSelectedRecords().length === 0),
  );
}

function drawOption({ name, text: label, value }: BalanceOption): Markup {
  return markup`<div class="ux-standard-list-item-wrapper"><span class="selectBox"></span>
    <div class="ux-standard-list-content"><div class="ux-standard-list-line"><div class="ux-standard-list-title">${name}</div></div>
    <div class="ux-standard-list-line"><div class="ux-standard-list-text">${label}</div><div class="ux-standard-list-value">${value}</div></div></div></div>`;
}

/** Closes the balance period of what the user chooses: everybody is even, and a new period begins. */
export function balanceValues(item: Item, callback: Done): void {
  // Goes by the active item, not by the one passed in.
  if (sameCode(App.config.activeItemCode, SAMPLE_ITEM_CODE)) {
    alert({ title: text('app.demo.save.title'), msg: text('app.demo.save.msg') });
    callback(false);
    return;
  }
  getBalanceOptions(item, (chosen) => {
    // False means that the user declined, an empty list that there was nothing to reset. Both
    // report false to the caller, but only the empty list, which is truthy, gets a message.
    if (!chosen || chosen.length === 0) {
      if (chosen) alert({ title: text('reset'), msg: text('item.reset.alreadyDone') });
      callback(false);
      return;
    }
    // The targets travel as JSON text, for example '["cost","booking"]'.
    const params = { action: 'balance', itemCode: item.itemCode, targets: JSON.stringify(chosen.map(({ id }) => id)) };
    request(item, { url: 'itemData', params, timeout: RESET_TIMEOUT }, (success) => {
      if (success) alert({ title: text('item.edit.balance.title'), msg: text('success') });
      callback(success);
    });
  });
}

/** Hands the item to another member. Answers false when there is nothing to ask. */
export function switchItemOwner(item: Item, options: { userCode: Code; callback?: Done }): boolean {
  const { userCode, callback } = options;
  const member = item.getUser(userCode);
  // The callback isn't called in this case, so a caller has to look at the returned value.
  if (!member || sameCode(item.itemCode, SAMPLE_ITEM_CODE)) return false;
  ask(
    {
      title: text('item.form.switch.owner.title'),
      msg: textMarkup('item.form.switch.owner.text', [member.name]),
      yes: text('item.form.switch.owner.title'),
    },
    callback,
    () => {
      const params = { action: 'switchOwner', itemCode: item.itemCode, userCode };
      request(item, { url: 'itemData', params, wait: true }, callback);
    },
  );
  return true;
}

/** The owner deletes the item for all, a member leaves it, and the sample item only goes from the account. */
export function deleteItem(item: Item, callback: Done, withoutConfirmation = false): void {
  const { itemCode } = item;
  const isSample = sameCode(itemCode, SAMPLE_ITEM_CODE);
  // The sample item never counts as owned, whoever is entered as its user, so it can't be deleted
  // for all.
  const isOwner = !isSample && sameCode(item.userCode, App.config.myUserCode);
  // Whoever withdraws his request or declines an invitation may be a member by now, and doesn't mean to leave.
  const onlyInvitation = !item.invitation_accepted || undefined;
  // At most one of the two flags is set, and an open invitation comes first. Both are fixed before
  // the question appears, so the request means what the user was asked, even if he is accepted
  // meanwhile.
  const onlyRequest = (!onlyInvitation && !item.request_accepted) || undefined;
  const params = { action: 'delete', itemCode, onlyRequest, onlyInvitation };
  const send = (options: Partial<TreeRequest>): void => {
    const url = isOwner ? 'itemData' : 'itemUserData';
    if (isSample) request(item, { url: 'userData', params: { action: 'setDemo', itemCode: '' }, ...options }, callback);
    else request(item, { url, params, ...options }, callback);
  };
  if (withoutConfirmation) {
    // As a background request it shows no message when it fails; the callback still hears of it.
    send({ backgroundRequest: true });
    return;
  }
  const [title, msg, yes] = describeEnd(item, isOwner);
  // A function, because the advice depends on balances that can change while the question is open.
  // Title and button are worked out once and stay as they are.
  const write = (): Markup => markup`${textMarkup(msg)} ${isOwner ? adviseOwner(item) : adviseMember(item)}`;
  const onCreateCallback = (panel: Component): void => {
    panel.listenTo(item, 'BalanceChange', () => (panel as FloatingPanel).setText(write()));
  };
  const question = { title: textMarkup(title, [item.name]), msg: write(), yes: text(yes), onCreateCallback };
  ask(question, callback, () => send({ wait: text('item.remove') }));
}

/** He needn't take the item from the others to be rid of it. */
function adviseOwner(item: Item): Markup | undefined {
  // Handing over is suggested only if the tenant offers it, the item isn't marked isPublicFixed
  // and there is somebody else to take it.
  const canHandOver = MandantConfig.getConfigValue('hasChangeOwner') && !item.isOn('isPublicFixed');
  const isShared = item.getUsers(true, true, true).length > 0;
  return canHandOver && isShared ? textMarkup('items.delete.admin.message.handOver') : undefined;
}

/** Once he has left, nothing shows him any more what he owes or is owed. */
function adviseMember(item: Item): Markup | undefined {
  // Whoever is only invited, or has only asked to join, gets no word about a balance, and neither
  // does anybody in the sample item.
  const isMember = item.invitation_accepted && item.request_accepted && !sameCode(item.itemCode, SAMPLE_ITEM_CODE);
  const balance = isMember && findOpenBalance(item, App.config.myUserCode);
  return balance ? textMarkup('items.delete.message.balance', [balance.written]) : undefined;
}

/** What it means for the user that the item goes, as texts of the question. */
function describeEnd(item: Item, isOwner: boolean): [title: string, msg: string, yes: string] {
  if (isOwner) return ['items.delete.admin.message.title', 'items.delete.admin.message.msg', 'yes.delete'];
  const msg = 'items.delete.message.msg';
  // Checks the invitation before the request, in the same order as the flags in deleteItem, so
  // that the words on the button fit what is sent.
  if (!item.invitation_accepted) return ['invitation.decline.title', msg, 'invitation.decline'];
  if (!item.request_accepted) return ['request.withdraw.title', msg, 'request.withdraw'];
  return ['items.delete.message.title', msg, 'yes.leave'];
}

/** Makes a wish an item. */
export function transerWishToItem(item: Item, callback: Done): void {
  ask({ ui: 'confirm', title: text('wish.tranfer.title'), msg: text('wish.tranfer.text') }, callback, () => {
    const params = { action: 'transerWish', itemCode: item.itemCode };
    request(item, { url: 'itemData', params, wait: text('item.remove') }, (success) => {
      if (success) {
        alert({ title: text('wish.fulfilled.title'), msg: text('wish.fulfilled.text', [item.name]) });
        // Comes before the callback, so listeners on the item have heard of it when the caller
        // goes on.
        item.fireEvent('transferWish');
      }
      callback(success);
    });
  });
}

interface Question {
  title: Markup | string;
  msg: Markup | string;
  /**
   * Without it the alert uses its own word for yes, and the button gets no extra class.
   */
  yes?: string;
  ui?: MessageStyle;
  onCreateCallback?: (panel: Component) => void;
}

function ask(question: Question, declined: Done | undefined, confirmed: () => void): void {
  const { title, msg, yes, ui = 'decline' } = question;
  // Exactly one of the two paths is taken. Declining may go unheard, since switchItemOwner can be
  // called without a callback.
  const { answer, onCreateCallback } = takeAnswer((isYes) => (isYes ? confirmed() : declined?.(false)));
  alert({
    ui,
    title,
    msg,
    // The question's own hook runs in addition to the one from takeAnswer and must not replace it.
    onCreateCallback: (panel) => {
      onCreateCallback(panel);
      question.onCreateCallback?.(panel);
    },
    returnFunction: { textYes: yes, clsYes: yes && 'alertText', fn: (given) => answer(given === 'yes') },
  });
}

/**
 * Common end of all the operations. The item's code serves only to see whether the item is still
 * in the tree when the answer comes.
 */
function request({ itemCode }: Item, options: TreeRequest, callback?: Done): void {
  const tree = lookup('TreeStore');
  tree.synchronize({
    ...options,
    // Stands after the spread, so it takes the place of any callbackFunction in the options.
    callbackFunction: (answer) => {
      // Whose item is gone is told so by others.
      if (!answer.success && !options.backgroundRequest && tree.getItem(itemCode)) tellFailure(answer);
      // Called for failures too, after the message about them, so the caller can rely on an answer
      // either way.
      callback?.(answer.success);
    },
  });
}

const itemOperations = { balanceValues, getBalanceOptions, switchItemOwner, deleteItem, transerWishToItem };

/**
 * Takes the type from the object itself, so a function added there is known to the registry as
 * well.
 */
declare module '../base/registry.ts' {
  interface Controllers {
    itemOperations: typeof itemOperations;
  }
}

register('itemOperations', itemOperations);
