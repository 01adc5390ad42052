import { registerView } from '../base/views.ts';
import { EXPENSES } from '../components/categories/categories.ts';
import { getCategoryField } from '../components/categories/category-row.ts';
import { MandantConfig } from '../core/tenant.ts';
import { text } from '../core/texts.ts';
import { FieldSet } from '../toolkit/field-set.ts';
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

  protected override getTitle(): string {
    return this.item.name || text('item.edit.newItem');
  }

  /** It's what the page is about. */
  protected override getItemName(): string {
    return '';
  }

  override initComponentContent(): void {
    const fields = FieldSet.create({
      items: [createNameField(this), createPictureField(this), createInfoField(this)],
    });
    const isThing = this.item.getConfig('category') !== EXPENSES;
    if (isThing && MandantConfig.getConfigValue('hasCategories')) fields.add(getCategoryField(this));
    this.add(fields);
    super.initComponentContent();
  }

  override doBackAction(): void {
    this.returnToForm();
  }
}

registerView('panelItemFormTitle', ViewItemFormTitle);
