import './note-form.css';
import { Button } from '../../base/button.ts';
import { sameCode } from '../../base/code.ts';
import type { Component } from '../../base/component.ts';
import type { ViewConfig } from '../../base/panel-lifecycle.ts';
import { dispatch, lookup } from '../../base/registry.ts';
import { registerView } from '../../base/views.ts';
import { alert } from '../../core/alert.ts';
import { App } from '../../core/app.ts';
import { createInsertId } from '../../core/helpers.ts';
import { text } from '../../core/texts.ts';
import { sendEventTracking } from '../../core/usage.ts';
import type { Item } from '../../model/item.ts';
import { NoteDetailsModel } from '../../model/note.ts';
import { createBackButton } from '../../toolkit/bar-button.ts';
import { CheckboxField } from '../../toolkit/checkbox.ts';
import { FieldSet } from '../../toolkit/field-set.ts';
import { Panel } from '../../toolkit/panel.ts';
import { TextAreaField } from '../../toolkit/text-area.ts';
import { TextField } from '../../toolkit/text-field.ts';
import { Toolbar } from '../../toolkit/title-toolbar.ts';

declare module '../../base/views.ts' {
  interface Views {
    panelItemNoteForm: ViewItemNoteForm;
  }
}

const LONGEST_TITLE = 40;
const LONGEST_INFO = 512;

/** Writes a note, or changes one. */
export class ViewItemNoteForm extends Panel {
  override cls = 'kv-kind-notes noteForm';
  override scroll = 'vertical' as const;
  declare viewConfig: ViewConfig & {
    itemObject?: Item;
    /** The note that is changed; a new one has none. */
    activeNote?: NoteDetailsModel;
    disabled?: boolean;
  };
  /** A note that was sent without an answer isn't added twice. */
  readonly insertId = createInsertId();
  private activeNote!: NoteDetailsModel;
  private compareNote!: NoteDetailsModel;
  private saveButton!: Button;
  private titleField!: TextField;

  protected override initComponent(): void {
    super.initComponent();
    const { activeNote, disabled = false } = this.viewConfig;
    this.activeNote = new NoteDetailsModel({ userCode: App.config.myUserCode, ...activeNote?.data });
    this.compareNote = new NoteDetailsModel({ ...this.activeNote.data });
    this.saveButton = Button.create({
      text: text(this.activeNote.isNew() ? 'create' : 'save'),
      ui: 'confirm',
      hidden: disabled,
      disabled,
      handler: () => this.onSaveAction(),
    });
    this.addDocked(
      Toolbar.create({
        left: [createBackButton(() => this.onBackAction())],
        right: [this.saveButton],
        titleTop: lookup('TreeStore').getActiveItem()?.name,
        titleBottom: text(this.getTitleKey()),
      }),
    );
    this.listenTo(lookup('TreeStore'), 'AppStoreItemRemoved', (item) => {
      if (!sameCode(item.itemCode, App.config.activeItemCode)) return;
      dispatch({ controller: 'controllerApp', action: 'itemRemoved', item });
    });
    sendEventTracking({ page: 'itemNoteForm' });
  }

  private getTitleKey(): string {
    if (this.viewConfig.disabled) return 'item.notes.title';
    return this.activeNote.isNew() ? 'item.notes.form.add.title' : 'item.notes.form.edit.title';
  }

  // ------------------------------------------------------------------------------------------------ the fields

  override initComponentContent(): void {
    const { data } = this.activeNote;
    this.titleField = TextField.create({
      name: 'title',
      ariaLabel: text('item.notes.form.title.label'),
      autoCapitalize: true,
      maxLength: LONGEST_TITLE,
      value: data.title,
    });
    const info = TextAreaField.create({
      name: 'info',
      ariaLabel: text('item.notes.form.info.label'),
      autoCapitalize: true,
      useClearIcon: true,
      maxLength: LONGEST_INFO,
      value: data.info,
    });
    const sticky = CheckboxField.create({
      name: 'sticky',
      label: text('item.notes.form.sticky.label'),
      checked: data.sticky,
    });
    for (const field of [this.titleField, info]) {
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

  private createGroup(name: string, field: Component, hasTitle: boolean): FieldSet {
    const title = text(`item.notes.form.${name}.label`);
    return FieldSet.create({
      title: hasTitle ? title : '',
      disabled: this.viewConfig.disabled,
      items: [field],
      questionMark: () => tell(title, `item.notes.form.${name}.help.text`, field, 'confirm'),
    });
  }

  override hasUnsavedValues(): boolean {
    return !this.viewConfig.disabled && !this.activeNote.equal(this.compareNote);
  }

  // -------------------------------------------------------------------------------------------------- saving

  override onSaveAction(): boolean {
    const { activeNote, compareNote } = this;
    if (!activeNote.isNew() && activeNote.equal(compareNote)) {
      alert({
        title: text('item.costs.form.costs.noChanges.title'),
        msg: text('item.costs.form.costs.noChanges.text'),
      });
      return false;
    }
    // Blanks and a mere 0 name nothing.
    if (Number(activeNote.data.title) === 0) {
      const title = text('item.notes.form.title.label');
      tell(title, 'item.notes.form.title.value.alert.missing.text', this.titleField, 'decline');
      return false;
    }
    dispatch({ controller: 'controllerNotes', action: 'save', data: activeNote, view: this });
    return true;
  }

  setSaving(on: boolean): void {
    this.saveButton.setLoading(on);
  }

  leave(): void {
    this.onBackAction(undefined, true);
  }
}

function tell(title: string, key: string, showByEl: Component, ui: 'confirm' | 'decline'): void {
  dispatch({
    controller: 'controllerInstructions',
    action: 'showMessages',
    defaults: { highlight: 'box', ui },
    messages: { title: { text: title }, text: text(key), showByEl },
  });
}

registerView('panelItemNoteForm', ViewItemNoteForm);
