import { Component } from '../base/component.ts';
import { openOverlays } from '../base/floating.ts';
import { messageBox } from '../base/message-box.ts';
import { PanelLifecycle } from '../base/panel-lifecycle.ts';
import { lookup } from '../base/registry.ts';
import { List } from '../toolkit/list.ts';
import { FRAME_CLS } from './pop-up.ts';

/** Closes what lies over the screens, as the way back does. Answers whether there was anything. */
export function closeTopmost(): boolean {
  const messages = lookup('controllerInstructions');
  const floating = findFloating();
  const message = messages.hasOpenMessage ? messages.floatingPanel : undefined;
  const wheelOrMessage = floating.findLast((component) => isPicker(component) || component === message);
  const top = floating.findLast(isClosable);
  const search = findSearch(top ?? lookup('viewport').getActiveView());
  if (messageBox.isShown) messageBox.dismiss();
  else if (wheelOrMessage && wheelOrMessage !== message) wheelOrMessage.hide();
  else if (message) messages.hideShownMessage();
  else if (search) search.onCancel();
  else if (top instanceof PanelLifecycle) getScreen(top).onBackAction();
  else if (top) top.hide();
  else return false;
  return true;
}

/** For whoever is led to another screen: what lies over this one belongs to it. */
export function closeFloating(): void {
  for (const component of findFloating().toReversed()) {
    if (component instanceof PanelLifecycle) getScreen(component).hide();
  }
}

/** How often `closeTopmost` has something to close. */
export function countLayers(): number {
  const { floatingPanel } = lookup('controllerInstructions');
  const isLayer = (component: Component): boolean =>
    isPicker(component) || isClosable(component) || component === floatingPanel;
  return findFloating().filter(isLayer).length + countSearches() + Number(messageBox.isShown);
}

/** Details lie over a search without ending it: the way back leads to it. */
export function countSearches(): number {
  const viewport = lookup('viewport');
  const screens = new Set<Component | undefined>([viewport.getActiveView(), viewport.getActiveItem()]);
  return [...screens, ...findFloating().filter(isClosable)].filter(findSearch).length;
}

function findFloating(): Component[] {
  return openOverlays().flatMap(({ component }) => Component.of(component.el) ?? []);
}

/** The list that is searched on the full screen, in a screen or a floating component. */
function findSearch(component?: Component): List | undefined {
  const list = Component.of(component?.el.querySelector('.fullscreen-scroller') ?? null);
  return list instanceof List ? list : undefined;
}

function isPicker({ el }: Component): boolean {
  return el.matches('.x-picker, .appSheet');
}

function isClosable(component: Component): boolean {
  return component instanceof PanelLifecycle || component.hideOnMaskTap;
}

/** The screen in a pop-up's frame; a sheet or a window is one itself. */
function getScreen(floating: PanelLifecycle): PanelLifecycle {
  return floating.el.matches(`.${FRAME_CLS}`) ? (floating.items[0] as PanelLifecycle) : floating;
}
