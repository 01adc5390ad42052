import { runningAnimation } from '../base/animation.ts';
import type { PanelLifecycle } from '../base/panel-lifecycle.ts';
import type { ScreenClass } from '../base/views.ts';
import { App } from '../core/app.ts';
import { logDebug, logError } from '../core/log.ts';
import type { ScreenConfig, ViewRequest } from './view-request.ts';

const CONTENT_DELAY = 50;
/** What is made for a tap that leads nowhere after all goes again. */
const PREPARED_TIME = 500;

/** Makes screens, keeps those that live under their names, and ends those that are left. */
export class LivingScreens {
  private readonly screens = new Map<string, PanelLifecycle>();
  /** Their content comes when they have arrived. */
  private readonly deferred = new WeakSet<PanelLifecycle>();
  /** Nobody has asked for it yet. */
  private prepared?: PanelLifecycle;

  /** `onFailure` clears up after a screen whose content can't be built. */
  constructor(private readonly onFailure: (screen: PanelLifecycle) => void) {}

  /** Makes a screen that will be asked for in a moment, unless it is living. */
  prepare(request: ViewRequest, view: ScreenClass): PanelLifecycle | undefined {
    if (this.screens.has(request.view)) return undefined;
    const screen = this.take(request, view);
    this.prepared = screen;
    setTimeout(() => {
      if (this.prepared === screen) this.discard(screen);
    }, PREPARED_TIME);
    return screen;
  }

  /** The living screen of that name with its new configuration, or a new one. */
  take(request: ViewRequest, view: ScreenClass): PanelLifecycle {
    const config = readConfig(request);
    const viewConfig = config.viewConfig ?? {};
    const kept = config.id === false ? undefined : this.getKept(request.view);
    if (kept === this.prepared) this.prepared = undefined;
    if (!kept) return this.create(request, view, { ...config, viewConfig });
    kept.viewConfig = viewConfig;
    kept.isGone = false;
    return kept;
  }

  /** A sheet or a window that is just closing ends first, also one that is the frame around the screen. */
  private getKept(viewName: string): PanelLifecycle | undefined {
    const screen = this.screens.get(viewName);
    const floating = screen?.floating ? screen : screen?.owner;
    if (screen?.hidden && floating?.floating) runningAnimation(floating.el)?.finish();
    return this.screens.get(viewName);
  }

  private create(request: ViewRequest, view: ScreenClass, config: ScreenConfig): PanelLifecycle {
    const { view: viewName } = request;
    const isKept = config.id !== false;
    const screen = view.create({ ...config, id: isKept ? viewName : '', viewName });
    if (isKept) this.screens.set(viewName, screen);
    screen.addListener('destroy', () => this.forget(screen));
    if (screen.isSheet) {
      screen.addListener('hide', () => this.end(screen));
      if (view.showRendered) this.build(screen);
      return screen;
    }
    screen.addListener('deactivate', () => this.end(screen));
    const { showRendered } = App.config.view;
    screen.shownRendered = request.showRendered !== false && view.showRendered !== false && showRendered;
    if (screen.shownRendered) this.build(screen);
    else this.putOff(screen, request.showWait !== false || !showRendered);
    return screen;
  }

  private putOff(screen: PanelLifecycle, hasMask: boolean): void {
    this.deferred.add(screen);
    if (!hasMask) return;
    screen.addListener('afterlayout', () => screen.setWaiting({ transparent: false, text: ' ' }), { single: true });
  }

  private build(screen: PanelLifecycle): void {
    try {
      screen.initComponentContent();
    } catch (error) {
      this.onFailure(screen);
      throw error;
    }
  }

  /** The screen has arrived: now comes what was put off. */
  buildDeferred(screen: PanelLifecycle, isAnimated: boolean): void {
    if (this.deferred.delete(screen)) screen.later(isAnimated ? 0 : CONTENT_DELAY, () => this.build(screen));
  }

  /** Ends a screen that was left, unless it is to stay. */
  end(screen: PanelLifecycle): void {
    if (App.config.view.destroy && !screen.keepAlive) this.discard(screen);
  }

  /** Nothing stays of the screen, whatever happens while it ends. */
  discard(screen: PanelLifecycle): void {
    this.forget(screen);
    if (screen.isDestroyed) return;
    logDebug(`destroyView: ${screen.id}`);
    try {
      screen.destroy();
    } catch (error) {
      screen.owner?.detach(screen);
      screen.el.remove();
      logError(`Error destroying the view: ${screen.viewName}`, undefined, error, true);
    }
  }

  private forget(screen: PanelLifecycle): void {
    if (this.screens.get(screen.viewName) === screen) this.screens.delete(screen.viewName);
  }
}

function readConfig({ config }: ViewRequest): ScreenConfig {
  return (typeof config === 'function' ? config() : config) ?? {};
}
