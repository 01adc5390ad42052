import { Component } from '../base/component.ts';
import { openOverlays } from '../base/floating.ts';
import { messageBox } from '../base/message-box.ts';
import { PanelLifecycle } from '../base/panel-lifecycle.ts';
import { lookup } from '../base/registry.ts';
import { FRAME_CLS } from './pop-up.ts';

/** Closes what lies over the screens, as the way back does. Answers whether there was anything. */
export function closeTopmost(): boolean {
  const messages = lookup('controllerInstructions');
  const floating = openOverlays().flatMap(({ component }) => Component.of(component.el) ?? []);
  const picker = floating.findLast(({ el }) => el.matches('.x-picker, .appSheet'));
  const top = floating.findLast((component) => component instanceof PanelLifecycle || component.hideOnMaskTap);
  if (messageBox.isShown) messageBox.dismiss();
  else if (picker) picker.hide();
  else if (messages.hasOpenMessage) messages.hideShownMessage();
  else if (top instanceof PanelLifecycle) leave(top);
  else if (top) top.hide();
  else return false;
  return true;
}

/** A sheet or a pop-up, which may hold what was typed. */
function leave(floating: PanelLifecycle): void {
  const screen = floating.el.matches(`.${FRAME_CLS}`) ? (floating.items[0] as PanelLifecycle) : floating;
  if (screen.isSheet) screen.handelUnsavedValues(() => screen.hide());
  else screen.onBackAction();
}
