/*
 * Builds a screen from components that the caller passes in `viewConfig`, registered under one
 * name as a sheet and under another as a pop-up. Both classes hand themselves to one shared
 * function, which turns the options into a title bar, content and a back action. A view serves for
 * one showing: hiding it destroys it, so the next showing needs a new one.
 */
import './generic-view.css';
import type { Component, ComponentEvents } from '../base/component.ts';
import type { ListenerMap } from '../base/observable.ts';
import type { PanelLifecycle, ViewConfig } from '../base/panel-lifecycle.ts';
import { registerView } from '../base/views.ts';
import { sendEventTracking } from '../core/usage.ts';
import { createBackButton } from '../toolkit/bar-button.ts';
import { Panel } from '../toolkit/panel.ts';
import { Sheet } from '../toolkit/sheet.ts';
import { Toolbar } from '../toolkit/title-toolbar.ts';

declare module '../base/views.ts' {
  interface Views {
    panelSheetGeneric: GenericSheet;
    panelViewGeneric: GenericWindow;
  }
}

export interface GenericViewOptions extends ViewConfig {
  title?: string;
  items?: Component[];
  /** At the right of the title. */
  titleBarButtons?: Component[];
  listeners?: ListenerMap<ComponentEvents>;
  /** Runs before the back button closes the view. */
  onBackAction?: (view: GenericView) => void;
}

/** A screen made of given components. */
export type GenericView = PanelLifecycle & { viewConfig: GenericViewOptions };

/** On phones. */
class GenericSheet extends Sheet {
  static override showRendered = true;
  override cls = 'panelViewGeneric';
  override scroll = 'vertical' as const;
  override modal = true;
  override fullscreen = false;
  override stretchY = false;
  /**
   * The empty default lets `takeComponents` read its options even if none were given.
   */
  override viewConfig: GenericViewOptions = {};

  protected override initComponent(): void {
    // Comes before the base class's own step, so that `items` and `dockedItems` are already filled
    // when that runs.
    takeComponents(this);
    super.initComponent();
  }
}

/** On tablets. */
class GenericWindow extends Panel {
  override cls = 'panelViewGeneric';
  override scroll = 'vertical' as const;
  override width: number | string = 400;
  override viewType = 'Popup' as const;
  override viewConfig: GenericViewOptions = {};

  protected override initComponent(): void {
    takeComponents(this);
    super.initComponent();
  }
}

function takeComponents(view: GenericView): void {
  const { title, items = [], titleBarButtons = [], listeners, onBackAction } = view.viewConfig;
  view.doBackAction = () => {
    // A view that is hidden already ignores the step, so the caller's callback doesn't run a
    // second time.
    if (view.hidden) return;
    onBackAction?.(view);
    view.hide();
  };
  // Takes the same method that `closeTopmost` calls, so this button and the way back end alike.
  const back = createBackButton(() => view.onBackAction());
  view.dockedItems = [Toolbar.create({ titleBottom: title, left: [back], right: titleBarButtons })];
  view.items = items;
  // Added ahead of the listener that destroys the view: a caller's own `hide` listener has its
  // turn while the components still exist.
  if (listeners) view.addListener(listeners);
  // The components belong to this showing. Whoever listens may still read them.
  view.addListener('hide', () => view.destroy());
  sendEventTracking({ page: 'sheetCategorySelection' });
}

registerView('panelSheetGeneric', GenericSheet);
registerView('panelViewGeneric', GenericWindow);
