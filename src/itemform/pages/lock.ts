/*
 * Offers the one switch that locks an item, together with a text explaining it, and returns to the
 * form when left.
 */
import { registerView } from '../../base/views.ts';
import { text } from '../../core/texts.ts';
import { FieldSet } from '../../toolkit/field-set.ts';
import { ItemSettingsPage } from './settings-page.ts';

declare module '../../base/views.ts' {
  interface Views {
    panelItemFormLocked: ViewItemFormLocked;
  }
}

/** Locks an item, so that only its administrators can use it. */
export class ViewItemFormLocked extends ItemSettingsPage {
  protected override readonly page = 'itemFormLocked';

  protected override getTitle(): string {
    return text('item.edit.locked');
  }

  override initComponentContent(): void {
    const lock = this.createSwitch('isLocked', 'item.edit.locked');
    this.add(FieldSet.create({ items: [lock], instructions: text('item.edit.locked.info') }));
    super.initComponentContent();
  }

  /**
   * Goes back without a check of its own: a switch is either on or off, so no input here can be
   * unreadable.
   */
  override doBackAction(): void {
    this.returnToForm();
  }
}

registerView('panelItemFormLocked', ViewItemFormLocked);
