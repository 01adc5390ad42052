import './record-form.css';
import { Button } from '../base/button.ts';
import type { Code } from '../base/code.ts';
import type { Component } from '../base/component.ts';
import { isShown } from '../base/dom.ts';
import type { MarkupValue } from '../base/markup.ts';
import { dispatch, lookup } from '../base/registry.ts';
import { alert } from '../core/alert.ts';
import { text, textMarkup, writeLabel } from '../core/texts.ts';
import { readFields } from '../core/typed-text.ts';
import type { ClientAnswer } from '../net/request.ts';
import { CalendarPickerField } from './calendar/calendar-picker-field.ts';
import { ItemScreen } from './item-screen.ts';
import { createOwnerHeader } from './record-headers.ts';
import { type FailureTexts, type FormEntry, sendForm } from './send-entry.ts';

type RecordEntry<A extends ClientAnswer> = Pick<FormEntry<A>, 'send'> & Partial<FormEntry<A>>;

/** The base of the forms for an item's records. What belongs to somebody else can only be read. */
export abstract class RecordForm extends ItemScreen {
  override scroll = 'vertical' as const;
  declare viewConfig: ItemScreen['viewConfig'] & {
    disabled?: boolean;
    /** What a change has been sent with. The service may have it, even if its answer never came. */
    sentFields?: readonly string[];
  };
  protected saveButton!: Button;
  protected readonly failure: FailureTexts = {};

  /** The service doesn't have the record yet. */
  protected abstract get isNew(): boolean;
  protected abstract get isReadOnly(): boolean;
  /** The record as the service has it by now, unless somebody has deleted it. */
  protected abstract findStored(): unknown;
  abstract override hasUnsavedValues(): boolean;

  protected override initComponent(): void {
    super.initComponent();
    this.addCls('recordForm');
  }

  protected override addTitleBar(title: string): void {
    this.saveButton = Button.create({
      name: 'userFormSaveButton',
      text: text(this.isNew ? 'create' : 'save'),
      ui: 'confirm',
      hidden: this.isReadOnly,
      handler: () => this.onSaveAction(),
    });
    super.addTitleBar(title, this.saveButton);
  }

  /** Whose record it is, above the fields. */
  protected addOwner(userCode: Code): void {
    if (this.viewConfig.disabled) this.add(createOwnerHeader(userCode));
  }

  /** Whether there is nothing to save. Then the user is told so. */
  protected isUnchanged(): boolean {
    if (this.isNew || this.hasUnsavedValues() || this.viewConfig.sentFields?.length) return false;
    alert({
      title: text('item.costs.form.costs.noChanges.title'),
      msg: text('item.costs.form.costs.noChanges.text'),
    });
    return true;
  }

  /** The names of what the service is to take of a changed record: another device may have changed the rest. */
  protected listChanges(differences: readonly string[]): string[] | undefined {
    if (this.isNew) return undefined;
    this.viewConfig.sentFields = [...new Set([...(this.viewConfig.sentFields ?? []), ...differences])];
    return [...this.viewConfig.sentFields];
  }

  protected askToDelete(question: { title: string; msg: string }, remove: () => void): void {
    const fn = (answer: 'yes' | 'no'): void => {
      if (answer === 'yes' && !this.isDestroyed) remove();
    };
    alert({ ui: 'decline', ...question, returnFunction: { fn } });
  }

  /** Saves what is typed, and goes back. */
  protected sendRecord<A extends ClientAnswer>(entry: RecordEntry<A>): void {
    sendForm(this, {
      button: this.saveButton,
      isGone: () => !this.isNew && !this.findStored(),
      onDone: () => this.leave(),
      ...this.failure,
      ...entry,
    });
  }

  /** Deletes the record as it was opened, and goes back. */
  protected sendDeletion<A extends ClientAnswer>(entry: RecordEntry<A> & Pick<FormEntry<A>, 'button'>): void {
    const onDone = (): void => {
      // The row that the list was left by isn't there any more.
      lookup('StoreViewHistory').clearScrollCache();
      this.leave();
    };
    this.sendRecord({ isDeletion: true, onDone, ...entry });
  }

  /** Days say what it is about, too, and so does what stood there already. */
  protected override readTyped(): string {
    const days = [...this.descendants()].filter(
      (field): field is CalendarPickerField => field instanceof CalendarPickerField && isShown(field.el),
    );
    const lines = days.map((field) => writeLabel(String(field.label), field.getWrittenDate()));
    return [...lines, readFields(this.el)].filter(Boolean).join('\n');
  }

  leave(): void {
    if (!this.isGone) this.onBackAction('', true, true);
  }
}

/** Texts are keys, unless they are markup. */
export type FieldMessage = [title: MarkupValue, message: MarkupValue, field: Component | undefined];

/**
 * Says something about fields, one after the other: what they are for ("confirm"), or what is missing in them
 * ("decline"). Those that aren't there now are left out.
 */
export function pointAtFields(ui: 'confirm' | 'decline', fields: FieldMessage[]): void {
  const write = (message: MarkupValue): MarkupValue => (typeof message === 'string' ? textMarkup(message) : message);
  dispatch({
    controller: 'controllerInstructions',
    action: 'showMessages',
    defaults: { highlight: 'box', ui },
    messages: fields.map(([title, message, field]) => ({
      title: { text: write(title) },
      text: write(message),
      showByEl: { fn: () => field },
    })),
  });
}
