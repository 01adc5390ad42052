import './pop-up.css';
import { swallowClick } from '../base/dom.ts';
import type { PanelLifecycle } from '../base/panel-lifecycle.ts';
import { lookup } from '../base/registry.ts';
import type { ScreenClass } from '../base/views.ts';
import { Panel } from '../toolkit/panel.ts';
import { focusScreen } from './focus-screen.ts';
import type { ScreenConfig, ViewRequest } from './view-request.ts';

interface PopUpHost {
  getView(): PanelLifecycle;
  onHide(): void;
}

/** What stands around a pop-up that doesn't fill its window itself. */
export const FRAME_CLS = 'popUpFrame';

/** Shows a screen over the page: in a frame, as a window, or on a phone full-screen. False when it refuses. */
export function showPopUp(request: ViewRequest, view: ScreenClass, host: PopUpHost): PanelLifecycle | false {
  const config = { ...(typeof request.config === 'function' ? request.config() : request.config) };
  request.config = config;
  const frame = typeof view.popUp === 'object' ? createFrame(view.popUp) : undefined;
  const { fullscreen = view.popUp === 'fullscreen' || undefined } = config;
  if (!frame) placeWindow(config, fullscreen);
  const screen = host.getView();
  if (!frame) followWindow(screen, fullscreen);
  // The way back closes it.
  screen.viewType = 'Popup';
  const { onViewActivated } = request;
  if (onViewActivated) screen.addListener('show', () => onViewActivated(screen), { single: true });
  if (!screen.fireEvent('beforeactivate', screen)) {
    screen.destroy();
    frame?.destroy();
    return false;
  }
  screen.addCls('popUpView', screen.floating ? 'x-select-overlay ux-floating-overlay' : '');
  screen.addListener(
    'hide',
    () => {
      if (!frame) screen.destroy();
      // It is still seen while its frame goes.
      screen.el.classList.remove('x-hidden-display');
      frame?.hide();
    },
    { single: true },
  );
  screen.addListener('destroy', () => host.onHide());
  const activate = (): void => {
    screen.viewActivated = true;
    focusScreen(frame ?? screen);
    screen.fireEvent('activate', screen);
  };
  if (frame) {
    frame.add(screen);
    frame.show('pop');
    screen.fireEvent('show', screen);
    activate();
    return screen;
  }
  const release = swallowClick();
  screen.show({
    type: 'pop',
    after() {
      release();
      activate();
    },
  });
  return screen;
}

function createFrame({ width = '80%', height = '60%', hideOnMaskTap = false }): Panel {
  const frame = Panel.create({
    cls: FRAME_CLS,
    floating: true,
    modal: true,
    centered: true,
    hidden: true,
    layout: 'fit',
    width,
    height,
    hideOnMaskTap,
  });
  frame.addListener('hide', () => frame.destroy(), { single: true });
  return frame;
}

function placeWindow(config: ScreenConfig, fullscreen = !lookup('viewport').isTabletMode()): void {
  config.floating = true;
  if (fullscreen) config.keepsFocus ??= true;
  else config.hideOnMaskTap ??= false;
}

/** A window on tablets; it covers the page of a phone, also when the browser's window becomes as small as one. */
function followWindow(screen: PanelLifecycle, fullscreen?: boolean): void {
  const { width = '', height = '' } = screen;
  const viewport = lookup('viewport');
  const adapt = (): void => {
    const isFull = fullscreen ?? !viewport.tabletMode;
    Object.assign(screen, { fullscreen: isFull, centered: !isFull, modal: !isFull });
    screen.setWidth(isFull ? '100%' : width);
    screen.setHeight(isFull ? '100%' : height);
    if (!screen.hidden) screen.updateFloating();
  };
  adapt();
  screen.listenTo(viewport, 'orientationchange', adapt);
}
