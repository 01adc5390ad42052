import { slideRight } from '../base/animation.ts';
import type { Code } from '../base/code.ts';
import { dispatch, lookup, registered } from '../base/registry.ts';
import { openView, openViewByName } from '../base/views.ts';
import { setActiveItemCode } from '../core/active-item.ts';
import { App } from '../core/app.ts';
import { getNiceTime, parseDate } from '../core/dates.ts';
import { isPreviewAccount, tellPreview } from '../core/demo-guard.ts';
import { device } from '../core/device/device.ts';
import { tellFailure } from '../core/failures.ts';
import type { NewVersion } from '../core/protocol.ts';
import { text, textMarkup } from '../core/texts.ts';
import { logout } from './log-out.ts';
import { forgetAccount } from './remembered-accounts.ts';
import { tellRemoved } from './removed-items.ts';
import { isAnswered, isLogInRefused, type ServerRequest, type Wait } from './request.ts';

type Send = (request: ServerRequest) => void;

/**
 * The account goes first, and only when it is gone the user is logged out: nobody may believe that his account is
 * deleted while it isn't.
 */
export function deleteAccount(send: Send): void {
  const remove = (isRepeated = false): void => {
    const { uid } = App.config;
    send({
      url: 'account',
      params: { action: 'logout', deleteAccount: true },
      resume: true,
      emergency: true,
      wait: text('profile.account.deleting'),
      callbackFunction: (answer) => {
        // Its answer was lost: with the account went the log-in.
        const isGone = isRepeated && isLogInRefused(answer);
        if (answer.success || isGone) {
          forgetAccount(uid);
          logout(send, { hideWaitScreen: true });
        } else if (isPreviewAccount()) tellPreview();
        else if (isAnswered(answer) || isRepeated || !App.config.hasConnection) tellFailure(answer);
        else remove(true);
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
      buttonConfig: [
        { text: text('yes.delete'), cls: 'alertText', callback: () => remove() },
        { text: text('no.thanks') },
      ],
    },
  });
}

/** Afterwards `onEnd` says what follows; without it, the user is back where he was. */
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
      { history: !onEnd },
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
  lookup('viewport').leaveFor(() => {
    const history = lookup('StoreViewHistory');
    history.clearHistory();
    history.add({ view: 'panelItems' });
    openView('panelChangelog', {}, { history: false });
  });
}

export interface RemovedItem {
  item: { name: string; admin: number };
  selfDeleting?: boolean;
  silent?: boolean;
  /** What the user was writing on the screen. */
  written?: string;
}

/** Leads from the screens of an item that is gone to the home list. */
export function itemRemoved({ item, selfDeleting, silent, written }: RemovedItem): void {
  setActiveItemCode();
  lookup('StoreViewHistory').clearHistory();
  lookup('controllerViews').closeFloating();
  openView('panelItems', {}, { data: lookup('TreeStore').getItems(), anim: slideRight, history: false });
  if (!silent && !selfDeleting && (item.admin !== 1 || written)) tellRemoved(item, written);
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
