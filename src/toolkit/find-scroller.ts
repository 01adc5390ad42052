import { Component } from '../base/component.ts';
import { BasePanel } from '../base/panel.ts';
import type { Scroller } from '../base/scroller.ts';
import { ScrollingView } from './scrolling-view.ts';

/** What moves an element along with the list or screen that it stands in. */
export function findScroller(el: Element): Scroller | undefined {
  for (let component = Component.of(el); component; component = component.owner) {
    if (!(component instanceof BasePanel || component instanceof ScrollingView)) continue;
    if (component.scroller?.container.contains(el)) return component.scroller;
  }
  return undefined;
}
