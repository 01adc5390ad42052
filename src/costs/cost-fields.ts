import { text } from '../core/texts.ts';
import { getImageUrl } from '../core/urls.ts';
import { CheckboxField } from '../toolkit/checkbox.ts';
import { SelectField } from '../toolkit/select-field.ts';
import { TextAreaField } from '../toolkit/text-area.ts';

/** The parts of the cost form that need nothing of it. */

interface FlagConfig {
  label: string;
  /** The file of a stencil, and the colour of its tile. */
  icon: string;
  color?: string;
  disabled: boolean;
  onChange: (checked: boolean) => void;
}

export function createFlag({ label, icon, color = '', disabled, onChange }: FlagConfig): CheckboxField {
  const iconMask = { style: { background: color } };
  const field = CheckboxField.create({ label: text(label), icon: getImageUrl(icon), iconMask, disabled });
  field.addListener('change', (_field, checked) => onChange(checked));
  return field;
}

const LONGEST_INFO = 256;

export function createInfoField(disabled: boolean, onChange: (info: string) => void): TextAreaField {
  const field = TextAreaField.create({
    name: 'info',
    placeHolder: text('item.costs.form.info.label'),
    autoCapitalize: true,
    useClearIcon: true,
    maxLength: LONGEST_INFO,
    disabled,
  });
  const report = (): void => onChange(field.getValue().slice(0, LONGEST_INFO));
  field.addListener({ keyup: report, change: report });
  return field;
}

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
