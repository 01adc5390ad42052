/*
 * Lets the user edit the name, picture and description of an item, and its category where that
 * applies. The fields are built in initComponentContent, which has to run before onViewActivated,
 * since the latter may point at the name field. The request to do so arrives as isNameMissing in
 * the viewConfig, and is used up here.
 */
import { registerView } from '../base/views.ts';
import { EXPENSES } from '../components/categories/categories.ts';
import { getCategoryField } from '../components/categories/category-row.ts';
import { pointAtFields } from '../components/record-form.ts';
import { MandantConfig } from '../core/tenant.ts';
import { text } from '../core/texts.ts';
import { FieldSet } from '../toolkit/field-set.ts';
import type { TextField } from '../toolkit/text-field.ts';
import { createInfoField, createNameField, createPictureField } from './item-fields.ts';
import { ItemSettingsPage } from './pages/settings-page.ts';

declare module '../base/views.ts' {
  interface Views {
    panelItemFormTitle: ViewItemFormTitle;
  }
}

/** What an item is called, what it looks like, and what kind of thing it is. */
export class ViewItemFormTitle extends ItemSettingsPage {
  protected override readonly page = 'itemFormTitle';
  private nameField!: TextField;

  protected override getTitle(): string {
    // An emptied name falls back to the original one, so the title doesn't go blank while the user
    // retypes it; an item with neither gets the general text.
    return this.item.name || this.viewConfig.originalItem.name || text('item.edit.newItem');
  }

  /** It's what the page is about. */
  protected override getItemName(): string {
    return '';
  }

  override initComponentContent(): void {
    this.nameField = createNameField(this);
    const fields = FieldSet.create({ items: [this.nameField, createPictureField(this), createInfoField(this)] });
    // The category is what marks an expense, so offering the field there would let the user turn
    // it into a thing.
    const isThing = this.item.getConfig('category') !== EXPENSES;
    if (isThing && MandantConfig.getConfigValue('hasCategories')) fields.add(getCategoryField(this));
    this.add(fields);
    super.initComponentContent();
  }

  override onViewActivated(): void {
    super.onViewActivated();
    if (!this.viewConfig.isNameMissing) return;
    // Cleared at once, so that coming back to the page later doesn't bring the message again.
    this.viewConfig.isNameMissing = false;
    const title = 'app.create.profile.validate.name.title';
    pointAtFields('decline', [[title, 'item.form.name.missing.text', this.nameField]]);
  }

  override doBackAction(): void {
    this.returnToForm();
  }
}

registerView('panelItemFormTitle', ViewItemFormTitle);
