import './pop-up.css';
import { swallowClick } from '../base/dom.ts';
import type { PanelLifecycle } from '../base/panel-lifecycle.ts';
import { lookup } from '../base/registry.ts';
import type { ScreenClass } from '../base/views.ts';
import { Panel } from '../toolkit/panel.ts';
import type { ScreenConfig, ViewRequest } from './view-request.ts';

interface PopUpHost {
  getView(): PanelLifecycle;
  onHide(): void;
}

/** Shows a screen over the page: in a frame, as a window, or on a phone full-screen. False when it refuses. */
export function showPopUp(request: ViewRequest, view: ScreenClass, host: PopUpHost): PanelLifecycle | false {
  const config = (typeof request.config === 'function' ? request.config() : request.config) ?? {};
  request.config = config;
  const frame = typeof view.popUp === 'object' ? createFrame(view.popUp) : undefined;
  if (!frame) placeWindow(config);
  const screen = host.getView();
  request.viewObject = screen;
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
      frame?.hide();
      host.onHide();
      screen.destroy();
    },
    { single: true },
  );
  if (frame) {
    frame.add(screen);
    frame.show('pop');
    screen.fireEvent('show', screen);
    screen.viewActivated = true;
    screen.fireEvent('activate', screen);
    return screen;
  }
  const release = swallowClick();
  const after = (): void => {
    release();
    screen.viewActivated = true;
    screen.fireEvent('activate', screen);
  };
  screen.show({ type: 'pop', after });
  return screen;
}

function createFrame({ width = '80%', height = '60%', hideOnMaskTap = false }): Panel {
  const frame = Panel.create({
    floating: true,
    modal: true,
    centered: true,
    layout: 'fit',
    width,
    height,
    hideOnMaskTap,
  });
  frame.addCls('popUpFrame');
  frame.addListener('hide', () => frame.destroy(), { single: true });
  return frame;
}

function placeWindow(config: ScreenConfig): void {
  config.floating = true;
  config.fullscreen ??= !lookup('viewport').isTabletMode();
  if (config.fullscreen) return;
  config.centered = true;
  config.modal = true;
  config.hideOnMaskTap ??= false;
}
