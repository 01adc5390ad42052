/*
 * Offers two switches for an item's notes, where the one for everybody can be used only while
 * notes are on.
 */
import { registerView } from '../../base/views.ts';
import { text } from '../../core/texts.ts';
import { FieldSet } from '../../toolkit/field-set.ts';
import { PageHeader } from './page-header.ts';
import { ItemSettingsPage } from './settings-page.ts';

declare module '../../base/views.ts' {
  interface Views {
    panelItemFormNotes: ViewItemFormNotes;
  }
}

/** Whether an item has notes, and who may write them. */
export class ViewItemFormNotes extends ItemSettingsPage {
  override cls = 'formPage kv-kind-notes';
  protected override readonly page = 'itemFormNotes';

  protected override getTitle(): string {
    return text('item.button.notes');
  }

  override initComponentContent(): void {
    // A form opened as disabled locks both switches. The second would otherwise be usable wherever
    // the item has notes.
    const { disabled = false } = this.viewConfig;
    // Created first because the switch for notes refers to it, though it is shown below.
    // Anonymized items don't show it.
    const everybody = this.createSwitch('hasNotesAll', 'item.edit.notes.enable.others', {
      hidden: this.item.isOn('isAnonymized'),
      disabled: disabled || !this.item.isOn('hasNotes'),
    });
    const notes = this.createSwitch('hasNotes', 'item.button.notes', {
      disabled,
      // The new value comes as a number: 0 disables the row for everybody, 1 enables it.
      onChange: (value) => everybody.setDisabled(value === 0),
    });
    this.add(
      PageHeader.create({ icon: 'Button_7_inverted.png', info: text('item.edit.notes.info') }),
      FieldSet.create({ items: [notes, everybody] }),
    );
    super.initComponentContent();
  }
}

registerView('panelItemFormNotes', ViewItemFormNotes);
