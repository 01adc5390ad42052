import type { Component } from '../base/component.ts';
import { BasePanel } from '../base/panel.ts';
import type { Scroller } from '../base/scroller.ts';

/** What moves a component along with the screen that it stands in. */
export function findScroller(component: Component): Scroller | undefined {
  for (let { owner } = component; owner; owner = owner.owner) {
    if (owner instanceof BasePanel && owner.scroller?.container.contains(component.el)) return owner.scroller;
  }
  return undefined;
}
