/*
 * Shows form fields in groups: filled and empty, with short and long labels, to choose from,
 * marked as mistaken, and disabled. One helper listens to the fields of a group, puts them into a
 * field set and shows that under a caption. The texts must be loaded before the view is built,
 * since placeholders are looked up while the fields are created.
 */
import { App } from '../../src/core/app.ts';
import { AppRes, text } from '../../src/core/texts.ts';
import { CheckboxField, RadioField } from '../../src/toolkit/checkbox.ts';
import type { Field } from '../../src/toolkit/field.ts';
import { FieldSet } from '../../src/toolkit/field-set.ts';
import { NumberField } from '../../src/toolkit/number-field.ts';
import { SelectField } from '../../src/toolkit/select-field.ts';
import { TextAreaField } from '../../src/toolkit/text-area.ts';
import { TextField } from '../../src/toolkit/text-field.ts';
import { ToggleField } from '../../src/toolkit/toggle.ts';
import type { Stage } from '../stage.ts';

const IMAGES = '/res/images';
/**
 * Serves as label, as value and as line of a text area, to show what a field does when the words
 * don't fit.
 */
const LONG = 'Was die Mitfahrerinnen und Mitfahrer unbedingt wissen müssen, bevor sie losfahren';

export default ({ show, log }: Stage): void => {
  // Comes before the first number field is created, so that 12.5 can be written with a comma. It
  // changes the configuration of the whole page; other languages keep the separator that is set
  // there.
  if (AppRes.getLang() === 'de') App.config.localDecimalSeperator = ',';
  const set = (caption: string, items: Field[], config = {}): void => {
    // The listener is added after the field was created, so starting values given to `create` are
    // not logged as changes at that point. The field itself is left out of the line; its name
    // stands for it.
    for (const item of items) item.addListener('change', (_field, ...values) => log('change', item.name, ...values));
    show(caption, FieldSet.create({ items, ...config }));
  };

  set('Text', [
    TextField.create({ name: 'text', placeHolder: text('item.name'), value: 'Filled up the tank', maxLength: 25 }),
    TextField.create({ name: 'empty', placeHolder: text('item.name') }),
    TextField.create({ name: 'email', inputType: 'email', placeHolder: text('emailAddress'), autoComplete: 'email' }),
    TextField.create({ name: 'password', inputType: 'password', placeHolder: text('password'), value: 'secret' }),
    TextField.create({ name: 'url', inputType: 'url', placeHolder: text('promo.add.link') }),
    TextField.create({ name: 'search', inputType: 'search', placeHolder: text('search') }),
  ]);
  set('With labels', [
    TextField.create({ name: 'labelled', label: 'Name', value: 'Camper van' }),
    NumberField.create({ name: 'number', label: 'Price per hour', value: 12.5, stepValue: 0.01 }),
    TextField.create({ name: 'long', label: LONG, value: LONG }),
    NumberField.create({ name: 'longNumber', label: LONG, placeHolder: '0' }),
  ]);
  // The second area gets five lines but may grow to four rows, so its text is longer than its
  // greatest height.
  set('Long texts', [
    TextAreaField.create({ name: 'area', placeHolder: text('item.costs.form.info.label'), maxLength: 256 }),
    TextAreaField.create({ name: 'areaRows', value: `${LONG}\n${LONG}\n${LONG}\n${LONG}\n${LONG}`, maxRows: 4 }),
  ]);
  // The value 7 belongs to the second option, so the choice goes by value and not by position.
  // `selectLong` has a value that is in none of the options.
  set('To choose', [
    SelectField.create({ name: 'select', label: 'Repeat', options: repeats(), value: 7 }),
    SelectField.create({ name: 'selectLong', label: LONG, options: repeats(), value: LONG }),
    CheckboxField.create({ name: 'check', label: 'Distance', checked: true, ...sign('track', 'location') }),
    CheckboxField.create({ name: 'checkOff', label: 'Booked time', ...sign('time', 'booking') }),
    CheckboxField.create({ name: 'checkLong', label: LONG, ...sign('savings', 'line') }),
    ToggleField.create({ name: 'toggle', label: 'Sound', value: 1 }),
    ToggleField.create({ name: 'toggleLong', label: LONG }),
  ]);
  // All three have the same name, so the log can tell them apart only by the values that come with
  // the event.
  set('One of three', [
    RadioField.create({ name: 'radio', label: 'Day', value: 'day', checked: true }),
    RadioField.create({ name: 'radio', label: 'Month', value: 'month' }),
    RadioField.create({ name: 'radio', label: 'Year', value: 'year' }),
  ]);
  // The class is set by hand; no check of the input runs here.
  set('Mistakes', [
    TextField.create({ name: 'wrong', cls: 'invalid-field', inputType: 'email', value: 'anna@' }),
    SelectField.create({ name: 'wrongChoice', cls: 'invalid-field', label: 'Shared with', value: 'Please choose' }),
  ]);
  // The same kinds of field twice: first each is disabled itself, then only the set around them
  // is.
  set('Disabled one by one', inAllKinds(true));
  set('Disabled together', inAllKinds(false), { disabled: true });
};

/**
 * Builds a new list for each call, so the select fields don't share their option objects.
 */
function repeats(): Record<string, unknown>[] {
  return [
    { value: 0, text: 'Never' },
    { value: 7, text: 'Every week' },
    { value: 1, text: 'Every day' },
  ];
}

/**
 * The result is spread into a field's configuration: `sign('track', 'location')` gives the picture
 * `Button_track.png` and the background `var(--kv-location)`, which the mask cuts to the picture's
 * shape.
 */
function sign(icon: string, color: string): { icon: string; iconMask: { style: Partial<CSSStyleDeclaration> } } {
  return { icon: `${IMAGES}/Button_${icon}.png`, iconMask: { style: { background: `var(--kv-${color})` } } };
}

function inAllKinds(disabled: boolean): Field[] {
  return [
    TextField.create({ name: 'off', value: 'Filled up the tank', disabled }),
    NumberField.create({ name: 'offNumber', label: 'Price per hour', value: 12.5, disabled }),
    TextAreaField.create({ name: 'offArea', value: 'Trip to the lake.', disabled }),
    SelectField.create({ name: 'offSelect', label: 'Repeat', options: repeats(), disabled }),
    CheckboxField.create({
      name: 'offCheck',
      label: 'Distance',
      checked: true,
      disabled,
      ...sign('track', 'location'),
    }),
    ToggleField.create({ name: 'offToggle', label: 'Sound', value: 1, disabled }),
  ];
}
