import { finishAnimations } from '../base/animation.ts';
import type { CardPanel } from '../base/cards.ts';
import { Component } from '../base/component.ts';
import { openOverlays } from '../base/floating.ts';
import { messageBox } from '../base/message-box.ts';
import { Observable } from '../base/observable.ts';
import type { PanelLifecycle } from '../base/panel-lifecycle.ts';
import { dispatch, lookup, register } from '../base/registry.ts';
import { getView, loadView, type ScreenClass } from '../base/views.ts';
import { setActiveItemCode } from '../core/active-item.ts';
import { alert } from '../core/alert.ts';
import { App } from '../core/app.ts';
import { device } from '../core/device/device.ts';
import { removeFocus } from '../core/focus.ts';
import { getLocalConfig } from '../core/local-config.ts';
import { logDebug, logError, logInfo } from '../core/log.ts';
import { text } from '../core/texts.ts';
import type { Sheet } from '../toolkit/sheet.ts';
import { OptionSheet, type OptionSheetConfig } from './option-sheet.ts';
import { showPopUp } from './pop-up.ts';
import type { ScreenConfig, ViewRequest } from './view-request.ts';

const SHEET_DELAY = 50;
const CONTENT_DELAY = 50;

interface ViewControllerEvents {
  OnExternalBackAction: [];
}

declare module '../base/registry.ts' {
  interface Controllers {
    controllerViews: ViewController;
  }
}

/** Shows every screen by its name, keeps those that live, and ends those that are left. */
export class ViewController extends Observable<ViewControllerEvents> {
  private screens = new Map<string, PanelLifecycle>();
  private activeViewParams?: ViewRequest;
  private openSheets: ViewRequest[] = [];
  private activePopUp?: ViewRequest;
  private activeOptionSheet?: OptionSheet;
  private activeViewName = '';
  /** The request whose code is still being loaded; a later request takes its place. */
  private latestRequest?: ViewRequest;
  private pendingSheet?: { request: ViewRequest; cancel: () => void };
  private goesBack = false;
  /** Screens whose content comes when they have arrived. */
  private deferred = new WeakSet<PanelLifecycle>();

  initComponent(): void {
    logInfo('controllerViews: initComponent: Initialize appContainer...');
  }

  /** A screen whose code isn't here yet is shown when it has come; until then nothing changes. */
  showView(request: ViewRequest): void {
    logDebug(`showView: ${request.view}`);
    this.latestRequest = request;
    const view = getView(request.view);
    if (view) this.present(request, view);
    else this.loadAndShow(request);
  }

  private async loadAndShow(request: ViewRequest): Promise<void> {
    try {
      const view = await loadView(request.view);
      if (this.latestRequest === request) this.present(request, view);
    } catch (error) {
      logError(`Screen "${request.view}" could not be loaded`, String(error));
      if (this.latestRequest === request) this.offerRetry(request);
    }
  }

  private offerRetry(request: ViewRequest): void {
    alert({
      title: text('general.server.error.title'),
      msg: text('general.server.error.text'),
      ui: 'decline',
      returnFunction: {
        textYes: text('try.again', undefined, 'Try again'),
        fn: (answer) => {
          if (answer === 'yes') this.showView(request);
        },
      },
    });
  }

  private present(request: ViewRequest, view: ScreenClass): void {
    if (view.popUp) {
      const screen = this.showPopUpView(request);
      if (screen) this.activePopUp = request;
      return;
    }
    if (request.wait) dispatch({ controller: 'controllerApp', action: 'showWait', wait: request.wait });
    try {
      if (request.history) this.pushHistory(request.history);
      const screen = this.getView(request, view);
      request.viewObject = screen;
      if (!screen.isSheet) this.activeViewParams = request;
      this.initView(request);
      this.showViewInternal(request, screen);
    } catch (error) {
      this.endWait(request);
      throw error;
    }
  }

  private pushHistory(history: NonNullable<ViewRequest['history']>): void {
    const showsView = !history.fn && (!history.action || history.action === 'showView');
    if (showsView) history.view ??= lookup('viewport').getActiveView()?.viewName;
    lookup('StoreViewHistory').add(history);
  }

  // ------------------------------------------------------------------------------ making and keeping screens

  /** The living screen of that name with its new configuration, or a new one. */
  getView(request: ViewRequest, view: ScreenClass): PanelLifecycle {
    if (request.force && this.activeViewName === request.view && this.activeViewParams?.viewObject) {
      this.destroyView(this.activeViewParams.viewObject);
    }
    const config = (typeof request.config === 'function' ? request.config() : request.config) ?? {};
    config.viewConfig ??= {};
    const kept = config.id === false ? undefined : this.screens.get(request.view);
    if (kept) {
      kept.viewConfig = config.viewConfig;
      kept.isGone = false;
      return kept;
    }
    return this.createView(request, view, config);
  }

  private createView(request: ViewRequest, view: ScreenClass, config: ScreenConfig): PanelLifecycle {
    const { view: viewName } = request;
    const isKept = config.id !== false;
    const screen = view.create({ ...config, id: isKept ? viewName : '', viewName });
    if (isKept) this.screens.set(viewName, screen);
    const endEvent = screen.isSheet ? 'hide' : 'deactivate';
    screen.addListener(endEvent, () => this.destroyView(screen));
    screen.addListener('destroy', () => this.forget(viewName, screen));
    if (screen.isSheet) {
      if (view.showRendered) this.buildContent(screen);
      return screen;
    }
    const isDeferred = request.showRendered === false || view.showRendered === false || !App.config.view.showRendered;
    screen.shownRendered = !isDeferred;
    if (!isDeferred) {
      this.buildContent(screen);
      return screen;
    }
    this.deferred.add(screen);
    if (request.showWait !== false) {
      screen.addListener('afterlayout', () => screen.setWaiting({ transparent: false, text: ' ' }), { single: true });
    }
    return screen;
  }

  private buildContent(screen: PanelLifecycle): void {
    try {
      screen.initComponentContent();
    } catch (error) {
      this.handleError(screen);
      throw error;
    }
  }

  private forget(viewName: string, screen: PanelLifecycle): void {
    if (this.screens.get(viewName) === screen) this.screens.delete(viewName);
  }

  destroyView(screen: PanelLifecycle): void {
    if (!App.config.view.destroy || screen.keepAlive || screen.isDestroyed) return;
    logDebug(`destroyView: ${screen.id}`);
    try {
      screen.destroy();
    } catch (error) {
      logError(`Error destroying the view: ${screen.viewName}`, String(error));
      this.forget(screen.viewName, screen);
    }
  }

  initView({ view, viewObject, data }: ViewRequest): void {
    logInfo(`initView: ${view}`);
    viewObject?.setStoreData?.(data);
  }

  // ----------------------------------------------------------------------------------------- showing screens

  private showViewInternal(request: ViewRequest, screen: PanelLifecycle): void {
    if (request.abortDisplayedMessages !== false) dispatch({ controller: 'controllerInstructions', action: 'abort' });
    const { onShow, onViewReady } = request;
    if (onShow) screen.addListener('beforeactivate', () => onShow(screen), { single: true });
    if (onViewReady) screen.addListener('onViewReady', () => onViewReady(screen), { single: true });
    if (screen.isSheet) {
      this.showSheet(request, screen as Sheet);
      return;
    }
    for (const { viewObject } of [...this.openSheets]) viewObject?.hide();
    const viewport = lookup('viewport');
    const container = viewport.getViewport(request.view);
    const anim = viewport.tabletMode ? undefined : request.anim || undefined;
    const isBack = anim?.direction === 'right' && 'appBar' in screen && Boolean(screen.appBar);
    if (container === viewport && isBack && !viewport.appContainer.hidden) {
      this.returnToTopLevel(request, screen);
      return;
    }
    if (container === viewport.appContainer) viewport.showDetails();
    const delay = request.delay ?? removeFocus();
    const start = (): void => this.switchCard(request, screen, request.targetContainer ?? container);
    if (delay > 0) setTimeout(start, delay);
    else start();
  }

  /** The details are taken away; the top-level screen lies below them, or is put there. */
  private returnToTopLevel(request: ViewRequest, screen: PanelLifecycle): void {
    const viewport = lookup('viewport');
    const isBelow = viewport.getActiveItem() === screen;
    if (!isBelow) viewport.setActiveItem(screen);
    viewport.appContainerDeactivate(request.anim, true);
    this.onPanelActivated(request, screen);
    if (isBelow) screen.fireEvent('activate', screen);
  }

  private switchCard(request: ViewRequest, screen: PanelLifecycle, container: CardPanel): void {
    const viewport = lookup('viewport');
    const { after, ...anim } = request.anim || { type: '' };
    const isAnimated = Boolean(anim.type) && !viewport.tabletMode;
    const before = container.getActiveItem() as PanelLifecycle | undefined;
    if (before === screen) {
      this.endWait(request);
      after?.();
      return;
    }
    const releases = [
      screen.addListener('activate', () => this.onPanelActivated(request, screen), { single: true }),
      container.addListener(
        'cardswitch',
        (_container, _next, _previous, _index, animated) => this.buildDeferredContent(screen, animated),
        { single: true },
      ),
    ];
    try {
      const type = anim.type === 'slide' ? 'ux-slide' : anim.type;
      if (isAnimated && container === viewport.appContainer) viewport.appContainerActivate(anim);
      if (before) before.isGone = true;
      container.setActiveItem(screen, isAnimated && { ...anim, type, after });
      if (!isAnimated) after?.();
    } catch (error) {
      this.handleError(screen);
      logError(`Error creating the view: ${error}`, undefined, error);
    }
    if (container.getActiveItem() === screen) {
      if (container === viewport) this.closeForgottenDetails();
      return;
    }
    // Somebody has vetoed: everything stays as it was.
    for (const release of releases) release();
    if (before) before.isGone = false;
    this.endWait(request);
  }

  /** A top-level screen was shown while details lie over it, and nobody closes them. */
  private closeForgottenDetails(): void {
    const viewport = lookup('viewport');
    const left = viewport.appContainer.getActiveItem();
    setTimeout(() => {
      if (viewport.appContainer.getActiveItem() === left) viewport.appContainerDeactivate();
    });
  }

  private buildDeferredContent(screen: PanelLifecycle, animated: boolean): void {
    if (this.deferred.delete(screen)) screen.later(animated ? 0 : CONTENT_DELAY, () => this.buildContent(screen));
  }

  private onPanelActivated(request: ViewRequest, screen: PanelLifecycle): void {
    screen.viewActivated = true;
    if (!screen.isSheet) {
      this.activeViewName = request.view;
      lookup('viewport').setMenuTriggerStyle(screen);
    }
    request.onViewActivated?.(screen);
    this.endWait(request);
  }

  private endWait(request: ViewRequest): void {
    const { wait } = request;
    if (!wait) return;
    dispatch({
      controller: 'controllerApp',
      action: 'hideWait',
      target: typeof wait === 'object' ? wait.target : undefined,
    });
  }

  // ----------------------------------------------------------------------------------------- what floats

  /** Of two sheets asked for at once only the later one comes. */
  private showSheet(request: ViewRequest, sheet: Sheet): void {
    if (this.pendingSheet) {
      this.pendingSheet.cancel();
      if (this.pendingSheet.request.viewObject !== sheet) this.pendingSheet.request.viewObject?.destroy();
    }
    sheet.addListener('activated', () => this.onPanelActivated(request, sheet), { single: true });
    const timer = setTimeout(() => {
      this.pendingSheet = undefined;
      this.openSheets.push(request);
      const close = (): void => {
        this.openSheets = this.openSheets.filter((open) => open !== request);
      };
      sheet.addListener('hide', close, { single: true });
      sheet.addListener('destroy', close, { single: true });
      sheet.show();
    }, SHEET_DELAY);
    this.pendingSheet = { request, cancel: () => clearTimeout(timer) };
  }

  /** Answers the screen, or false when it refused. */
  showPopUpView(request: ViewRequest): PanelLifecycle | false {
    const view = getView(request.view);
    if (!view) throw new Error(`"${request.view}" is shown as a pop-up, so it has to be registered as a class`);
    return showPopUp(request, view, {
      getView: () => this.getView(request, view),
      onHide: () => {
        if (this.activePopUp === request) this.activePopUp = undefined;
      },
    });
  }

  showOptionSheet({ config }: { config: OptionSheetConfig }): OptionSheet {
    this.activeOptionSheet = OptionSheet.create(config);
    this.activeOptionSheet.show();
    return this.activeOptionSheet;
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
    if (this.goesBack) return undefined;
    if (messageBox.isShown) {
      messageBox.dismiss();
      return undefined;
    }
    const picker = getOpenPicker();
    if (picker) {
      picker.hide();
      return undefined;
    }
    const messages = lookup('controllerInstructions');
    if (messages.messageIsShowing) {
      messages.hideShownMessage();
      return undefined;
    }
    const screen = this.getActiveParams()?.viewObject;
    if (screen?.isSheet) {
      screen.hide();
      return undefined;
    }
    if (!this.activePopUp && !lookup('StoreViewHistory').hasBack()) {
      this.onExternalMenuAction();
      return false;
    }
    this.goesBack = true;
    try {
      screen?.onBackAction();
    } finally {
      this.goesBack = false;
    }
    return undefined;
  }

  onExternalMenuAction(): void {
    const { dev } = getLocalConfig<{ dev?: boolean }>('vexa');
    if (dev && !device.deviceReady) globalThis.alert('Here I would put the app in background');
    else device.minimize();
  }

  // ----------------------------------------------------------------------------------------------- failures

  /** A screen that failed makes way for the one before it, or for the home list. */
  handleError(screen?: PanelLifecycle): void {
    if (screen?.viewName === 'panelItems') return;
    finishAnimations();
    const history = lookup('StoreViewHistory');
    if (screen && history.hasBack()) {
      try {
        history.applyToConfig({ anim: false });
        screen.clearListeners();
        screen.onBackAction('', true);
        screen.destroy();
        return;
      } catch (error) {
        logDebug('No way back from a failed screen', error);
      }
    }
    if (screen && !screen.isDestroyed) screen.destroy();
    setActiveItemCode();
    this.showView({ view: 'panelItems', anim: false });
    lookup('viewport').showMenu(false);
  }
}

/** Pickers and option sheets close before anything else. */
function getOpenPicker(): Component | undefined {
  const overlay = openOverlays().findLast(({ component }) => component.el.matches('.x-picker, .appSheet'));
  return overlay && Component.of(overlay.component.el);
}

register('controllerViews', new ViewController());
