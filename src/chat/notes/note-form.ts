/*
 * Shows the title, the text and the sticky mark of one note for writing or changing, and hands the
 * result to controllerNotes. Typing goes straight into activeNote, a model of the form's own,
 * while compareNote keeps the values from the start. The difference between the two tells whether
 * something is unsaved and which fields have changed. initComponentContent reads activeNote, so
 * initComponent has to make the models first. With disabled set, the same fields are shown, but
 * the form reports no unsaved values.
 */
import './note-form.css';
import { markup } from '../../base/markup.ts';
import { lookup } from '../../base/registry.ts';
import { registerView } from '../../base/views.ts';
import { pointAtFields, RecordForm } from '../../components/record-form.ts';
import { App } from '../../core/app.ts';
import type { NoteAnswer } from '../../core/protocol.ts';
import { MOST_LETTERS } from '../../core/text-lengths.ts';
import { text } from '../../core/texts.ts';
import { sendEventTracking } from '../../core/usage.ts';
import { NoteDetailsModel } from '../../model/note.ts';
import type { ClientAnswer } from '../../net/request.ts';
import { CheckboxField } from '../../toolkit/checkbox.ts';
import { FieldSet } from '../../toolkit/field-set.ts';
import { TextAreaField } from '../../toolkit/text-area.ts';
import { TextField } from '../../toolkit/text-field.ts';

declare module '../../base/views.ts' {
  interface Views {
    panelItemNoteForm: ViewItemNoteForm;
  }
}

/** Writes a note, or changes one. */
export class ViewItemNoteForm extends RecordForm {
  override cls = 'kv-kind-notes noteForm';
  protected override readonly failure = { log: 'Saving item note failed: ' };
  /** The note that is changed; a new one has none. */
  declare viewConfig: RecordForm['viewConfig'] & { activeNote?: NoteDetailsModel };
  private activeNote!: NoteDetailsModel;
  private compareNote!: NoteDetailsModel;
  private titleField!: TextField;

  protected get isNew(): boolean {
    return this.activeNote.isNew();
  }

  protected get isReadOnly(): boolean {
    return this.viewConfig.disabled === true;
  }

  /**
   * Looks the note up by its codes in TreeStore, so it yields the note as the tree has it now and
   * not the copy that is being edited. Without the item in the tree the result is undefined.
   */
  protected findStored(): unknown {
    const { itemCode, noteCode } = this.activeNote.data;
    return lookup('TreeStore').getItem(itemCode)?.getNote(noteCode);
  }

  protected override initComponent(): void {
    super.initComponent();
    const { activeNote, itemObject } = this.viewConfig;
    const { itemCode } = itemObject;
    // The order of the spread decides who wins: the user's own code is only a default for the
    // writer, the data of a passed note overrides it, and the itemCode of itemObject overrides
    // both. Edits go into this new model, so the note in viewConfig is not written to while
    // somebody types.
    this.activeNote = new NoteDetailsModel({ userCode: App.config.myUserCode, ...activeNote?.data, itemCode });
    // Taken before the fields exist, from a copy of the data. If both names held the same model,
    // typing would change the two together and no difference could be found.
    this.compareNote = new NoteDetailsModel({ ...this.activeNote.data });
    this.addTitleBar(text(this.getTitleKey()));
    sendEventTracking({ page: 'itemNoteForm' });
  }

  /**
   * Read-only is asked first, so a disabled form gets the neutral title whether the note is new or
   * not.
   */
  private getTitleKey(): string {
    if (this.isReadOnly) return 'item.notes.title';
    return this.isNew ? 'item.notes.form.add.title' : 'item.notes.form.edit.title';
  }

  // ------------------------------------------------------------------------------------------------ the fields

  override initComponentContent(): void {
    const { data } = this.activeNote;
    this.titleField = TextField.create({
      name: 'title',
      ariaLabel: text('item.notes.form.title.label'),
      autoCapitalize: true,
      maxLength: MOST_LETTERS.noteTitle,
      value: data.title,
    });
    const info = TextAreaField.create({
      name: 'info',
      ariaLabel: text('item.notes.form.info.label'),
      autoCapitalize: true,
      useClearIcon: true,
      maxLength: MOST_LETTERS.noteInfo,
      value: data.info,
    });
    const sticky = CheckboxField.create({
      name: 'sticky',
      label: text('item.notes.form.sticky.label'),
      checked: data.sticky,
    });
    for (const field of [this.titleField, info]) {
      // The model follows the fields on both events, so hasUnsavedValues and onSaveAction read
      // activeNote alone and need not ask the fields. A new text field has to be added to this
      // loop, or what is typed there is never saved.
      const onTyped = (): void => this.activeNote.set(field === info ? 'info' : 'title', field.getValue());
      field.addListener({ keyup: onTyped, change: onTyped });
    }
    sticky.addListener('change', (_field, checked) => this.activeNote.set('sticky', checked));
    this.add(
      this.createGroup('title', this.titleField, true),
      this.createGroup('info', info, true),
      this.createGroup('sticky', sticky, false),
    );
    super.initComponentContent();
  }

  /**
   * The name picks the texts: 'info' leads to item.notes.form.info.label and
   * item.notes.form.info.help.text, so a new group needs both keys. The checkbox passes hasTitle
   * as false because it already carries the same label itself.
   */
  private createGroup(name: string, field: TextField | CheckboxField, hasTitle: boolean): FieldSet {
    const title = markup`<label for="${field.input.id}">${text(`item.notes.form.${name}.label`)}</label>`;
    return FieldSet.create({
      title: hasTitle ? title : '',
      disabled: this.viewConfig.disabled,
      items: [field],
      questionMark: () =>
        pointAtFields('confirm', [[`item.notes.form.${name}.label`, `item.notes.form.${name}.help.text`, field]]),
    });
  }

  /**
   * A disabled form answers false without comparing, so nobody is held up by a note he cannot
   * change.
   */
  override hasUnsavedValues(): boolean {
    return !this.isReadOnly && !this.activeNote.equal(this.compareNote);
  }

  // -------------------------------------------------------------------------------------------------- saving

  override onSaveAction(): boolean {
    // The result false means that nothing was sent; true means only that the sending has begun, as
    // the answer comes later to onDone.
    if (this.isUnchanged()) return false;
    // Blanks and a mere 0 name nothing.
    if (Number(this.activeNote.data.title) === 0) {
      // Number turns '', '   ' and '0' into 0, so these titles end here with a hint at the field.
      // 'Keys' gives NaN, which is not 0, and '12' gives 12, so both go on.
      const missing = 'item.notes.form.title.value.alert.missing.text';
      pointAtFields('decline', [['item.notes.form.title.label', missing, this.titleField]]);
      return false;
    }
    const { activeNote: data } = this;
    // Compared at the moment of saving, so a field that was changed and then set back does not
    // count as different. For a new note the controller leaves this list out of the request.
    const changedFields = this.listChanges(data.getDifferences(this.compareNote));
    this.sendRecord({
      send: (callback) => lookup('controllerNotes').save({ data, changedFields, view: this, callback }),
      onDone: ({ firstId }: ClientAnswer & NoteAnswer) => {
        // The history learns the code of the saved note and the current item before leave is
        // called; afterwards it would be too late for the screen that comes back.
        const activeElement = { byId: 'noteCode', activeId: firstId };
        lookup('StoreViewHistory').applyToViewConfig({ itemObject: this.getItem(), activeElement });
        this.leave();
      },
    });
    return true;
  }
}

registerView('panelItemNoteForm', ViewItemNoteForm);
