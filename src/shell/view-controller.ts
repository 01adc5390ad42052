import type { Anim } from '../base/animation.ts';
import type { CardPanel } from '../base/cards.ts';
import { Observable } from '../base/observable.ts';
import type { PanelLifecycle } from '../base/panel-lifecycle.ts';
import { dispatch, lookup, register } from '../base/registry.ts';
import { BaseSheet } from '../base/sheet.ts';
import { getView, type ScreenClass } from '../base/views.ts';
import { setActiveItemCode } from '../core/active-item.ts';
import { App } from '../core/app.ts';
import { device } from '../core/device/device.ts';
import { removeFocus } from '../core/focus.ts';
import { getStartOptions } from '../core/local-config.ts';
import { logDebug, logError, logInfo } from '../core/log.ts';
import type { Sheet } from '../toolkit/sheet.ts';
import { closeFloating, closeTopmost } from './close-topmost.ts';
import { focusScreen } from './focus-screen.ts';
import { LivingScreens } from './living-screens.ts';
import { MENU } from './menu-entries.ts';
import { OptionSheet, type OptionSheetConfig } from './option-sheet.ts';
import { showPopUp } from './pop-up.ts';
import { ScreenLoader } from './screen-loader.ts';
import type { HistoryEntry, ScreenConfig, ViewRequest } from './view-request.ts';

const SHEET_DELAY = 50;

interface ViewControllerEvents {
  OnExternalBackAction: [];
}

declare module '../base/registry.ts' {
  interface Controllers {
    controllerViews: ViewController;
  }
}

/** Shows every screen by its name. */
export class ViewController extends Observable<ViewControllerEvents> {
  private readonly screens = new LivingScreens((screen) => this.handleError(screen));
  private readonly loader = new ScreenLoader();
  /** What each screen was asked for with last. */
  private readonly requests = new WeakMap<PanelLifecycle, ViewRequest>();
  private openSheets: ViewRequest[] = [];
  private activePopUp?: ViewRequest;
  private pendingSheet?: ViewRequest;
  /** Switches to the screen that waits until the keyboard has gone. */
  private pendingSwitch?: () => void;
  private goesBack = false;
  readonly closeFloating = closeFloating;

  initComponent(): void {
    logInfo('controllerViews: initComponent: Initialize appContainer...');
  }

  /** A screen whose code isn't here yet is shown when it has come; until then nothing changes. */
  showView(request: ViewRequest): void {
    logDebug(`showView: ${request.view}`);
    this.whenLoaded(request.view, (view) => this.present(request, view));
  }

  /** For what has to change together with the screen. */
  whenLoaded(viewName: string, show: (view: ScreenClass) => void): void {
    this.loader.load(viewName, show);
  }

  /** Another screen was asked for and isn't shown yet. */
  get isSwitching(): boolean {
    return this.loader.isLoading || this.pendingSwitch !== undefined;
  }

  /** Makes a detail screen while the user waits anyway. */
  prepareView(request: ViewRequest): void {
    const view = getView(request.view);
    const screen = view && this.screens.prepare(request, view);
    if (screen) lookup('viewport').appContainer.prepare(screen);
  }

  private present(request: ViewRequest, view: ScreenClass): void {
    const start = performance.now();
    if (view.popUp) {
      if (this.showPopUpView(request)) this.activePopUp = request;
      return;
    }
    const isSheet = view.prototype instanceof BaseSheet;
    if (!isSheet) this.endTransitions();
    const { wait } = request;
    if (wait) dispatch({ controller: 'controllerApp', action: 'showWait', wait });
    const entry = this.pushHistory(request.history, isSheet);
    try {
      const screen = this.getView(request, view);
      this.initView(request);
      this.showViewInternal(request, screen, start);
    } catch (error) {
      this.endWait(request);
      const isShown = request.viewObject && lookup('viewport').getActiveView() === request.viewObject;
      if (entry && !isShown) lookup('StoreViewHistory').drop(entry);
      throw error;
    }
  }

  /** What is on its way arrives first: a screen that is still leaving could not be shown again. */
  private endTransitions(): void {
    try {
      this.pendingSwitch?.();
    } catch (error) {
      reportError(error);
    }
    lookup('viewport').endTransitions();
  }

  /** An entry that shows a screen without naming one means the screen that is left. Below a sheet it stays. */
  private pushHistory(asked: ViewRequest['history'], isSheet: boolean): HistoryEntry | undefined {
    const history: HistoryEntry | false | undefined =
      asked === true ? !isSheet && lookup('viewport').getActiveView()?.getHistory() : asked;
    if (!history) return undefined;
    const showsView = !history.fn && (history.action ?? 'showView') === 'showView';
    const shown = showsView ? lookup('viewport').getActiveView()?.viewName : undefined;
    const entry = { ...history, view: history.view ?? shown };
    lookup('StoreViewHistory').add(entry);
    return entry;
  }

  // ------------------------------------------------------------------------------ making and keeping screens

  getView(request: ViewRequest, view: ScreenClass): PanelLifecycle {
    const shown = lookup('viewport').getViewport(request.view).getActiveItem() as PanelLifecycle | undefined;
    if (request.force && shown?.viewName === request.view) this.destroyView(shown);
    const screen = this.screens.take(request, view);
    request.viewObject = screen;
    this.requests.set(screen, request);
    return screen;
  }

  destroyView(screen: PanelLifecycle): void {
    this.screens.end(screen);
  }

  initView({ view, viewObject, data }: ViewRequest): void {
    logInfo(`initView: ${view}`);
    const itemCode = viewObject?.getItemCode();
    if (itemCode) setActiveItemCode(itemCode);
    viewObject?.setStoreData?.(data);
  }

  // ----------------------------------------------------------------------------------------- showing screens

  private showViewInternal(request: ViewRequest, screen: PanelLifecycle, start: number): void {
    if (request.abortDisplayedMessages !== false) dispatch({ controller: 'controllerInstructions', action: 'abort' });
    const { onShow, onViewReady } = request;
    if (onShow) screen.addListener('beforeactivate', () => onShow(screen), { single: true });
    if (onViewReady) screen.addListener('onViewReady', () => onViewReady(screen), { single: true });
    if (screen.isSheet) {
      this.showSheet(request, screen as Sheet, start);
      return;
    }
    this.dropPendingSheet();
    for (const { viewObject } of [...this.openSheets]) viewObject?.hide();
    const viewport = lookup('viewport');
    const container = request.targetContainer ?? viewport.getViewport(request.view);
    const isBack = request.anim && request.anim.direction === 'right' && 'appBar' in screen && Boolean(screen.appBar);
    if (container === viewport && isBack && !viewport.appContainer.hidden) {
      this.returnToTopLevel(request, screen);
      return;
    }
    const delay = request.delay ?? removeFocus();
    if (delay > 0) this.switchLater(delay, () => this.switchCard(request, screen, container));
    else this.switchCard(request, screen, container);
  }

  private switchLater(delay: number, switchCard: () => void): void {
    const run = (): void => {
      clearTimeout(timer);
      this.pendingSwitch = undefined;
      switchCard();
    };
    const timer = setTimeout(run, delay);
    this.pendingSwitch = run;
  }

  /** The details are taken away; the top-level screen lies below them, or is put there. */
  private returnToTopLevel(request: ViewRequest, screen: PanelLifecycle): void {
    const viewport = lookup('viewport');
    const anim: Partial<Anim> = request.anim || {};
    const isBelow = viewport.getActiveItem() === screen;
    if (!isBelow) {
      this.listenToActivation(request, screen);
      viewport.setActiveItem(screen);
    }
    const after = (): void => {
      if (isBelow) {
        this.onPanelActivated(request, screen);
        screen.fireEvent('activate', screen);
      }
      anim.after?.();
    };
    viewport.appContainerDeactivate({ ...anim, after }, true);
  }

  private switchCard(request: ViewRequest, screen: PanelLifecycle, container: CardPanel): void {
    const viewport = lookup('viewport');
    const { after, ...anim } = request.anim || { type: '' };
    const before = container.getActiveItem() as PanelLifecycle | undefined;
    if (before === screen) {
      if (container === viewport) this.closeForgottenDetails(request, screen);
      this.endWait(request);
      after?.();
      return;
    }
    const isAnimated = anim.type !== '' && !viewport.tabletMode;
    const transition = isAnimated && { ...anim, type: anim.type === 'slide' ? 'ux-slide' : anim.type, after };
    const stopListening = this.listenToActivation(request, screen, isAnimated);
    let isAccepted = false;
    const accept = (): void => {
      isAccepted = true;
    };
    screen.addListener('show', accept, { single: true });
    if (before) before.isGone = true;
    try {
      if (container === viewport.appContainer) viewport.appContainerActivate(transition);
      container.setActiveItem(screen, transition);
    } catch (error) {
      if (!screen.viewActivated) this.handleError(screen);
      logError(`Error creating the view: ${error}`, undefined, error);
    }
    if (isAccepted) {
      if (container === viewport) this.closeForgottenDetails();
      if (!isAnimated) after?.();
      return;
    }
    // Somebody has vetoed: everything stays as it was.
    stopListening();
    if (before) before.isGone = false;
    this.endWait(request);
    this.discard(screen);
  }

  /** A screen that was never seen, and the room that was made for it. */
  private discard(screen: PanelLifecycle): void {
    const { appContainer } = lookup('viewport');
    this.screens.discard(screen);
    if (!appContainer.getActiveItem()) appContainer.close();
  }

  /** A top-level screen was shown while details lie over it, and nobody closes them. */
  private closeForgottenDetails(request?: ViewRequest, screen?: PanelLifecycle): void {
    const { appContainer } = lookup('viewport');
    const left = appContainer.getActiveItem();
    setTimeout(() => {
      if (!left || appContainer.getActiveItem() !== left || appContainer.isMoving) return;
      if (request && screen) this.returnToTopLevel({ ...request, anim: false }, screen);
      else lookup('viewport').appContainerDeactivate();
    });
  }

  private listenToActivation(request: ViewRequest, screen: PanelLifecycle, isAnimated = false): () => void {
    const onActivate = (): void => {
      this.onPanelActivated(request, screen);
      this.screens.buildDeferred(screen, isAnimated);
    };
    return screen.addListener('activate', onActivate, { single: true });
  }

  private onPanelActivated(request: ViewRequest, screen: PanelLifecycle): void {
    screen.viewActivated = true;
    this.endWait(request);
    focusScreen(screen);
    request.onViewActivated?.(screen);
  }

  private endWait({ wait }: ViewRequest): void {
    if (!wait) return;
    const target = typeof wait === 'object' ? wait.target : undefined;
    dispatch({ controller: 'controllerApp', action: 'hideWait', target });
  }

  // ----------------------------------------------------------------------------------------- what floats

  /** Of two sheets asked for at once, or a sheet and a screen, only the later one comes. */
  private dropPendingSheet(next?: Sheet): void {
    if (!this.pendingSheet) return;
    const { viewObject } = this.pendingSheet;
    if (viewObject && viewObject !== next) this.screens.discard(viewObject);
    this.pendingSheet = undefined;
  }

  /** What a sheet is built with before it is shown takes none of the user's time: he would wait anyway. */
  private showSheet(request: ViewRequest, sheet: Sheet, start: number): void {
    this.dropPendingSheet(sheet);
    sheet.addListener('activated', () => this.onPanelActivated(request, sheet), { single: true });
    sheet.prepareShow();
    const show = (): void => {
      if (this.pendingSheet !== request) return;
      this.pendingSheet = undefined;
      this.openSheets.push(request);
      const close = (): void => {
        this.openSheets = this.openSheets.filter((open) => open !== request);
      };
      sheet.addListener('hide', close, { single: true });
      sheet.addListener('destroy', close, { single: true });
      sheet.show();
    };
    this.pendingSheet = request;
    const delay = start + SHEET_DELAY - performance.now();
    // On a slow device the time is up by now: a timer would let a frame without the sheet come first.
    if (delay > 0) setTimeout(show, delay);
    else queueMicrotask(show);
  }

  /** Answers the screen, or false when it refused. */
  showPopUpView(request: ViewRequest): PanelLifecycle | false {
    const view = getView(request.view);
    if (!view) {
      this.whenLoaded(request.view, () => this.showPopUpView(request));
      return false;
    }
    return showPopUp(request, view, {
      getView: () => this.getView(request, view),
      onHide: () => {
        if (this.activePopUp === request) this.activePopUp = undefined;
      },
    });
  }

  showOptionSheet({ config }: { config: OptionSheetConfig }): OptionSheet {
    return OptionSheet.create(config).show();
  }

  /** A view made of given components: a window on tablets, a sheet on phones. */
  showGenericView({ config }: { config: ScreenConfig }): void {
    if (!lookup('viewport').tabletMode) {
      this.showView({ view: 'panelSheetGeneric', config });
      return;
    }
    const request = { view: 'panelViewGeneric', config };
    if (this.showPopUpView(request)) this.activePopUp = request;
  }

  // ------------------------------------------------------------------------------------------------- back

  /** The request of the screen shown now, whatever floats over it. */
  get activeViewParams(): ViewRequest | undefined {
    const screen = lookup('viewport').getActiveView();
    return screen && this.requests.get(screen);
  }

  /** The request of what lies on top: pop-up, sheet or screen. */
  getActiveParams(): ViewRequest | undefined {
    return (
      this.activePopUp ?? this.openSheets.findLast(({ viewObject }) => !viewObject?.hidden) ?? this.activeViewParams
    );
  }

  /** The phone's back button and the Escape key: what lies on top goes first, then the screen goes back. */
  onExternalBackAction(): boolean | undefined {
    logDebug('External Back Button Fired');
    this.fireEvent('OnExternalBackAction');
    if (this.goesBack || closeTopmost()) return undefined;
    if (!lookup('StoreViewHistory').hasBack()) {
      this.onExternalMenuAction();
      return false;
    }
    this.goesBack = true;
    try {
      lookup('viewport').getActiveView()?.onBackAction();
    } finally {
      this.goesBack = false;
    }
    return undefined;
  }

  onExternalMenuAction(): void {
    if (getStartOptions().dev && !device.deviceReady) globalThis.alert('Here I would put the app in background');
    else device.minimize();
  }

  // ----------------------------------------------------------------------------------------------- failures

  /** A screen that failed makes way for the one before it, or for the first one of all. */
  handleError(screen?: PanelLifecycle): void {
    const home = App.config.appStatus === 2 ? 'panelItems' : 'panelWebWelcome';
    if (screen?.viewName === home) return;
    const viewport = lookup('viewport');
    const shown = viewport.getActiveView();
    if (screen && shown && shown !== screen) {
      // It never got to be seen.
      shown.isGone = false;
      this.discard(screen);
      return;
    }
    if (screen && this.leaveFailed(screen)) return;
    if (screen) this.discard(screen);
    setActiveItemCode();
    viewport.activeCode = MENU.items;
    this.showView({ view: home, anim: false });
    viewport.showMenu(false);
  }

  private leaveFailed(screen: PanelLifecycle): boolean {
    const history = lookup('StoreViewHistory');
    if (!history.applyToConfig({ anim: false })) return false;
    try {
      screen.clearListeners();
      screen.onBackAction('', true);
      this.discard(screen);
      return true;
    } catch (error) {
      logDebug('No way back from a failed screen', error);
      return false;
    }
  }
}

register('controllerViews', new ViewController());
