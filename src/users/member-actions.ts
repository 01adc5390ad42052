/*
 * Decides what the user may do with a member, asks where needed, and sends the decision to the
 * service. A list calls showOptions or one of the actions and passes itself as the screen; after a
 * question, or directly, the request goes through send, which marks the screen as waiting and
 * refreshes it on the answer. The item is fetched anew for each check, but whether a removal
 * concerns only a request is settled before the user is asked.
 */
import { type Code, sameCode } from '../base/code.ts';
import type { Component } from '../base/component.ts';
import { dispatch, lookup } from '../base/registry.ts';
import { findOpenBalance } from '../components/open-balance.ts';
import { isVisitor } from '../core/demo-guard.ts';
import { SAMPLE_ITEM_CODE } from '../core/protocol.ts';
import { text } from '../core/texts.ts';
import type { Item } from '../model/item.ts';
import type { ItemUser } from '../model/item-user.ts';
import type { Params } from '../net/request.ts';
import type { HistoryEntry } from '../shell/view-request.ts';
import type { FloatingPanel } from '../toolkit/floating-panel.ts';
import { showDirectChat } from './direct-chat.ts';
import { isMe } from './people.ts';
import { tellRefused } from './refused-people.ts';

/** A screen that shows who shares an item. */
export interface MembersScreen {
  setWaiting(on: boolean): void;
  refreshList(): void;
  /** The way back to it. */
  getHistory(): HistoryEntry;
}

/**
 * Without a user code there are no options for the member.
 */
export interface Member {
  userCode?: Code;
  name: string;
  picture?: string | null;
}

/** What can be done with the members of an item, wherever they are listed. */
export class MemberActions {
  constructor(
    private readonly getItem: () => Item,
    /** The user acts as an administrator of the item. */
    private readonly admin: boolean,
  ) {}

  /**
   * False for rows without a code, for the user himself, for visitors and for the sample item. The
   * other checks don't repeat this, so lists ask here before they offer a removal.
   */
  hasOptions(userCode?: Code): boolean {
    const isSample = sameCode(this.getItem().itemCode, SAMPLE_ITEM_CODE);
    return Boolean(userCode) && !isMe(userCode) && !isVisitor() && !isSample;
  }

  /** An item is never without its owner. */
  mayRemove(userCode?: Code): boolean {
    // Codes are compared by sameCode rather than by ===, and the owner is read from the current
    // item.
    return this.admin && !isMe(userCode) && !sameCode(userCode, this.getItem().userCode);
  }

  /** Without anything else to do, the profile opens at once. */
  showOptions(member: Member, screen: MembersScreen, openProfile: () => void): void {
    const { userCode, name } = member;
    if (!this.hasOptions(userCode)) return;
    if (!this.mayRemove(userCode)) {
      openProfile();
      return;
    }
    const profile = { text: text('item.messages.profile'), handler: openProfile };
    // Made while the sheet is put together, so it agrees with the choice of buttons below: for an
    // open request it carries onlyRequest.
    const ignore = this.makeRemoval('delete', member, screen);
    // Ignoring and accepting a request take effect at once, while banning and removing ask first.
    const elements = this.hasAsked(userCode)
      ? [
          { text: text('ban.user'), ui: 'decline', handler: () => this.askToBan(member, screen) },
          { text: text('ignore.request'), handler: ignore },
          { text: text('accept.request'), handler: () => this.accept(member, screen) },
          { text: text('request.share.message'), handler: () => showDirectChat(member, screen.getHistory()) },
          profile,
        ]
      : [{ text: text('delete.user'), ui: 'decline', handler: () => this.askToRemove(member, screen) }, profile];
    dispatch({
      controller: 'controllerViews',
      action: 'showOptionSheet',
      config: { elements, cancel: true, title: name },
    });
  }

  accept({ userCode }: Member, screen: MembersScreen): void {
    this.send({ action: 'accept', userCode }, screen);
  }

  /** Made before the question: whoever was asked about a request doesn't remove a member accepted meanwhile. */
  private makeRemoval(action: 'delete' | 'ban', { userCode }: Member, screen: MembersScreen): () => void {
    // Gives true or undefined, not false, so the parameter has a value only for a request.
    const onlyRequest = this.hasAsked(userCode) || undefined;
    return () => this.send({ action, userCode, onlyRequest }, screen);
  }

  private hasAsked(userCode?: Code): boolean {
    // Looks the person up in the item instead of trusting the row that was tapped; somebody the
    // item doesn't know counts as having asked nothing.
    const known = this.getItem().getUser(userCode);
    return known !== undefined && isRequest(known);
  }

  askToRemove(member: Member, screen: MembersScreen, onDeclined?: () => void): void {
    const title = text('item.user.removeUser.title', [member.name]);
    const remove = this.makeRemoval('delete', member, screen);
    // A function, since the text is needed again whenever the balance changes while the question
    // is open. Without a balance it is the plain message alone.
    const write = (): string => [text('item.user.removeUser.msg'), ...this.describeBalance(member)].join(' ');
    // The panel itself listens to the item and rewrites its text, so the amount shown doesn't go
    // stale before the user decides.
    ask(title, write(), ['yes.delete', remove], ['no.thanks', onDeclined], (panel) =>
      panel.listenTo(this.getItem(), 'BalanceChange', () => (panel as FloatingPanel).setText(write())),
    );
  }

  /** Others can still enter what they pay to somebody who has left, but he can't pay any more. */
  private describeBalance({ name, userCode }: Member): string[] {
    const balance = findOpenBalance(this.getItem(), userCode);
    // A debt takes the text about an open balance, as with -45.00; a credit takes the one about
    // money still owed to the member. If there is no balance the key goes unused and the list is
    // empty, which adds no sentence.
    const key = `item.user.removeUser.${balance?.isDebt ? 'balance' : 'credit'}`;
    return balance ? [text(key, [name, balance.written])] : [];
  }

  private askToBan(member: Member, screen: MembersScreen): void {
    const ban = this.makeRemoval('ban', member, screen);
    ask(text('item.user.banUser.title', [member.name]), text('item.user.banUser.message'), ['yes', ban], ['no']);
  }

  private send(params: Params, screen: MembersScreen): void {
    screen.setWaiting(true);
    // The item code is put in last and can't be overridden by the parameters passed.
    lookup('TreeStore').synchronize({
      url: 'itemUserData',
      params: { ...params, itemCode: this.getItem().itemCode },
      callbackFunction: (answer) => {
        // Refusals are reported first, then the waiting state ends, and the list is rebuilt last
        // from what the tree holds after the answer.
        tellRefused(text('users'), answer);
        screen.setWaiting(false);
        screen.refreshList();
      },
    });
  }
}

/** Somebody wants to join, and nobody has answered yet. */
export function isRequest({ invitation_accepted, request_accepted }: ItemUser): boolean {
  // An invited person who hasn't answered has no accepted invitation and so isn't a request.
  // Boolean turns numbers and missing values into a plain answer.
  return Boolean(invitation_accepted && !request_accepted);
}

/**
 * A text key, not the text itself; without an action the button is shown with no callback.
 */
type Choice = [textKey: string, action?: () => void];

function ask(
  title: string,
  question: string,
  [yes, onYes]: Choice,
  [no, onNo]: Choice,
  onCreateCallback?: (panel: Component) => void,
): void {
  // A tap beside the box doesn't close it, so the user has to pick one of the two buttons.
  dispatch({
    controller: 'controllerInstructions',
    action: 'showMessages',
    defaults: { highlight: 'box', ui: 'decline' },
    messages: {
      title: { text: title },
      text: question,
      hideOnMaskTap: false,
      onCreateCallback,
      buttonConfig: [
        { text: text(yes), cls: 'alertText', callback: onYes },
        { text: text(no), callback: onNo },
      ],
    },
  });
}
