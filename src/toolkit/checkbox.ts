import './checkbox.css';
import type { ComponentEvents } from '../base/component.ts';
import { setContent } from '../base/markup.ts';
import { Field } from './field.ts';
import { drawRowImage, type RowImage } from './row-image.ts';

export interface CheckboxEvents extends ComponentEvents {
  check: [field: CheckboxField];
  uncheck: [field: CheckboxField];
  change: [field: CheckboxField, checked: boolean];
}

/** A row that is ticked. */
export class CheckboxField extends Field {
  declare readonly Events: CheckboxEvents;
  /** A tap anywhere on the row ticks it. */
  override tag: keyof HTMLElementTagNameMap = 'label';
  /** What a ticked field stands for. */
  override value: unknown = true;
  checked = false;
  /** Address of a picture before the label. */
  icon = '';
  /** The picture is a stencil; its style colours the tile behind it. */
  iconMask: boolean | Pick<RowImage, 'style'> = false;

  readonly input = document.createElement('input');
  protected readonly inputType: 'checkbox' | 'radio' = 'checkbox';

  protected override initComponent(): void {
    super.initComponent();
    const { input, icon, iconMask } = this;
    if (icon) {
      const container = document.createElement('div');
      container.className = 'imageContainer';
      const style = typeof iconMask === 'object' ? iconMask.style : undefined;
      drawRowImage(container, { img: icon, mask: Boolean(iconMask), style });
      this.el.append(container);
    }
    const label = document.createElement('span');
    label.className = 'x-form-label';
    setContent(label, this.label);
    input.type = this.inputType;
    input.className = `x-input-${this.inputType}`;
    input.name = this.name;
    input.disabled = this.disabled;
    input.checked = this.checked;
    if (this.ariaLabel) input.ariaLabel = this.ariaLabel;
    this.el.append(label, input);
    this.originalValue = this.checked;
    this.listen(input, 'change', () => this.onChange());
  }

  private onChange(): void {
    this.checked = this.input.checked;
    this.fireEvent(this.checked ? 'check' : 'uncheck', this);
    this.fireEvent('change', this, this.checked);
  }

  isChecked(): boolean {
    return this.input.checked;
  }

  /** Ticks the field or clears it; listeners hear of it when that changes anything. */
  setChecked(checked: boolean): this {
    if (checked === this.input.checked) return this;
    this.input.checked = checked;
    this.onChange();
    return this;
  }

  /** What a ticked field stands for, else nothing. */
  override getValue(): unknown {
    return this.isChecked() ? this.value : undefined;
  }

  override setDisabled(disabled: boolean): void {
    super.setDisabled(disabled);
    this.input.disabled = disabled;
  }
}

/** One of several choices: fields of the same name belong together. */
export class RadioField extends CheckboxField {
  protected override readonly inputType = 'radio';
}
