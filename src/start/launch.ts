/*
 * Brings the client from the loaded page to its start screen and then hands over to `launchApp`.
 * `launch` waits for the device, since later steps depend on whether the client runs in the
 * phone's app. `launchInternal` then installs the handlers, creates and registers the viewport,
 * checks cookies and storage, and reads the kept log-in into `App.config`. If the check fails, the
 * start ends with a message, and no start screen is opened.
 */
import { dispatch, lookup, register, registered, reportMissing } from '../base/registry.ts';
import { openView } from '../base/views.ts';
import { App, type AppStatus, page } from '../core/app.ts';
import { setAppStatus } from '../core/app-status.ts';
import { buildSettings } from '../core/build-settings.ts';
import { device } from '../core/device/device.ts';
import { getLogInReader } from '../core/kept-log-in.ts';
import { initLifeCycle } from '../core/life-cycle.ts';
import { UniversalLinks } from '../core/links.ts';
import { logError, logInfo, logUncaughtError } from '../core/log.ts';
import { getFormFactor, getSystem } from '../core/platform.ts';
import { prepareSounds } from '../core/sound.ts';
import { reportBackSteps } from '../shell/back-steps.ts';
import { Viewport } from '../shell/viewport.ts';
import { watchPictures } from './missing-pictures.ts';
import { loadOverwrites } from './overwrites.ts';
import { launchApp } from './server-start.ts';
import { hideSplashScreen } from './splash-screen.ts';

const RING_TARGET = 49;
const RING_TIME = 20_000;
/**
 * A stored status outside this list counts as 0.
 */
const KNOWN_STATUS: AppStatus[] = [0, 1, 2, 11];

/** From the loaded page to the start screen; the developer's options may hold it. */
export async function launch(): Promise<void> {
  // The same style that `setGuiStyle(1)` sets later, so the look doesn't change during the start.
  document.body.classList.add('korValta', 'korValta_style_2');
  // Tells a page that embeds the client. Without a frame the window is its own parent and gets the
  // message itself.
  window.parent.postMessage('kv_loaded', '*');
  if (page.beta) {
    const tag = document.createElement('div');
    tag.className = 'kv-beta-tag';
    tag.textContent = `Beta v${App.config.clientBuild}`;
    document.body.append(tag);
  }
  await device.whenReady();
  const options = registered('startUpOptions');
  if (options) options.showDebugOptions({ isStartUp: true, callback: launchInternal });
  else launchInternal();
}

function launchInternal(): void {
  loadOverwrites();
  if (device.deviceReady) openLinksOutside();
  else prepareSounds();
  UniversalLinks.init();
  installErrorHandler();
  watchPictures();
  // Undefined means not known yet. `hideStatusBar` skips its work on false and an unforced
  // `showStatusBar` on true, so the first call of either still reaches the device.
  device.statusBar.isVisible = undefined;
  register('viewport', Viewport.create().render(document.body));
  initLifeCycle();
  // The controller is looked up when the button is pressed, so it needn't be registered yet.
  device.addListener('backbutton', () => lookup('controllerViews').onExternalBackAction());
  device.addListener('menubutton', () => lookup('controllerViews').onExternalMenuAction());
  reportBackSteps();
  keepPageInPlace();
  logInfo('Starting application...');
  initDeviceType();
  setGuiStyle(1);
  // Has to precede `readLogIn`, which depends on what the user's system lets the page keep.
  if (!testPreferences()) return;
  readLogIn();
  showStartScreen();
}

/** In the phone's app a link would take the place of the client. */
function openLinksOutside(): void {
  window.addEventListener('click', (event) => {
    // The tap may hit something inside the link, such as a picture, so the nearest anchor around
    // it is searched.
    const anchor = event.target instanceof Element && event.target.closest('a');
    if (!anchor) return;
    logInfo(`onclick catch anchor: ${anchor.href}`);
    anchor.target = '_system';
    device.openAddress(anchor.href);
    event.preventDefault();
  });
}

/** Errors that no code caught go into the log. What nobody has registered is one, too. */
function installErrorHandler(): void {
  // The browser gives null as the error when it has no error object, and the log gets undefined
  // instead.
  window.addEventListener('error', ({ message, filename, lineno, colno, error }) =>
    logUncaughtError(message, filename, lineno, colno, error ?? undefined),
  );
  // A rejected promise has no file or line, and its reason serves as both message and error.
  window.addEventListener('unhandledrejection', ({ reason }) => logUncaughtError(reason, null, null, null, reason));
  reportMissing((message) => logError(message));
}

/** The client scrolls by itself. Ctrl and the wheel would change the size of the page. */
function keepPageInPlace(): void {
  // Browsers treat wheel listeners on the document as passive by default and then ignore
  // `preventDefault`, hence `passive: false`.
  document.addEventListener('wheel', (event) => event.ctrlKey && event.preventDefault(), { passive: false });
}

function initDeviceType(): void {
  const system = getSystem();
  // On an iPhone the app gives "app||phone||iOS"; in a browser the first part is missing.
  App.config.deviceType = `${device.deviceReady ? 'app||' : ''}${getFormFactor()}||${system}`;
  if (device.deviceReady && (system === 'iOS' || system === 'Android')) App.config.appOS = system;
}

export function setGuiStyle(style: number): void {
  const { classList } = document.body;
  classList.remove('korValta_style_1', 'korValta_style_2');
  // The class names count from 1: style 0 gives `korValta_style_1` and style 1 gives
  // `korValta_style_2`. With another number neither class is set.
  if (style === 0 || style === 1) classList.add(`korValta_style_${style + 1}`);
  // Some browsers know the property by its prefixed name alone, so either one is enough.
  const hasBackDrop = ['backdrop-filter', '-webkit-backdrop-filter'].some((name) => CSS.supports(name, 'blur(10px)'));
  classList.toggle('hasBackDrop', hasBackDrop);
  classList.toggle('korValta_desktop', getFormFactor() !== 'phone');
  classList.toggle('chrome', navigator.userAgent.includes('Chrome/'));
  classList.toggle('gecko', navigator.userAgent.includes('Firefox'));
  if (App.config.userConfig) App.config.userConfig.guiStyle = style;
}

/** Without cookies and storage nothing works, and the user is told so. */
function testPreferences(): boolean {
  const obstacle = findObstacle();
  if (!obstacle) return true;
  // The message stays until a button is used, because neither a tap beside it nor time closes it.
  dispatch({
    controller: 'controllerInstructions',
    action: 'showMessages',
    messages: {
      title: { text: obstacle.title, ui: 'alert' },
      text: obstacle.text,
      hideOnMaskTap: false,
      autoHide: false,
      buttonConfig: [
        { text: 'Contact us', callback: () => device.openAddress(buildSettings.contactPage) },
        { text: 'Reload', callback: () => location.reload() },
      ],
    },
  });
  return false;
}

function findObstacle(): { title: string; text: string } | undefined {
  if (!navigator.cookieEnabled) {
    return {
      title: 'Cookies',
      text: 'Your system blocks cookies for Korvalta. Korvalta needs this function to work. You may change your system configuration and try again.',
    };
  }
  // Where storage is blocked, merely touching `localStorage` throws.
  try {
    // One that is full can be read, and the client gets by with it.
    localStorage.getItem('vexa.com.app.test');
    return undefined;
  } catch {
    return {
      title: 'LocalStorage',
      text: 'Your system does not allow to use HTML5 LocalStorage. Korvalta needs this function to work. You may change your system configuration or try upgrading.',
    };
  }
}

/** Who was logged in when the page was left. Without his key he isn't any more. */
function readLogIn(): void {
  const read = getLogInReader();
  const authBy = read('authBy');
  const aid = read('aid');
  // Storage holds text, so anything but "true", a missing value included, means not remembered.
  const isRemembered = read('aidEcrypt') === 'true';
  // Missing values are written as undefined, so nothing of an earlier log-in remains in these
  // fields. `authBy` is checked first because `Number(undefined)` would give NaN.
  Object.assign(App.config, {
    myUserCode: read('uc'),
    authenticateBy: authBy === undefined ? undefined : Number(authBy),
    aidEcrypt: isRemembered,
    aid,
    uid: read('uid'),
    autoLogin: isRemembered && aid !== undefined,
  });
  const stored = read('status');
  // Nothing was kept, so the present status stays.
  if (stored === undefined) return;
  // "2" gives 2, while "7" isn't known and gives 0. Statuses 2 and 11 need `aid` and fall back to
  // 0 without it; 1, a sign-up under way, doesn't need it.
  const status = KNOWN_STATUS.find((known) => known === Number(stored)) ?? 0;
  setAppStatus(status >= 2 && !aid ? 0 : status);
}

function showStartScreen(): void {
  openView(
    'panelInit',
    {},
    {
      anim: false,
      showWait: false,
      onViewActivated: () => {
        // The ring moves towards 49 over 20 seconds while the start goes on. There is none unless
        // one has been registered with the viewport.
        lookup('viewport').getProgressHandler()?.setValue(RING_TARGET, RING_TIME);
        // The screen is drawn before the work begins.
        requestAnimationFrame(() =>
          setTimeout(() => {
            logInfo('App.launch(): Delayed App launch start executed.');
            hideSplashScreen();
            launchApp();
          }),
        );
      },
      history: false,
    },
  );
}
