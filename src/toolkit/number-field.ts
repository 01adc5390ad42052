import { parseAmount, tidyAmount, writeForTyping } from '../core/amount.ts';
import { formatMoney } from '../core/numbers.ts';
import { InputField } from './input-field.ts';
import { roundToStep } from './step.ts';

/** A number, typed with a point or a comma, as the user is used to. Its value is empty while there is none. */
export class NumberField extends InputField<number | undefined> {
  override value: number | string | undefined = undefined;
  override useClearIcon = false;
  /** What the arrow keys add and take away. */
  stepValue?: number;
  minValue?: number;
  /** The number can only be read: it is written out, with this behind it. */
  shownUnit?: string;
  maxValue?: number;

  protected override createInput(): HTMLInputElement {
    const input = document.createElement('input');
    // The decimal keyboard of some phones has no minus.
    input.inputMode = this.minValue !== undefined && this.minValue < 0 ? 'text' : 'decimal';
    this.autoComplete ??= false;
    this.listen(input, 'beforeinput', (event) => this.validateInput(event));
    this.listen(input, 'paste', () => this.later(0, () => this.tidy()));
    this.listen(input, 'keydown', (event) => this.onArrowKey(event));
    return input;
  }

  /** Only what a number is made of gets into the field. What is pasted is read as a number instead. */
  private validateInput(event: InputEvent): void {
    if (event.inputType.startsWith('insertFrom') || !event.data) return;
    if (!/^[-\p{Nd}.,٫٬]*$/u.test(event.data)) event.preventDefault();
  }

  private onArrowKey(event: KeyboardEvent): void {
    const direction = { ArrowUp: 1, ArrowDown: -1 }[event.key];
    if (!direction || !this.stepValue || this.readOnly) return;
    event.preventDefault();
    const { minValue = Number.NEGATIVE_INFINITY, maxValue = Number.POSITIVE_INFINITY, stepValue } = this;
    const value = roundToStep((this.getValue() ?? 0) + direction * stepValue, stepValue);
    this.setValue(Math.min(maxValue, Math.max(minValue, value)));
  }

  protected override onBlur(event: Event): void {
    this.tidy();
    super.onBlur(event);
  }

  /** Writes the number as this device does; decimals stay as they were typed. */
  private tidy(): void {
    this.input.value = tidyAmount(this.input.value);
  }

  /** A text keeps its decimals: "62.40". */
  override setValue(value: number | string | undefined): this {
    return super.setValue(value as number | undefined);
  }

  protected override read(written: string): number | undefined {
    return parseAmount(written.replace(this.shownUnit ?? '', ''));
  }

  protected override write(value: number | string | null | undefined): string {
    const { shownUnit } = this;
    if (shownUnit !== undefined && typeof value === 'number') return `${formatMoney(value)}\u00a0${shownUnit}`.trim();
    return typeof value === 'string' || Number.isFinite(value) ? writeForTyping(value as number | string) : '';
  }
}
