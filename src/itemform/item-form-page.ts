import type { Button } from '../base/button.ts';
import type { ViewConfig } from '../base/panel-lifecycle.ts';
import type { Item } from '../model/item.ts';
import type { Panel } from '../toolkit/panel.ts';

/**
 * What the item's form, its pages and the steps for a new item are given. All get the very same object, also through
 * the history, so a page finds what the one before it has changed.
 *
 * A page changes `itemObject` at once: settings with `itemObject.setConfig(name, value)`, its own fields with
 * `updateValue`. It hands nothing back and sends nothing; the form reads the copy again when it is shown.
 */
export interface ItemFormConfig extends ViewConfig {
  /** The copy that is edited. */
  itemObject: Item;
  /** The item as it is in the tree; for a new item, the copy as it began. */
  originalItem: Item;
  /** The pictures of the copy have changed. */
  pictureChanged?: boolean;
  /**
   * Saves the whole copy at once, for the page that calls it. After a success `itemObject` is a new copy: read it from
   * the configuration again. New items have no `saveFn`.
   */
  saveFn?: SaveItem;
  /** The item doesn't exist yet. */
  newItem?: boolean;
  /** It couldn't be saved without a name: the page where it is typed says so. */
  isNameMissing?: boolean;
  /** The item can only be looked at. */
  disabled?: boolean;
}

/** `callback` runs only after a success. Otherwise the user has been told, and the copy keeps its changes. */
export type SaveItem = (view: ItemFormPage, callback?: () => void) => void;

/** A screen that edits an item. Its save button is busy while the item is being saved. */
export type ItemFormPage = Panel & { viewConfig: ItemFormConfig; saveButton?: Button };
