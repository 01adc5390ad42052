import { slideRight } from '../base/animation.ts';
import type { Code } from '../base/code.ts';
import { dispatch, lookup, registered } from '../base/registry.ts';
import { openView, openViewByName } from '../base/views.ts';
import { setActiveItemCode } from '../core/active-item.ts';
import { alert } from '../core/alert.ts';
import { App } from '../core/app.ts';
import { setAppStatus } from '../core/app-status.ts';
import { getNiceTime, parseDate } from '../core/dates.ts';
import { device } from '../core/device/device.ts';
import type { NewVersion } from '../core/protocol.ts';
import { StoreLocalStorage } from '../core/storage.ts';
import { text, textMarkup } from '../core/texts.ts';
import { offlineCopy } from './offline-copy.ts';
import { offlineQueue } from './offline-queue.ts';
import type { ServerRequest, Wait } from './request.ts';

/** What belongs to the user who logs out. Statistics are caches, and the next user must not see them. */
const KEYS_OF_USER = [
  'vexa.com.app.itemTracking',
  'vexa.com.app.config.serverTimeDiff',
  'vexa.com.app.config.viewItems.activePage',
  'vexa.com.app.config.nextEvents.selection',
  'vexa.com.app.activeItemCode',
  'vexa.com.app.aid',
  'vexa.com.app.authBy',
  'vexa.com.app.config',
  'vexa.com.app.uid',
  'serverContacts',
  'vexa.com.app.stats',
  'vexa.com.app.itemStats',
  'vexa.com.app.daylyStats',
  'vexa.com.app.errorStats',
  'vexa.com.app.korvaltaOverviewStats',
];
const ACCOUNTS = 'vexa.com.app.ac';

export interface RememberedAccount {
  authBy?: number | string;
  aid: string;
  uid: string;
}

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

/** A log-out that the user wants takes the costs along that he hasn't sent yet, so he is asked. */
export function logout(send: Send, options: LogoutOptions): void {
  const unsent = offlineQueue.getAll().length;
  if (unsent === 0 || options.forced || options.hideWaitScreen) {
    endLogIn(send, options);
    return;
  }
  alert({
    ui: 'decline',
    title: text('logout'),
    msg: `${text('item.costs.title')} (${unsent}): ${text('offline.items.status.notCreated')}`,
    returnFunction: {
      textYes: text('yes.delete'),
      clsYes: 'alertText',
      fn: (answer) => {
        if (answer === 'yes') endLogIn(send, options);
      },
    },
  });
}

/** Whatever the service says to it. */
function endLogIn(send: Send, { hideWaitScreen, deleteAccount, forced, callback }: LogoutOptions): void {
  registered('controllerItemTracking')?.stopTracking({ params: { abortAll: true } });
  const viewport = lookup('viewport');
  viewport.removeTrackingRecordPanel();
  viewport.showMenu(false);
  clearAppContent();
  send({
    url: 'account',
    params: { action: 'logout', deleteAccount: deleteAccount || undefined },
    emergency: true,
    wait: hideWaitScreen ? false : 'Logout...',
    callbackFunction: () => {
      Object.assign(App.config, { aid: undefined, uid: undefined, autoLoginExternal: false });
      // During the start there are neither settings nor texts yet: the start goes on by itself.
      if (App.config.firstScreenChosen) showWelcome();
      setAppStatus(0);
      callback?.({ success: true });
    },
  });
  App.started = false;
  for (const key of KEYS_OF_USER) StoreLocalStorage.removeItem(key);
  offlineCopy.clean();
  if (!forced) offlineQueue.clear();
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

/**
 * The account goes first, and only when it is gone the user is logged out: nobody may believe that his account is
 * deleted while it isn't.
 */
export function deleteAccount(send: Send): void {
  const remove = (): void => {
    const { uid } = App.config;
    send({
      url: 'account',
      params: { action: 'logout', deleteAccount: true },
      resume: true,
      emergency: true,
      wait: 'Logout...',
      callbackFunction: ({ success }) => {
        if (!success) {
          // Without a connection the user has been told already.
          if (App.config.hasConnection)
            alert({ title: text('general.server.error.title'), msg: text('general.server.error.text'), ui: 'decline' });
          return;
        }
        forgetAccount(uid);
        logout(send, { hideWaitScreen: true });
      },
    });
  };
  dispatch({
    controller: 'controllerInstructions',
    action: 'showMessages',
    defaults: { highlight: 'box', ui: 'decline' },
    messages: {
      title: { text: textMarkup('profile.account.delete.title') },
      text: textMarkup('profile.account.delete.text'),
      hideOnMaskTap: false,
      buttonConfig: [{ text: text('yes.delete'), cls: 'alertText', callback: remove }, { text: text('no.thanks') }],
    },
  });
}

function getAccounts(): RememberedAccount[] {
  const accounts = StoreLocalStorage.getItem<RememberedAccount[]>(ACCOUNTS);
  return Array.isArray(accounts) ? accounts : [];
}

function forgetAccount(uid?: string): void {
  const accounts = getAccounts();
  const index = accounts.findIndex((account) => account.uid === uid);
  if (index >= 0) accounts.splice(index, 1);
  storeAccounts(accounts);
}

function storeAccounts(accounts: RememberedAccount[]): void {
  if (accounts.length > 0) StoreLocalStorage.setItem(ACCOUNTS, accounts);
  else StoreLocalStorage.removeItem(ACCOUNTS);
}

/** The log-in survives the end of the page, and the account is offered after a log-out. */
export function addAccount({ authBy, aid, uid }: RememberedAccount): void {
  StoreLocalStorage.setItem('vexa.com.app.authBy', authBy);
  StoreLocalStorage.setItem('vexa.com.app.aid', aid);
  StoreLocalStorage.setItem('vexa.com.app.uid', uid);
  StoreLocalStorage.setItem('vexa.com.app.aidEcrypt', true);
  const accounts = getAccounts();
  const known = accounts.find((account) => account.uid === uid);
  if (known) Object.assign(known, { authBy, aid });
  else accounts.push({ authBy, aid, uid });
  storeAccounts(accounts);
}

export function showIntro(onEnd?: () => void): void {
  const viewport = lookup('viewport');
  viewport.hideStatusBar(() =>
    openViewByName(
      'panelIntro1',
      {
        onEnd: () => {
          viewport.onResize();
          if (onEnd) onEnd();
          else viewport.getActiveView()?.onBackAction();
        },
      },
      { history: false },
    ),
  );
}

/** Tells of a newer client. One that has expired can do nothing else. */
export function handleNewVersion({ versionExpired, expires }: NewVersion): void {
  const download = {
    text: text('app.update.button.download'),
    callback: () => device.openAddress(text(`link.app.${App.config.appOS}`)),
  };
  if (versionExpired) {
    registered('controllerInAppNotification')?.enableInAppMessages({ enabled: false });
    const newVersion = { text: text('app.update.expired.text'), buttons: [download] };
    openView('panelInit', { newVersion }, { anim: false, force: true, history: false });
    return;
  }
  const end = expires ? parseDate(`${expires} UTC`) : undefined;
  const left = end && getNiceTime(end, undefined, 1, true);
  const news = {
    text: text('app.newVersion.alert.yes', undefined, 'View version news'),
    callback: showVersionNews,
  };
  const later = { text: text('later') };
  dispatch({
    controller: 'controllerInstructions',
    action: 'showMessages',
    messages: {
      title: { text: textMarkup('app.update.title') },
      text: left ? textMarkup('app.update.text.expire', [left]) : textMarkup('app.update.text'),
      hideOnMaskTap: false,
      // The news are for those who are logged in.
      buttonConfig: App.config.appStatus < 2 ? [download, later] : [download, news, later],
    },
  });
}

function showVersionNews(): void {
  const history = lookup('StoreViewHistory');
  history.clearHistory();
  history.add({ view: 'panelItems' });
  openView('panelChangelog', {}, { history: false });
}

export interface RemovedItem {
  item: { name: string; admin: number };
  selfDeleting?: boolean;
  silent?: boolean;
}

/** Leads from the screens of an item that is gone to the home list. */
export function itemRemoved({ item, selfDeleting, silent }: RemovedItem): void {
  setActiveItemCode();
  lookup('StoreViewHistory').clearHistory();
  openView('panelItems', {}, { data: lookup('TreeStore').getItems(), anim: slideRight, history: false });
  if (silent || selfDeleting || item.admin === 1) return;
  alert({
    ui: 'decline',
    title: text('item.removed.alertTitle'),
    msg: textMarkup('item.removed.alertText', [item.name]),
  });
}

/** A banned member can't come back. */
export function removeMember(action: 'delete' | 'ban', { itemCode, userCode, wait }: RemovedMember): void {
  lookup('TreeStore').synchronize({
    url: 'itemUserData',
    params: { action, itemCode, userCode },
    wait: wait ?? text('item.user.remove'),
  });
}

export interface RemovedMember {
  itemCode: Code;
  userCode: Code;
  wait?: Wait;
}
