/*
 * Queues notices about what others do and shows them one by one in a banner. showMessages adds
 * notes and calls showNext, which drops those no longer wanted and announces the first that
 * remains; the banner reports the answer through returnFn and its end through hide, and both lead
 * on to the next. messageIsShowing and isAnswering keep a second notice from appearing too early.
 * A tap opens the item or chat concerned, after unsaved input has been asked about.
 */
import { type Code, sameCode } from '../base/code.ts';
import { Observable } from '../base/observable.ts';
import { dispatch, lookup, register } from '../base/registry.ts';
import { openView } from '../base/views.ts';
import { setActiveItemCode } from '../core/active-item.ts';
import { App } from '../core/app.ts';
import { logError } from '../core/log.ts';
import { SAMPLE_ITEM_CODE } from '../core/protocol.ts';
import { playSound } from '../core/sound.ts';
import type { Messages } from '../model/messages.ts';
import type { NoteDetailsModel } from '../model/note.ts';
import type { InAppNote } from '../net/in-app-notes.ts';
import { MENU } from '../shell/menu-entries.ts';
import { InAppNotification, type NoticeAnswer } from './notice-banner.ts';

/**
 * Gives lookup and dispatch the type that belongs to this name.
 */
declare module '../base/registry.ts' {
  interface Controllers {
    controllerInAppNotification: InAppNotificationQueue;
  }
}

const MOST_WAITING = 5;

/** Tells of what others do, one thing at a time, whatever screen is open. */
export class InAppNotificationQueue extends Observable<{ switchOnInAppTap: [] }> {
  /** Oldest first. The one that is shown stays here until it is answered. */
  messages: InAppNote[] = [];
  /**
   * Set from the announcement until the banner fires hide.
   */
  messageIsShowing = false;
  /**
   * Set from a tap until it is settled whether the current screen may be left.
   */
  isAnswering = false;
  enabled = true;
  /**
   * Created with the first notice, because the queue itself is built when the module loads and the
   * banner needs the element of the viewport.
   */
  private banner?: InAppNotification;

  /** Those of a list push out what has waited longest; a single one is always told. */
  showMessages({ messages }: { messages: InAppNote | InAppNote[] }): void {
    // A long list can push out even the note on screen. Its answer still works, since returnFn
    // holds the note itself and not its place in the queue.
    if (Array.isArray(messages)) this.messages = [...this.messages, ...messages].slice(-MOST_WAITING);
    else this.messages.push(messages);
    this.showNext();
  }

  /** Off when this version of the client may no longer be used. */
  enableInAppMessages({ enabled }: { enabled: boolean }): void {
    // Waiting notes are kept. Switching on shows nothing until showMessages or hide calls showNext
    // again.
    this.enabled = enabled;
  }

  private showNext(): void {
    if (this.messageIsShowing) return;
    // Checked when a note's turn comes, not when it arrives, so a chat opened or a log-out in
    // between counts.
    while (this.messages[0] && !isWanted(this.messages[0])) this.messages.shift();
    const [note] = this.messages;
    // Stands before the sound, so that a disabled queue stays silent as well.
    if (!note || !this.enabled) return;
    if (Number(App.config.userConfig?.inAppNotificationSound) === 1) playSound('inAppNotification.mp3');
    this.messageIsShowing = true;
    this.banner ??= this.createBanner();
    this.banner.announce({ ...note.message, returnFn: (answer) => this.onAnswer(note, answer) });
  }

  private createBanner(): InAppNotification {
    const banner = InAppNotification.create({ renderTo: lookup('viewport').el });
    banner.addListener('hide', () => {
      this.messageIsShowing = false;
      // While the question about unsaved input is open, the end of onAnswer goes on with the queue
      // instead.
      if (!this.isAnswering) this.showNext();
    });
    return banner;
  }

  private onAnswer(note: InAppNote, answer: NoticeAnswer): void {
    // Compares by identity, so another note with the same words stays in the queue.
    this.messages = this.messages.filter((other) => other !== note);
    if (answer === 'cancel') return;
    // Has to be set before anybody is asked, because the banner may hide while the question is
    // still open.
    this.isAnswering = true;
    const report = (error: unknown): void => void logError('Error on switchOnInAppTap', String(error));
    const end = (mayLeave: boolean): void => {
      this.isAnswering = false;
      if (mayLeave) openTarget(note);
      // If the banner is still visible this does nothing, and hide goes on later; if it has gone
      // already, this is the call that shows the next one.
      this.showNext();
    };
    // A listener that returns false stands for unsaved input. Then end runs with the user's
    // decision, and on a refusal the note is gone without being opened.
    if (this.askListeners('switchOnInAppTap', report)) end(true);
    else lookup('viewport').askToLeave(end);
  }
}

/** Nobody is told what he sees already, what he doesn't want to be told, or what was meant for the user before him. */
function isWanted({ config }: InAppNote): boolean {
  if (App.config.appStatus !== 2) return false;
  const { msgType, code, itemMessageType, itemMessageCode } = config;
  // The content of the screen is cast, not checked. If it lacks the expected form, the error is
  // logged and the note counts as unwanted.
  try {
    const { view, viewObject } = lookup('controllerViews').getActiveParams() ?? {};
    const content = viewObject?.viewConfig.content;
    if (view === 'viewMessages' && msgType !== 'newItem') {
      const { itemCode, toUserCode } = content as Messages;
      // An open chat decides alone, whatever the settings: a message for another chat is told even
      // by a user who switched notices off. For a direct message the person is compared, otherwise
      // the item.
      return !sameCode(msgType === 'newMessage' ? toUserCode : itemCode, code);
    }
    if (view === 'viewItemNotesDetails' && itemMessageType === 'itemNoteChat') {
      const { itemCode, noteCode } = (content as NoteDetailsModel).data;
      // Both codes must match, so a comment on another note of the same item is still told.
      return !(sameCode(itemCode, code) && sameCode(noteCode, itemMessageCode));
    }
    // Number turns an absent setting into NaN, which is not 1, so nothing is told without one.
    return !sameCode(code, SAMPLE_ITEM_CODE) && Number(App.config.userConfig?.inAppNotification) === 1;
  } catch (error) {
    logError('A notice could not be checked', String(error));
    return false;
  }
}

function openTarget({ config: { msgType, code } }: InAppNote): void {
  if (msgType === 'newItem') openItem(code);
  else openChat(msgType === 'newMessage', code);
}

function openItem(itemCode: Code): void {
  const itemObject = lookup('TreeStore').getItem(itemCode);
  // The item may have gone since the note came. Returning here leaves the current screen and its
  // history untouched.
  if (!itemObject) return;
  lookup('controllerViews').closeFloating();
  lookup('viewport').activeCode = MENU.items;
  lookup('StoreViewHistory').clearHistory();
  openView('panelItem', { itemObject }, { history: { view: 'panelItems' } });
}

function openChat(isDirect: boolean, code: Code): void {
  const tree = lookup('TreeStore');
  // A direct conversation is found under item 0 and the code of the person, that of an item under
  // its own code.
  const chat = isDirect ? tree.messagesList.getMessages(0, code) : tree.messagesList.getMessages(code);
  if (!chat) return;
  lookup('controllerViews').closeFloating();
  lookup('viewport').activeCode = isDirect ? MENU.messages : MENU.items;
  const history = lookup('StoreViewHistory');
  history.clearHistory();
  if (isDirect) {
    const viewConfig = { activeElement: { byId: 'toUserCode', activeId: code } };
    const back = { view: 'panelMessagesList', config: { viewConfig } };
    dispatch({ controller: 'controllerChat', action: 'showChat', chat, history: back });
    return;
  }
  setActiveItemCode(code);
  // Two steps back are prepared: from the chat to the item, and from there to the list of items.
  // Clearing the history first removes the way to the screen that was open before.
  history.add({ view: 'panelItems' });
  const back = { view: 'panelItem', config: { viewConfig: { itemObject: tree.getItem(code) } } };
  dispatch({ controller: 'controllerChat', action: 'showChat', chat, history: back });
}

// Importing the module is enough to make the queue available under this name.
register('controllerInAppNotification', new InAppNotificationQueue());
