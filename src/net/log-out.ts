import { DelayedTask } from '../base/delayed-task.ts';
import { lookup, registered } from '../base/registry.ts';
import { openView } from '../base/views.ts';
import { alert } from '../core/alert.ts';
import { App } from '../core/app.ts';
import { setAppStatus } from '../core/app-status.ts';
import { device } from '../core/device/device.ts';
import { isSomebodyElseKept } from '../core/kept-log-in.ts';
import { giveLanguageBack } from '../core/language.ts';
import { tellWithTyped } from '../core/returned-text.ts';
import { StoreLocalStorage } from '../core/storage.ts';
import { text, writeLabel } from '../core/texts.ts';
import { readTypedText } from '../core/typed-text.ts';
import { countUnsentMessages, getUnsentWords } from '../model/unsent-messages.ts';
import { offlineCopy } from './offline-copy.ts';
import { offlineQueue } from './offline-queue.ts';
import { getAccounts, storeAccounts } from './remembered-accounts.ts';
import { isAnswered, type Params, type ServerRequest } from './request.ts';
import { unsentTrips } from './unsent-trips.ts';

/** What belongs to the user who logs out. Statistics are caches, and the next user must not see them. */
const KEYS_OF_USER = [
  'vexa.com.app.config.serverTimeDiff',
  'vexa.com.app.config.viewItems.activePage',
  'vexa.com.app.config.nextEvents.selection',
  'vexa.com.app.activeItemCode',
  'vexa.com.app.aid',
  'vexa.com.app.authBy',
  'vexa.com.app.config',
  'vexa.com.app.uc',
  'vexa.com.app.uid',
  'serverContacts',
  'vexa.com.app.stats',
  'vexa.com.app.itemStats',
  'vexa.com.app.daylyStats',
  'vexa.com.app.errorStats',
  'vexa.com.app.korvaltaOverviewStats',
];
/** Whose log-out the service hasn't heard of yet. A start tells it, should the page end before. */
const UNHEARD = 'vexa.com.app.loggedOut';
const RETRY_PAUSE = 10_000;

export interface LogoutOptions {
  hideWaitScreen?: boolean;
  deleteAccount?: boolean;
  /** It isn't the user who wants it: what he hasn't sent yet stays on the device. */
  forced?: boolean;
  /** The page is being left. */
  isLeaving?: boolean;
  callback?: (answer: { success: boolean }) => void;
}

type Send = (request: ServerRequest) => void;

/** What waits on this device for a connection, by the name of its kind. */
function countKept(): [name: string, count: number][] {
  return [
    [text('item.costs.title'), offlineQueue.getAll().length],
    [text('item.movement'), unsentTrips.getAll().filter(({ isDropped }) => !isDropped).length],
  ];
}

function countUnsent(): [name: string, count: number][] {
  const messages: [string, number] = [text('app.menu.messages'), countUnsentMessages()];
  return [...countKept(), messages].filter(([, count]) => count > 0);
}

/** What stands in fields, and messages that nobody has got. */
function readWrittenText(): string {
  const typed = readTypedText();
  const messages = getUnsentWords().filter(({ words }) => !typed.includes(words));
  return [typed, ...messages.map(({ to, words }) => writeLabel(to, words))].filter(Boolean).join('\n');
}

/** What a log-out would take along. */
function describeUnsent(): string | undefined {
  const unsent = countUnsent().map(([name, count]) => `${name} (${count})`);
  if (unsent.length > 0) return text('logout.unsent.text', [unsent.join(', ')]);
  // Should it fail, nobody would be there any more to be told.
  return lookup('controllerApp').queue.hasEntries() ? text('app.browser.close.window') : undefined;
}

/** A log-out that the user wants takes along what he hasn't sent yet, so he is asked. */
export function logout(send: Send, options: LogoutOptions): void {
  const msg = describeUnsent();
  if (!msg || options.forced || options.hideWaitScreen) {
    endLogIn(send, options);
    return;
  }
  alert({
    ui: 'decline',
    title: text('logout'),
    msg,
    returnFunction: {
      textYes: text('logout.unsent.yes'),
      clsYes: 'alertText',
      fn: (answer) => {
        if (answer === 'yes') endLogIn(send, options);
      },
    },
  });
}

/** The service accepts the log-in no longer: somebody has ended it in another tab or on another device. */
export function endRefusedLogIn(send: Send): void {
  // A start goes on by itself, and of several refused requests the first one is enough.
  if (!App.started) return;
  // Of what is on its way, too, the device keeps what it can.
  lookup('controllerApp').endEntries();
  const hasUnsent = countKept().some(([, count]) => count > 0);
  const typed = readWrittenText();
  const tell = (): void => tellThatEnded(hasUnsent, typed);
  endLogIn(send, { forced: true, callback: tell });
}

/** The form that was open is gone, but not what the user has typed there. */
function tellThatEnded(hasUnsent: boolean, typed: string): void {
  const msg = [text('logout.ended.msg'), hasUnsent && text('logout.ended.unsent'), typed && text('logout.ended.typed')];
  tellWithTyped({ title: text('logout.ended.title'), msg: msg.filter(Boolean).join(' '), typed });
}

/** Whatever the service says to it. */
function endLogIn(send: Send, { hideWaitScreen, deleteAccount, forced, isLeaving, callback }: LogoutOptions): void {
  lookup('controllerApp').endEntries();
  // When the user wants it, or the page ends with its log-in, the service drops his trips.
  const isInterrupted = forced && !isLeaving;
  const tripParams = isInterrupted ? { interruptAll: true } : { abortAll: true };
  registered('controllerItemTracking')?.stopTracking({ params: tripParams });
  const viewport = lookup('viewport');
  viewport.removeTrackingRecordPanel();
  viewport.showMenu(false);
  clearAppContent();
  App.started = false;
  if (!forced) {
    offlineQueue.clear();
    unsentTrips.clear();
  }
  forgetUser();
  const end = (): void => {
    Object.assign(App.config, { aid: undefined, uid: undefined, autoLoginExternal: false });
    giveLanguageBack();
    // During the start there are neither settings nor texts yet: the start goes on by itself.
    if (App.config.firstScreenChosen) showWelcome();
    setAppStatus(0);
    callback?.({ success: true });
  };
  const { aid, uid, hasConnection } = App.config;
  const params = { action: 'logout', deleteAccount: deleteAccount || undefined, aid, uid };
  tellLater(send, params);
  if (!hasConnection) {
    end();
    return;
  }
  send({
    url: 'account',
    params: { ...params },
    emergency: true,
    wait: hideWaitScreen ? false : text('logout.running'),
    callbackFunction: (answer) => {
      if (isAnswered(answer)) onLogOutHeard();
      end();
    },
  });
}

/** What the device keeps of somebody else, who stays logged in, isn't his. */
export function forgetUser(): void {
  if (isSomebodyElseKept()) return;
  for (const key of KEYS_OF_USER) StoreLocalStorage.removeItem(key);
  offlineCopy.clean();
  storeAccounts(getAccounts());
}

const nextTry = new DelayedTask();

/**
 * A log-out that the service doesn't hear is sent again until it does: the key of the log-in, wherever a copy may be,
 * would go on opening the account.
 */
function tellLater(send: Send, params: Params): void {
  if (!params.aid) return;
  StoreLocalStorage.setItem(UNHEARD, App.config.myUserCode);
  const tryAgain = (): void => {
    nextTry.delay(RETRY_PAUSE, tryAgain);
    send({
      url: 'account',
      params: { ...params },
      backgroundRequest: true,
      ignoreResponse: true,
      callbackFunction: (answer) => isAnswered(answer) && onLogOutHeard(),
    });
  };
  nextTry.delay(RETRY_PAUSE, tryAgain);
}

export function onLogOutHeard(): void {
  nextTry.cancel();
  StoreLocalStorage.removeItem(UNHEARD);
}

/** Whose log-in a start has to end first. */
export function getUnheardLogOut(): string | undefined {
  return StoreLocalStorage.getItem(UNHEARD);
}

function showWelcome(): void {
  const viewport = lookup('viewport');
  viewport.cleanViewport();
  viewport.showBackground(true);
  viewport.disableMenuTrigger();
  openView('panelWebWelcome', {}, { anim: { type: 'cube', direction: 'right' }, history: false });
  if (!device.deviceReady) document.title = text('app.name');
}

/** Empties the synchronised data and stops asking for more. */
export function clearAppContent(): void {
  const tree = lookup('TreeStore');
  tree.stopFrequentSynchronize();
  tree.clearAppData();
  tree.clearStorage();
}
