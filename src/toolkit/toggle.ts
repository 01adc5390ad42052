/*
 * Wraps a native checkbox in a field whose value is 0 or 1. Taps and calls from code both end in
 * `setValue`, which asks `beforechange` listeners, stores the value, brings the checkbox in line
 * and then fires `change`.
 */
import './toggle.css';
import type { ComponentEvents } from '../base/component.ts';
import { setContent } from '../base/markup.ts';
import { Field } from './field.ts';

export type ToggleValue = 0 | 1;

export interface ToggleEvents extends ComponentEvents {
  /** A veto keeps the toggle as it is. */
  beforechange: [toggle: ToggleField, thumb: HTMLElement, value: ToggleValue, oldValue: ToggleValue];
  change: [toggle: ToggleField, thumb: HTMLElement, value: ToggleValue, oldValue: ToggleValue];
}

/** Switches something on (1) and off (0). */
export class ToggleField extends Field {
  declare readonly Events: ToggleEvents;
  /** Taps on the label switch, too. */
  override tag: keyof HTMLElementTagNameMap = 'label';
  override value: ToggleValue = 0;

  readonly input = document.createElement('input');

  protected override initComponent(): void {
    super.initComponent();
    const { input } = this;
    this.addCls('x-toggle-field');
    input.type = 'checkbox';
    input.className = 'x-toggle';
    input.name = this.name;
    input.setAttribute('role', 'switch');
    input.disabled = this.disabled;
    if (this.ariaLabel) input.ariaLabel = this.ariaLabel;
    if (this.label) {
      const label = document.createElement('span');
      label.className = 'x-form-label';
      setContent(label, this.label);
      this.el.append(label);
    }
    this.el.append(input);
    // A configured `true` or "1" becomes 1, and what isn't a number becomes 0. `originalValue` is
    // taken afterwards, so it is normalized too.
    this.value = Number(this.value) ? 1 : 0;
    this.originalValue = this.value;
    input.checked = this.value === 1;
    this.listen(input, 'change', () => this.setValue(input.checked ? 1 : 0));
  }

  override getValue(): ToggleValue {
    return this.value;
  }

  /** Answers false after a veto. */
  override setValue(value: ToggleValue | boolean): boolean {
    const { input, value: oldValue } = this;
    const newValue = Number(value) ? 1 : 0;
    // Asked even if the value stays the same.
    const isAllowed = this.fireEvent('beforechange', this, input, newValue, oldValue);
    if (isAllowed) this.value = newValue;
    // After a tap the browser has already flipped the checkbox, so a veto has to turn it back:
    // with `value` 0, `checked` returns to false. Setting it from code fires no DOM "change", so
    // this doesn't loop.
    input.checked = this.value === 1;
    if (isAllowed) this.fireEvent('change', this, input, newValue, oldValue);
    return isAllowed;
  }

  override setDisabled(disabled: boolean): void {
    super.setDisabled(disabled);
    this.input.disabled = disabled;
  }
}
