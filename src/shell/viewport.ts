import './viewport.css';
import type { Anim } from '../base/animation.ts';
import { CardPanel, type CardPanelEvents } from '../base/cards.ts';
import { Component } from '../base/component.ts';
import { getVisibleHeight } from '../base/dom.ts';
import { openOverlays } from '../base/floating.ts';
import { type Clickable, PanelLifecycle } from '../base/panel-lifecycle.ts';
import { lookup } from '../base/registry.ts';
import { setActiveItemCode } from '../core/active-item.ts';
import { App } from '../core/app.ts';
import { device } from '../core/device/device.ts';
import { logError } from '../core/log.ts';
import { isDesktopMode } from '../core/platform.ts';
import { MandantConfig } from '../core/tenant.ts';
import { List } from '../toolkit/list.ts';
import { ProgressLoader } from '../toolkit/progress-loader.ts';
import { AppContainer } from './app-container.ts';
import { DragBack } from './drag-back.ts';
import { Menu } from './menu.ts';
import { MENU } from './menu-entries.ts';
import { Slideshow } from './slideshow.ts';

const SLIDE_DURATION = 250;
const DRAGGED_DURATION = 150;
const STATUS_BAR_DELAY = 250;

/** Screens that are never details, whoever is logged in. */
const START_VIEWS = ['panelInit', 'panelWebWelcome'];

export interface ViewportEvents extends CardPanelEvents {
  /** Asked before a screen is left from outside; one that holds unsaved values vetoes. */
  cardSwitchProceed: [];
  cardSwitched: [];
  /** The window has a new size, and everything is laid out for it. */
  orientationchange: [];
  resize: [];
}

declare module '../base/registry.ts' {
  interface Controllers {
    viewport: Viewport;
  }
}

/**
 * The page: top-level screens as cards, the detail container over them, the menu beside them on tablets and
 * desktops, pictures behind them before the log-in.
 */
export class Viewport extends CardPanel {
  declare readonly Events: ViewportEvents;
  override cls = 'myViewport background transparentBackground';
  /** The menu stands beside the screens; windows take the place of full-screen sheets. */
  tabletMode = false;
  /** The menu's code of the top-level screen chosen last. */
  activeCode = 1;
  readonly appContainer = AppContainer.create({ getBelow: () => this.getActiveItem()?.el });
  readonly menu = new Menu();
  private background?: Slideshow;
  private visibleHeight = getVisibleHeight();
  private readonly dragBack = new DragBack(this.appContainer, (from) => this.appContainerDeactivate({ from }));
  private progressEl?: ProgressLoader;

  protected override initComponent(): void {
    super.initComponent();
    this.tabletMode = this.isTabletMode();
    this.getTargetEl().append(this.appContainer.el, createMeasuringField());
    this.getTargetEl().role = 'main';
    this.appContainer.owner = this;
    this.addListener('cardswitch', () => this.cardSwitched());
    this.appContainer.addListener('cardswitch', () => this.cardSwitched());
    this.listen(window, 'resize', () => this.onResize());
    for (const part of [window, visualViewport]) if (part) this.listen(part, 'resize', () => this.setViewportSize());
    this.showBackground(true);
  }

  override markRendered(): void {
    super.markRendered();
    this.appContainer.markRendered();
  }

  // ------------------------------------------------------------------------------------------ screens

  /** Where a screen is shown: as a card of the page, or as a detail over it. */
  getViewport(viewName: string): CardPanel {
    return this.isSourceView(viewName) ? this : this.appContainer;
  }

  isSourceView(viewName: string): boolean {
    return App.config.appStatus !== 2 || START_VIEWS.includes(viewName) || this.menu.leadsTo(viewName);
  }

  getActiveView(): PanelLifecycle | undefined {
    const container: CardPanel = this.appContainer.hidden ? this : this.appContainer;
    return container.getActiveItem() as PanelLifecycle | undefined;
  }

  private cardSwitched(): void {
    this.menu.clearSelection();
    this.fireEvent('cardSwitched');
  }

  /** Screens that are on their way arrive at once, with all that belongs to it. */
  endTransitions(): void {
    this.endTransition();
    this.appContainer.endTransition();
    this.appContainer.endMove();
  }

  /** Opens the detail container. With an animation, the top-level screen makes way for what slides in over it. */
  appContainerActivate(anim?: Anim | false): void {
    const { appContainer } = this;
    if (!appContainer.hidden) return;
    appContainer.open();
    if (anim) appContainer.moveBelowAside(SLIDE_DURATION);
  }

  /**
   * Back to the top-level screen. With an animation, `from` is how far a finger has moved the details already, and
   * `after` runs when they have gone.
   */
  appContainerDeactivate(anim?: Partial<Anim> & { from?: number }, skipCheck = false): void {
    const { appContainer } = this;
    if (appContainer.hidden || appContainer.isMoving) return;
    const from = anim?.from ?? 0;
    const duration = from > 0 ? DRAGGED_DURATION : SLIDE_DURATION;
    if (anim && !skipCheck && !this.mayCloseDetails(anim, from, duration)) return;

    this.dragBack.stop();
    const detail = appContainer.getActiveItem() as PanelLifecycle | undefined;
    if (detail) detail.isGone = true;
    const close = (): void => {
      appContainer.close();
      this.showPlace();
      anim?.after?.();
      (this.getActiveItem() as PanelLifecycle | undefined)?.onForeGround?.();
    };
    if (anim && !this.tabletMode) appContainer.slide(from, appContainer.el.offsetWidth, duration, close);
    else close();
    lookup('StoreViewHistory').clearHistory();
    setActiveItemCode();
  }

  private mayCloseDetails(anim: { from?: number }, from: number, duration: number): boolean {
    return this.handleUnsavedChanges(this.activeCode, (answer) => {
      if (answer === 'yes') this.appContainerDeactivate(anim, true);
      else this.appContainer.slide(from, 0, duration);
    });
  }

  /** Nothing looks pressed or chosen any more; only for a moment one sees where one was. */
  showPlace(): void {
    const screen = this.getActiveItem() as (PanelLifecycle & { list?: unknown }) | undefined;
    if (!screen) return;
    const { list } = screen;
    if (list instanceof List && list.clearSelectionOnDeactivate) list.getSelectionModel().deselectAll();
    for (const component of screen.descendants()) {
      if ('removeClicked' in component) (component as Component & Clickable).removeClicked(true);
    }
    screen.restoreActiveElement();
  }

  /** Whether no screen holds unsaved input. Otherwise the user is asked, and "yes" follows the menu or the callback. */
  handleUnsavedChanges(code: number, callback?: (answer: 'yes' | 'no') => void): boolean {
    const report = (error: unknown): void => {
      logError('Error on Cardswitch: onBeforeItemtapAction', String(error));
    };
    if (this.askListeners('cardSwitchProceed', report)) return true;
    this.askToLeave((yes) => {
      if (callback) callback(yes ? 'yes' : 'no');
      else if (yes) this.onItemtap(code);
      else this.showMenu();
    });
    return false;
  }

  /**
   * Leads from wherever the user is to a screen that the menu counts to `code`, after the question where input is
   * unsaved. What lies over the screens goes.
   */
  leaveFor(open: () => void, code: number = MENU.items): void {
    const leave = (): void => {
      lookup('controllerViews').closeFloating();
      this.activeCode = code;
      open();
    };
    if (this.handleUnsavedChanges(code, (answer) => answer === 'yes' && leave())) leave();
  }

  /** The question is that of the screen that is shown. */
  override askToLeave(answer: (yes: boolean) => void): void {
    const screen = this.getActiveView();
    if (screen) screen.askToLeave(answer);
    else super.askToLeave(answer);
  }

  // --------------------------------------------------------------------------------------------- size

  /** Also for the page's styles: the menu column takes the place of the tab bar. */
  isTabletMode(): boolean {
    const isTablet = isDesktopMode();
    document.body.classList.toggle('x-tabletmode', isTablet);
    return isTablet;
  }

  onResize(): void {
    this.tabletMode = this.isTabletMode();
    this.el.classList.toggle('viewportFullSize', Boolean(MandantConfig.getConfigValue('viewportFullSize')));
    document.body.classList.toggle('x-tabletmode-menuVisible', this.tabletMode && this.menu.menuInitialized);
    this.doComponentLayout();
    if (!this.appContainer.hidden) this.appContainer.doComponentLayout();
    this.fireEvent('orientationchange');
  }

  getViewportSize(): { width: number; height: number } {
    return { width: this.body.offsetWidth, height: this.visibleHeight };
  }

  /** Some keyboards lie over the page: the screens take the room that is left, so that nothing hides behind one. */
  setViewportSize(force = false): void {
    const height = getVisibleHeight();
    if (height === this.visibleHeight && !force) return;
    this.visibleHeight = height;
    this.el.style.height = height < innerHeight ? `${height}px` : '';
    // The browser has moved the page to show the field.
    if (height < innerHeight) scrollTo(0, 0);
    this.fireEvent('resize');
  }

  // ------------------------------------------------------------------- the gesture that draws details away

  enableMenuTrigger(): void {
    this.dragBack.enabled = this.menu.menuInitialized;
  }

  disableMenuTrigger(): void {
    this.dragBack.enabled = false;
  }

  // ---------------------------------------------------------------------------------------------- the menu

  initMenu(_visible = false, withBadges = false): void {
    this.menu.initMenu(this, withBadges);
    this.onResize();
    this.enableMenuTrigger();
  }

  /** While a screen can't be left, the menu and the gesture rest. */
  setMenuUsable(isUsable: boolean): void {
    this.menu.setUsable(isUsable);
    if (isUsable) this.enableMenuTrigger();
    else this.disableMenuTrigger();
  }

  refreshMenuList(withBadges = false): void {
    this.menu.refreshMenuList(withBadges);
  }

  /** Goes to a top-level screen, as a tap on its entry in the menu does. */
  onItemtap(code: number, force = false): void {
    this.menu.onItemtap(code, force);
  }

  /** There is no menu to open: the list's selection is cleared. */
  showMenu(_show?: boolean): void {
    this.menu.clearSelection();
  }

  // --------------------------------------------------------------------- pictures, status bar, progress

  showBackground(show: boolean): void {
    if (!show) {
      document.body.classList.toggle('x-tabletmode-menuVisible', this.tabletMode && this.menu.menuInitialized);
      return;
    }
    document.body.classList.remove('x-tabletmode-menuVisible');
    this.background?.destroy();
    this.background = Slideshow.create().render(document.body, document.body.firstElementChild);
  }

  showStatusBar(force = false, callback?: () => void): void {
    if (!device.deviceReady || (!force && device.statusBar.isVisible)) return;
    device.statusBar.show();
    this.afterStatusBar(callback);
  }

  hideStatusBar(callback?: () => void): void {
    if (!device.deviceReady || device.statusBar.isVisible === false) {
      callback?.();
      return;
    }
    device.statusBar.hide();
    this.afterStatusBar(callback);
  }

  private afterStatusBar(callback?: () => void): void {
    this.later(STATUS_BAR_DELAY, () => {
      this.setViewportSize();
      callback?.();
    });
  }

  registerProgress(ring: ProgressLoader): void {
    this.progressEl = ring;
  }

  getProgressHandler(): ProgressLoader | undefined {
    return this.progressEl;
  }

  /** Covers a part of the page with a ring that fills slowly; answers what ends it. */
  showProgress(target: HTMLElement): () => void {
    const ring = ProgressLoader.create({ floating: true, centered: true, renderTo: target });
    ring.show();
    ring.setValue(49, 25_000);
    this.registerProgress(ring);
    return () => ring.hide();
  }

  /** No trip is announced above the screens. */
  removeTrackingRecordPanel(): void {}

  /** Takes away what belongs to a logged-in user. */
  cleanViewport(): void {
    document.body.classList.remove('x-tabletmode-menuVisible');
    this.menu.destroyMenu();
    for (const { component } of [...openOverlays()]) {
      const floating = Component.of(component.el);
      if (floating instanceof PanelLifecycle) floating.destroy();
    }
    this.appContainerDeactivate();
    this.activeCode = 1;
  }
}

/** Texts that have to be cut are measured here, off the page. */
function createMeasuringField(): HTMLElement {
  const field = document.createElement('div');
  field.id = 'hiddenEllipsisField';
  field.setAttribute('aria-hidden', 'true');
  return field;
}
