import { dispatch, lookup } from '../base/registry.ts';
import { openView } from '../base/views.ts';
import { setActiveItemCode } from './active-item.ts';
import { alert } from './alert.ts';
import { App } from './app.ts';
import { buildSettings } from './build-settings.ts';
import { device } from './device/device.ts';
import { logError, logInfo } from './log.ts';
import { text, textMarkup } from './texts.ts';
import { tellUnanswered } from './unanswered.ts';
import { URLHelper } from './urls.ts';

const INVITATION = 'itemInvitation';

/**
 * Links to the service that open the client at a certain place. The last one is kept until it can be followed: when
 * the home list of a logged-in user stands and the application isn't paused.
 */
export const UniversalLinks = {
  initialized: false,
  globalURL: undefined as string | undefined,
  homeIsActive: false,

  init(): void {
    if (UniversalLinks.initialized) return;
    logInfo('Init universal links');
    App.addListener('AppStatusChanged', (status) => {
      if (status !== 2) UniversalLinks.homeIsActive = false;
    });
    UniversalLinks.globalURL = device.deviceReady ? buildSettings.publicWebAddress : location.href;
    try {
      if (device.deviceReady) device.addListener('universalLink', UniversalLinks.onUniversalLink);
      else window.addEventListener('popstate', UniversalLinks.onPopState);
      UniversalLinks.initialized = true;
    } catch (error) {
      globalThis.alert(`Init universal links: ${error}`);
      logError(`Init universal links: ${error}`);
    }
  },

  /** The first screen of a logged-in user is active: from now on links are followed, a waiting one at once. */
  onHomeActive(): void {
    UniversalLinks.homeIsActive = true;
    UniversalLinks.handleLink();
  },

  getGlobalURL(): string | undefined {
    return UniversalLinks.globalURL;
  },

  /** Without a link the last one is done with, and leaves the address bar. */
  setGlobalURL(link?: string): void {
    const url = link ?? (device.deviceReady ? buildSettings.publicWebAddress : getPageAddress());
    // In the place of the last one, to which the way back must not lead.
    if (!device.deviceReady) history.replaceState(history.state, '', url);
    UniversalLinks.globalURL = url;
  },

  /** With no link waiting, one in the address of an older state is done with: a reload would follow it again. */
  onPopState(): void {
    const address = getPageAddress();
    if (UniversalLinks.globalURL === address) history.replaceState(history.state, '', address);
  },

  /** The app was opened by a link. It is followed with the resume or the start that comes along. */
  onUniversalLink({ url }: { url: string }): void {
    logInfo(`onUniversalLink: ${url}`);
    UniversalLinks.setGlobalURL(url);
  },

  handleLink(): void {
    const link = UniversalLinks.globalURL;
    logInfo(`handleLink: ${link}`);
    const obstacle = findObstacle();
    if (obstacle) {
      logInfo(`handleLink: ${obstacle}`);
      return;
    }
    if (getParameter('i')) UniversalLinks.handleExternalItemInvitation();
    else if (getParameter('view')) UniversalLinks.handleShowView();
    else if (getParameter('item')) UniversalLinks.handleShowItem();
    else if (getParameter('tid')) UniversalLinks.handleGernalTracking();
    logInfo(`handleLink: link handled: ${UniversalLinks.globalURL}`);
  },

  /** Accepts an invitation to an item. */
  handleExternalItemInvitation(): void {
    logInfo(`handleExternalItemInvitation: ${UniversalLinks.globalURL}`);
    dispatch({
      controller: 'controllerInstructions',
      action: 'showMessages',
      messages: [
        {
          messageId: INVITATION,
          title: { text: text('invitation.accepting') },
          hideOnMaskTap: false,
          buttonConfig: [{ text: text('back') }],
        },
      ],
    });
    const itemCodeExternal = getParameter('i') ?? '';
    lookup('TreeStore').synchronize({
      url: 'itemUserData',
      params: { action: 'accept', itemCodeExternal, tid: getParameter('tid') },
      callbackFunction: ({ success, responseInvalid }) => {
        dispatch({ controller: 'controllerInstructions', action: 'hideMessage', id: INVITATION });
        if (responseInvalid) tellUnanswered();
        if (!success) return;
        // Who belongs to it already, or was invited, has nothing to wait for.
        const item = findItem(itemCodeExternal);
        if (item?.invitation_accepted && item.request_accepted) showItem(item);
        else alert({ title: text('done'), msg: textMarkup('item.request.pending.info.text') });
      },
    });
    UniversalLinks.setGlobalURL();
  },

  /** Shows a screen. The only one that links know are the settings of e-mail notices. */
  handleShowView(): void {
    if (getParameter('view') === 'notificationEmail') {
      const viewport = lookup('viewport');
      viewport.leaveFor(() => {
        viewport.onItemtap(0);
        openView(
          'panelSubNotification',
          { mode: 'emailNotification', items: lookup('TreeStore').itemList },
          { history: { view: 'panelProfile', config: { viewConfig: { userObject: App.config.userConfig } } } },
        );
      });
    }
    UniversalLinks.setGlobalURL();
  },

  /** Shows an item by its public code; back leads to its place in the list. */
  handleShowItem(): void {
    const item = findItem(getParameter('item') ?? '');
    if (item) showItem(item);
    UniversalLinks.setGlobalURL();
  },

  handleGernalTracking(): void {
    logInfo(`handleGernalTracking: ${UniversalLinks.globalURL}`);
    UniversalLinks.setGlobalURL();
  },
};

const findItem = (itemCodePublic: string) => lookup('TreeStore').getItem(itemCodePublic, 'itemCodePublic');

function showItem(item: NonNullable<ReturnType<typeof findItem>>): void {
  const { itemCode } = item;
  lookup('viewport').leaveFor(() => {
    lookup('StoreViewHistory').add({
      view: 'panelItems',
      config: { viewConfig: { activeElement: { activeId: itemCode, byId: 'itemCode' } } },
    });
    setActiveItemCode(itemCode);
    openView('panelItem', { itemObject: item }, { history: false });
  });
}

function findObstacle(): string | undefined {
  if (App.config.pausing) return 'App is pauseing, wait for resume.';
  if (!UniversalLinks.globalURL) return 'No URL available.';
  if (!UniversalLinks.initialized) return 'Not initialized.';
  if (!UniversalLinks.homeIsActive) return 'The first screen is not active yet.';
  return undefined;
}

function getParameter(name: string): string | undefined {
  return URLHelper.get(name, UniversalLinks.globalURL ?? '');
}

/** The page's address without a query, but for the log-in that a reload needs again. */
function getPageAddress(): string {
  const logIn = URLHelper.getQueryString(location.href)
    .split('&')
    .find((part) => part.startsWith('autoLogin='));
  return location.origin + location.pathname + (logIn ? `?${logIn}` : '');
}
