import type { ComponentEvents } from '../base/component.ts';
import type { Store } from '../base/store.ts';
import { text } from '../core/texts.ts';
import { OptionRow } from './option-row.ts';
import { Picker } from './picker.ts';
import { Slot } from './picker-slot.ts';

export interface SelectEvents extends ComponentEvents {
  /** The user has chosen another value. */
  change: [field: SelectField, value: unknown];
}

type Choice = Record<string, unknown>;

/** The row that lets the user choose one of a few values on a wheel. */
export class SelectField extends OptionRow {
  declare readonly Events: SelectEvents;
  override hasNarrow = true;
  override autoRemoveClick = true;
  options: readonly Choice[] = [];
  /** Records in place of `options`. */
  store?: Store;
  displayField = 'text';
  valueField = 'value';
  /** The field that the row shows, when it isn't the one on the wheel. */
  displayFieldSelect = '';

  private picker?: Picker;

  protected override initComponent(): void {
    super.initComponent();
    this.addCls('x-field-select');
    this.el.ariaHasPopup = 'dialog';
    this.setValue(this.hiddenValue);
    this.originalValue = this.getValue();
  }

  private getChoices(): readonly Choice[] {
    return this.store ? this.store.records.map(({ data }) => data as Choice) : this.options;
  }

  /** Other values to choose from; the chosen one stays where it is among them. With the same ones, an open wheel stays. */
  setOptions(options: readonly Choice[]): this {
    if (JSON.stringify(options) !== JSON.stringify(this.options)) {
      this.picker?.destroy();
      this.picker = undefined;
    }
    this.options = options;
    return this.setValue(this.getValue());
  }

  /** Without a value, the first one is chosen. A value that isn't among the choices is shown as it is. */
  override setValue(value: unknown): this {
    const isEmpty = value === undefined || value === null || value === '';
    const choices = this.getChoices();
    const before = this.hiddenValue;
    const choice = isEmpty ? choices[0] : choices.find((row) => row[this.valueField] === value);
    if (choice) {
      const shown = choice[this.displayFieldSelect || this.displayField];
      super.setValue(String(shown ?? ''), choice[this.valueField]);
    } else {
      super.setValue(String(value ?? ''), value);
    }
    // The user may have turned the wheel and not be done yet.
    if (this.hiddenValue !== before) this.picker?.setValue({ [this.slotName]: this.hiddenValue });
    return this;
  }

  private get slotName(): string {
    return this.name || 'value';
  }

  protected override hasHandler(): boolean {
    return true;
  }

  protected override runHandler(): void {
    this.showComponent();
  }

  showComponent(): void {
    const picker = this.getPicker();
    picker.setValue({ [this.slotName]: this.getValue() });
    picker.show();
  }

  getPicker(): Picker {
    this.picker ??= this.createPicker();
    return this.picker;
  }

  private createPicker(): Picker {
    const { slotName: name, valueField, displayField, store } = this;
    const ariaLabel = this.labelEl.textContent ?? '';
    const slot = Slot.create({ name, valueField, displayField, store, data: this.options, ariaLabel });
    const picker = Picker.create({ slots: [slot], doneButtonText: text('finish') });
    picker.addListener('change', (_picker, value) => this.onPickerChange(value[name]));
    return picker;
  }

  private onPickerChange(value: unknown): void {
    if (value === this.getValue()) return;
    this.setValue(value);
    this.fireEvent('change', this, this.getValue());
  }

  protected override onDestroy(): void {
    this.picker?.destroy();
    super.onDestroy();
  }
}
