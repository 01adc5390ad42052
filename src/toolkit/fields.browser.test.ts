/*
 * Drives the form fields in a browser with clicks, keys, taps and the clipboard, and checks the
 * values they hold, the text they show and the events they fire. Each test builds its fields
 * through show(), which wraps them in a field set, renders that into the body and keeps it in a
 * shared variable. The hook after each test destroys this set, so a test calls show() once; a
 * second call would leave the first set on the page. The decimal separator is global too and isn't
 * put back, so each number test sets it before it makes a field.
 */
import { afterEach, beforeAll, describe, expect, it, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { middle, swipe } from '../base/testing/finger.ts';
import { registerFake } from '../base/testing/registry-fake.ts';
import { until } from '../base/testing/until.ts';
import { App } from '../core/app.ts';
import { AppRes } from '../core/texts.ts';
import { CheckboxField, RadioField } from './checkbox.ts';
import { FieldSet } from './field-set.ts';
import { NumberField } from './number-field.ts';
import { SelectField } from './select-field.ts';
import { TextAreaField } from './text-area.ts';
import { TextField } from './text-field.ts';
import { ToggleField } from './toggle.ts';

let set: FieldSet;

beforeAll(() => {
  // The texts must be loaded before a field is made: building the clear icon looks up
  // "deleteEntry".
  AppRes.load({ lang: { back: 'Back', deleteEntry: 'Delete entry' }, langCode: 1, version: '1' });
  // guardLeaving hands back a function, so a caller that keeps the result and calls it later finds
  // one.
  registerFake('screenServices', { removeFocus: () => 0, guardLeaving: () => () => {} });
});

afterEach(() => set.destroy());

/**
 * The type parameter keeps the exact class of the first field, so a test can use members such as
 * getPicker() without a cast. The others are there to paste from, to hold the focus or to be
 * tapped as well.
 */
function show<F extends FieldSet['items'][number]>(field: F, ...others: FieldSet['items']): F {
  set = FieldSet.create({ items: [field, ...others] });
  set.render(document.body);
  return field;
}

describe('a text field', () => {
  it('tells a change once it is left, and Enter leaves it', async () => {
    const events: unknown[] = [];
    const field = show(TextField.create({ value: 'Van' }));
    for (const name of ['focus', 'change', 'blur', 'action'] as const) {
      // DOM events are filtered out, which leaves names and plain values that toEqual can compare.
      field.addListener(name, (_field, ...values) =>
        events.push([name, ...values.filter((v) => !(v instanceof Event))]),
      );
    }
    await userEvent.click(field.input);
    await userEvent.keyboard('{End}s{Enter}');
    // Enter blurs the input before "action" is fired, and the blur handler reports the change
    // before the blur. A listener for "action" therefore finds the change already told.
    expect(events).toEqual([['focus'], ['change', 'Vans', 'Van'], ['blur'], ['action']]);
    await userEvent.click(field.input);
    field.blur();
    // The first four entries belong to the first visit. The second visit starts and ends with
    // "Vans", so it adds no change.
    expect(events.slice(4)).toEqual([['focus'], ['blur']]);
  });

  it('says how many characters are left while it has the focus', async () => {
    const field = show(TextField.create({ value: 'Van', maxLength: 20 }));
    const counter = field.el.querySelector<HTMLElement>('.x-field-maxlength');
    // offsetParent is null while an ancestor has display: none, so this sees the hidden holder
    // around the counter.
    expect(counter?.offsetParent).toBeNull();
    await userEvent.click(field.input);
    expect(counter?.offsetParent).not.toBeNull();
    // 20 allowed minus the 3 characters of "Van".
    expect(counter?.textContent).toBe('17');
  });

  it('is emptied by its icon without getting the focus', async () => {
    const changed = vi.fn();
    const field = show(TextField.create({ value: 'Van', listeners: { change: changed } }));
    await swipe(middle(field.el.querySelector('.x-field-clear') as Element));
    // The field never had the focus, so the old value is the one read just before emptying, not a
    // remembered start value.
    expect(changed).toHaveBeenCalledExactlyOnceWith(field, '', 'Van');
    expect(field.getValue()).toBe('');
    expect(document.activeElement).not.toBe(field.input);
  });

  it('gets the focus by a tap on its label, also from another field', async () => {
    const other = TextField.create();
    const field = show(TextField.create({ label: 'Name' }), other);
    // As every screen does.
    set.listen(document.body, 'tap', () => (document.activeElement as HTMLElement).blur());
    // With the focus elsewhere, the body's listener would blur on the tap. The tapped field stops
    // that tap from bubbling and takes the focus on the click.
    other.focus();
    await swipe(middle(field.el.querySelector('.x-form-label') as Element));
    await until(() => expect(document.activeElement).toBe(field.input));
  });
});

it('line breaks of a long text leave its limit alone', async () => {
  const field = show(TextAreaField.create({ maxLength: 5 }));
  await userEvent.click(field.input);
  await userEvent.keyboard('abc{Enter}de{Enter}{Enter}fg');
  // Five letters fill the limit of 5 while the line breaks between and behind them are let in, so
  // "fg" is refused.
  expect(field.getValue()).toBe('abc\nde\n\n');
  // The counter does count line breaks: the text has 5 letters and 3 breaks, and 5 - 8 = -3.
  expect(field.el.querySelector('.x-field-maxlength')?.textContent).toBe('-3');
});

it('of a pasted text a field takes as much as it has room for, whatever line breaks come behind', async () => {
  const source = TextAreaField.create({ value: 'ab\n\ncd\nef\ngh\n\n\n\n' });
  const field = show(TextAreaField.create({ maxLength: 5, value: '1\n\n\n2' }), source);
  source.select();
  await userEvent.copy();
  field.focus();
  // Selects the three line breaks between "1" and "2", which the paste replaces.
  field.input.setSelectionRange(1, 4);
  await userEvent.paste();
  // "1" and "2" use up 2 of 5, which leaves room for "a", "b" and "c". The two breaks between them
  // come along free, and the rest of the paste is dropped.
  expect(field.getValue()).toBe('1ab\n\nc2');
});

it('a text area grows with its text where the browser does not see to it', async () => {
  // The answer is faked just while the field is made, then restored so that nothing later sees it.
  const supports = vi.spyOn(CSS, 'supports').mockReturnValue(false);
  const field = show(TextAreaField.create({ maxRows: 6 }));
  supports.mockRestore();
  // A browser that can size the field by itself would hide a failure, so its own sizing is
  // switched off. Without a minimum height the measured rows can differ.
  Object.assign(field.input.style, { fieldSizing: 'fixed', minHeight: '0' });
  // The order matters: the two-line text comes after the longest one, so the field also has to
  // shrink again.
  const heights = ['', 'One line', '1\n2\n3\n4', 'word '.repeat(2000), 'Two\nlines'].map((text) => {
    field.setValue(text);
    return field.input.clientHeight;
  });
  const [empty, one, four, most, two] = heights as [number, number, number, number, number];
  expect(one).toBe(empty);
  // The 2000 words would need far more than 250 pixels; maxRows has to cap them.
  expect([one < two, two < four, four < most, most < 250]).toEqual([true, true, true, true]);
});

describe('a number field', () => {
  // Columns are the configured separator, the typed keys, the value and the text after leaving.
  // With ".", "12,50" is read as 12.5 but "1,234" as 1234, so a comma is judged by what stands
  // around it. Trailing zeros stay in the text, and "5-" counts as no number.
  it.each([
    [',', '1a,5', 1.5, '1,5'],
    [',', '12.50', 12.5, '12,50'],
    ['.', '12,50', 12.5, '12.50'],
    ['.', '1,234', 1234, '1234'],
    ['.', '1.234,5', 1234.5, '1234.5'],
    [',', '-3', -3, '-3'],
    [',', '5-', undefined, ''],
  ])('with "%s" takes "%s" as %s', async (separator, typed, value, shown) => {
    App.config.localDecimalSeperator = separator;
    const field = show(NumberField.create());
    await userEvent.click(field.input);
    await userEvent.keyboard(typed);
    field.blur();
    expect([field.getValue(), field.input.value]).toEqual([value, shown]);
  });

  it('reads what is pasted, whatever signs it has', async () => {
    App.config.localDecimalSeperator = ',';
    const source = TextField.create({ value: '1.234,50 ' });
    const field = show(NumberField.create({ value: '12' }), source);
    // A string given as the value comes back as a number, because the field reads its value from
    // the written text.
    expect(field.getValue()).toBe(12);
    source.select();
    await userEvent.copy();
    field.select();
    await userEvent.paste();
    // The grouping point and the trailing space are gone, while the final zero stays in the text.
    await until(() => expect([field.getValue(), field.input.value]).toEqual([1234.5, '1234,50']));
  });

  it('goes up and down by its step', async () => {
    App.config.localDecimalSeperator = '.';
    const field = show(NumberField.create({ value: 0.2, stepValue: 0.1, maxValue: 0.3 }));
    field.focus();
    await userEvent.keyboard('{ArrowUp}{ArrowUp}');
    // In floating point 0.2 + 0.1 is 0.30000000000000004, and toBe would reject that, so the step
    // has to be rounded. The second key press must stop at maxValue.
    expect(field.getValue()).toBe(0.3);
  });
});

describe('a select field', () => {
  const options = [
    { value: 0, text: 'Never', short: '–' },
    { value: 7, text: 'Every week', short: '7 d' },
  ];

  it('shows the first choice without a value, and an unknown value as it is', () => {
    const field = show(SelectField.create({ options }));
    const shown = () => [field.getValue(), field.el.querySelector('.value')?.textContent];
    expect(shown()).toEqual([0, 'Never']);
    field.setValue(30);
    expect(shown()).toEqual([30, '30']);
    // An empty string counts as no value and leads back to the first choice, unlike the unknown
    // 30.
    field.setValue('');
    expect(shown()).toEqual([0, 'Never']);
  });

  it('is chosen on a wheel, which nothing turns back', async () => {
    const changed = vi.fn();
    const field = show(
      SelectField.create({
        name: 'repeat',
        options,
        value: 0,
        displayFieldSelect: 'short',
        listeners: { change: changed },
      }),
    );
    await swipe(middle(field.el));
    await until(() => expect(field.getPicker().hidden).toBe(false));
    await until(() => expect(document.querySelector('.x-picker')).not.toBeNull());
    // Moves the wheel from 0 to 7. The slot is found by the name of the field.
    field.getPicker().getSlot('repeat')?.next();
    // The form is shown anew meanwhile.
    field.setOptions([...options]);
    // The tap is repeated until the picker has closed, since one that comes too early may have no
    // effect.
    await until(async () => {
      await swipe(middle(document.querySelector('.x-picker .textFieldOption') as Element));
      expect(field.getPicker().hidden).toBe(true);
    });
    await until(() => expect(changed).toHaveBeenCalledExactlyOnceWith(field, 7));
    // displayFieldSelect picks the option property to show, here "short" instead of "text".
    expect(field.el.querySelector('.value')?.textContent).toBe('7 d');
  });
});

it('switches and ticks tell one change for one tap on their row, and none while the field set is disabled', async () => {
  const changes: unknown[] = [];
  const toggle = ToggleField.create({ label: 'Sound', value: 1 });
  const check = CheckboxField.create({ label: 'Distance' });
  const radios = ['day', 'month'].map((value) => RadioField.create({ name: 'by', label: value, value }));
  // The leading arguments are skipped; what remains is the new value and the old one, [0, 1] for a
  // switch that began at 1.
  toggle.addListener('change', (_toggle, _thumb, ...values) => changes.push(values));
  check.addListener('change', (_field, checked) => changes.push(checked));
  for (const radio of radios) radio.addListener('check', ({ value }) => changes.push(value));
  show(toggle, check, ...radios);
  const tapAll = async (): Promise<void> => {
    for (const { el } of [toggle, check, ...radios]) await swipe(middle(el.querySelector('.x-form-label') as Element));
  };
  await tapAll();
  expect(changes).toEqual([[0, 1], true, 'day', 'month']);
  // The radios share the name "by", so choosing "month" clears "day", whose value is then
  // undefined.
  expect(radios.map((radio) => radio.getValue())).toEqual([undefined, 'month']);
  set.disable();
  await tapAll();
  // Still the four entries of the first round: disabling the set reaches the fields in it.
  expect(changes).toHaveLength(4);
});

it('a veto keeps a switch as it was', async () => {
  const changed = vi.fn();
  const toggle = show(ToggleField.create({ listeners: { beforechange: () => false, change: changed } }));
  await userEvent.click(toggle.input);
  // The click flips the native checkbox as well, so both the value and its checked state have to
  // be back at off.
  expect([toggle.getValue(), toggle.input.checked]).toEqual([0, false]);
  expect(changed).not.toHaveBeenCalled();
});
