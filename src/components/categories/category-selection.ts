/*
 * Opens a screen on which the user taps one category, and hands that category to the caller's
 * callback. The sheet and the window differ in their frame and their button; both have their
 * content and their way back set up by the same function. A tap on a category reports it and hides
 * the screen, while going back reports nothing unless the caller asked for it.
 */
import type { PanelLifecycle, ViewConfig } from '../../base/panel-lifecycle.ts';
import { lookup } from '../../base/registry.ts';
import { openView, registerView } from '../../base/views.ts';
import { text } from '../../core/texts.ts';
import { sendEventTracking } from '../../core/usage.ts';
import { createBackButton, createCloseButton } from '../../toolkit/bar-button.ts';
import { Panel } from '../../toolkit/panel.ts';
import { Sheet } from '../../toolkit/sheet.ts';
import { Toolbar } from '../../toolkit/title-toolbar.ts';
import type { Category } from './categories.ts';
import { CategoryChooser } from './category-chooser.ts';

/**
 * Makes the two view names known to the type checker, together with the class that each one opens.
 */
declare module '../../base/views.ts' {
  interface Views {
    panelSheetCategorySelection: CategorySheet;
    panelViewCategorySelection: CategoryWindow;
  }
}

export interface CategorySelectionOptions extends ViewConfig {
  /** With `callOnCancel` it also hears, without a category, that none was chosen. */
  callback?: (category?: Category) => void;
  callOnCancel?: boolean;
  chooserOptions?: Partial<Pick<CategoryChooser, 'selected' | 'additionalCats'>>;
}

/** Lets the user choose a category: in a sheet on phones, in a window on tablets. */
export function showSelection(viewConfig: CategorySelectionOptions): void {
  // Decided anew at each opening, from the mode that the viewport is in at that moment.
  const view = lookup('viewport').tabletMode ? 'panelViewCategorySelection' : 'panelSheetCategorySelection';
  openView(view, viewConfig);
}

type CategoryScreen = PanelLifecycle & { viewConfig: CategorySelectionOptions };

class CategorySheet extends Sheet {
  static override showRendered = true;
  override cls = 'panelViewCategorySelection';
  override scroll = 'vertical' as const;
  override modal = true;
  override fullscreen = false;
  override stretchY = false;
  override viewConfig: CategorySelectionOptions = {};

  protected override initComponent(): void {
    // Comes before the base class initialises, so that the toolbar and the chooser are already in
    // place as its items.
    buildContent(this, createCloseButton);
    super.initComponent();
  }
}

class CategoryWindow extends Panel {
  static override popUp = true as const;
  override cls = 'panelViewCategorySelection';
  override scroll = 'vertical' as const;
  override width: number | string = 400;
  override viewConfig: CategorySelectionOptions = {};

  protected override initComponent(): void {
    buildContent(this, createBackButton);
    super.initComponent();
  }
}

function buildContent(screen: CategoryScreen, createButton: (handler: () => void) => PanelLifecycle['items'][0]): void {
  // Read once while the screen is built; a callback put into the options later isn't noticed here.
  const { callback, callOnCancel, chooserOptions } = screen.viewConfig;
  // Whatever the user goes back with.
  screen.doBackAction = () => {
    // Called without a category, which lets the caller tell going back from a choice.
    if (callOnCancel) callback?.();
    screen.hide();
  };
  const button = createButton(() => screen.onBackAction());
  const chooser = CategoryChooser.create({
    ...chooserOptions,
    // Stands after the spread options, so they can't replace it. It hides the screen directly
    // instead of using the way back, which with `callOnCancel` would call the callback a second
    // time, without a category.
    callback: (category) => {
      callback?.(category);
      screen.hide();
    },
  });
  screen.dockedItems = [Toolbar.create({ titleBottom: text('category'), left: [button] })];
  screen.items = [chooser];
  sendEventTracking({ page: 'sheetCategorySelection' });
}

// Runs when the module is loaded, before `showSelection` can ask for either name.
registerView('panelSheetCategorySelection', CategorySheet);
registerView('panelViewCategorySelection', CategoryWindow);
