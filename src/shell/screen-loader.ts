import { mask, unmask } from '../base/dom.ts';
import type { MarkupValue } from '../base/markup.ts';
import { dispatch, lookup } from '../base/registry.ts';
import { spinnerMarkup } from '../base/spinner.ts';
import { getView, loadView, type ScreenClass } from '../base/views.ts';
import { App } from '../core/app.ts';
import { logError, logInfo } from '../core/log.ts';
import { text } from '../core/texts.ts';

/** Gets the code of screens, most of which comes when they are first shown. Until then nothing changes. */
export class ScreenLoader {
  isLoading = false;
  /** Ends the wait for a screen; a later request takes its place. */
  private stopWaiting = (): void => {};
  /** The first top-level screen is still coming, and this is to be shown over it. */
  private following?: () => void;
  private isFirstComing = false;

  /** Runs `show` at once when the code is here, else when it has come and the user still is where he asked for it. */
  load(viewName: string, show: (view: ScreenClass) => void): void {
    const viewport = lookup('viewport');
    if (this.isFirstComing && !viewport.isSourceView(viewName)) {
      this.following = () => this.load(viewName, show);
      return;
    }
    this.stopWaiting();
    this.following = undefined;
    const view = getView(viewName);
    if (view) {
      show(view);
      return;
    }
    const shown = viewport.getActiveView()?.viewName ?? '';
    this.fetch(viewName, show);
    this.isFirstComing = viewport.isSourceView(viewName) && !viewport.menu.leadsTo(shown);
  }

  private async fetch(viewName: string, show: (view: ScreenClass) => void, isRetry = false): Promise<void> {
    const isWanted = this.wait();
    const view = await getScreen(viewName);
    if (!isWanted()) return;
    this.stopWaiting();
    if (typeof view === 'string') {
      this.tell(view, isRetry, () => this.fetch(viewName, show, true));
      return;
    }
    const { following } = this;
    this.following = undefined;
    show(view);
    following?.();
  }

  /** Answers whether the user still waits on the same screen. */
  private wait(): () => boolean {
    const viewport = lookup('viewport');
    const screen = viewport.getActiveView();
    let isWaiting = true;
    this.isLoading = true;
    const ring = setTimeout(() => showRing(viewport.el), App.config.view.waitForWaitScreen);
    this.stopWaiting = () => {
      if (isWaiting) unmask(viewport.el);
      isWaiting = false;
      this.isLoading = false;
      this.isFirstComing = false;
      clearTimeout(ring);
    };
    return () => {
      if (isWaiting && viewport.getActiveView() !== screen) this.stopWaiting();
      return isWaiting;
    };
  }

  private tell(obstacle: Obstacle, isRetry: boolean, retry: () => void): void {
    const { title, msg, action } = describe(obstacle);
    // Some browsers remember that a file couldn't be had until the page is loaded again.
    const needsNewPage = obstacle === 'newBuild' || (obstacle === 'unknown' && isRetry);
    lookup('viewport').showPlace();
    dispatch({
      controller: 'controllerInstructions',
      action: 'showMessages',
      messages: {
        title: { text: title, ui: 'decline' },
        text: msg,
        hideOnMaskTap: false,
        buttonConfig: [
          { text: action, callback: needsNewPage ? () => location.reload() : retry },
          { text: text('cancel', undefined, 'Cancel') },
        ],
      },
    });
  }
}

/** The screen stays usable: who doesn't want to wait does something else. */
function showRing(el: HTMLElement): void {
  mask(el, { message: spinnerMarkup(), messageCls: 'x-mask-loading', cls: 'ux-mask loadingScreen' });
}

type Obstacle = 'offline' | 'newBuild' | 'unknown';

async function getScreen(viewName: string): Promise<ScreenClass | Obstacle> {
  try {
    return await loadView(viewName);
  } catch (error) {
    const obstacle = await findObstacle();
    const log = obstacle === 'offline' ? logInfo : logError;
    log(`Screen "${viewName}" could not be loaded`, String(error));
    return obstacle;
  }
}

/** After an update of the service the files of this page are gone: its start file has another name now. */
async function findObstacle(): Promise<Obstacle> {
  const start = document.querySelector('script[type="module"][src]')?.getAttribute('src');
  try {
    const page = await fetch(location.href, { cache: 'no-store' });
    return page.ok && start && !(await page.text()).includes(start) ? 'newBuild' : 'unknown';
  } catch {
    return 'offline';
  }
}

function describe(obstacle: Obstacle): { title: MarkupValue; msg: MarkupValue; action: string } {
  const tryAgain = text('try.again', undefined, 'Try again');
  if (obstacle === 'offline') {
    return { title: text('offline.title'), msg: text('offline.msg'), action: tryAgain };
  }
  if (obstacle === 'newBuild') {
    return {
      title: text('app.update.title'),
      msg: text('app.update.text'),
      action: text('about.changelog.button.update'),
    };
  }
  return { title: text('general.server.error.title'), msg: text('general.server.error.text'), action: tryAgain };
}
