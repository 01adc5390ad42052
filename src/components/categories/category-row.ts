import type { PanelLifecycle } from '../../base/panel-lifecycle.ts';
import { text } from '../../core/texts.ts';
import type { Item } from '../../model/item.ts';
import { OptionRow } from '../../toolkit/option-row.ts';
import { type Category, getCategory, NO_CATEGORY } from './categories.ts';
import { type CategorySelectionOptions, showSelection } from './category-selection.ts';

/** The row that shows a category and lets the user choose another one. Its value is the category. */
export class TextFieldOptionCategory extends OptionRow {
  override hasNarrow = true;
  override autoRemoveClick = true;
  /** The id of the category that is shown at first. */
  category = NO_CATEGORY;
  sheetOptions: CategorySelectionOptions = {};
  onBeforeShow?: (row: this) => void;
  /** Hears of every choice. */
  handler?: (category: Category) => void;

  protected override initComponent(): void {
    super.initComponent();
    this.setSelectionById(this.category, true);
  }

  setUserSheetConfig(options: CategorySelectionOptions): void {
    this.sheetOptions = { ...this.sheetOptions, ...options };
  }

  setSelectionById(id: number, silent = false): void {
    this.setSelection(getCategory(id), silent);
  }

  setSelection(category: Category, silent = false): void {
    this.drawImage({ img: category.image, mask: true });
    this.setValue(category.name, category);
    if (!silent) this.handler?.(category);
  }

  protected override hasHandler(): boolean {
    return true;
  }

  protected override runHandler(): void {
    if (!this.isUsable()) return;
    this.onBeforeShow?.(this);
    showSelection({
      ...this.sheetOptions,
      callback: (category) => {
        if (category && this.isUsable()) this.setSelection(category);
      },
    });
  }
}

/** Whoever only looks at categories without trips finds them as they were, also from another page of the form. */
const tripsBefore = new WeakMap<Item, number>();

/** The row for the item that a form edits. */
export function getCategoryField(form: PanelLifecycle): TextFieldOptionCategory {
  const getItem = (): Item => form.viewConfig.itemObject;
  return TextFieldOptionCategory.create({
    id: 'itemCategory',
    label: text('category'),
    category: getItem().getConfig('category'),
    disabled: Boolean(form.viewConfig.disabled),
    handler: ({ catId }) => {
      const item = getItem();
      const couldMove = item.hasMovement();
      if (couldMove) tripsBefore.set(item, item.getConfig('hasMovement'));
      item.setConfig('category', catId);
      if (!item.hasMovement()) item.setConfig('hasMovement', 0);
      else if (!couldMove) item.setConfig('hasMovement', tripsBefore.get(item) ?? 0);
    },
  });
}
