/*
 * Builds flag and interval fields for a cost form from plain values and a callback. They hold no
 * entry: each change goes to the callback, and the caller decides what it means.
 */
import { text } from '../core/texts.ts';
import { getImageUrl } from '../core/urls.ts';
import { CheckboxField } from '../toolkit/checkbox.ts';
import { SelectField } from '../toolkit/select-field.ts';

/** The parts of the cost form that need nothing of it. */

interface FlagConfig {
  label: string;
  /** The file of a stencil, and the colour of its tile. */
  icon: string;
  color?: string;
  disabled: boolean;
  onChange: (checked: boolean) => void;
}

/**
 * The label is a text key and is looked up here, so callers pass keys and not translated words.
 */
export function createFlag({ label, icon, color = '', disabled, onChange }: FlagConfig): CheckboxField {
  const iconMask = { style: { background: color } };
  const field = CheckboxField.create({ label: text(label), icon: getImageUrl(icon), iconMask, disabled });
  field.addListener('change', (_field, checked) => onChange(checked));
  return field;
}

/**
 * Each choice finds its text by its number: 2 reads item.costs.form.interval.2.label.
 */
export function createIntervalField(disabled: boolean, onChange: (interval: unknown) => void): SelectField {
  const field = SelectField.create({
    name: 'interval',
    label: text('item.costs.form.interval.label'),
    options: [0, 1, 2, 3, 4].map((value) => ({ value, text: text(`item.costs.form.interval.${value}.label`) })),
    disabled,
  });
  field.addListener('change', (_field, value) => onChange(value));
  return field;
}
