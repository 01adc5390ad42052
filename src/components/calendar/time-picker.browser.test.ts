/*
 * Checks in a browser what the wheels of the time picker show and what it returns, read from the
 * entries marked as selected. The clock setting is shared through the App config, so a test
 * changes it before it creates a picker, and the clean-up puts it back.
 */
import { afterEach, beforeAll, expect, it } from 'vitest';
import { userEvent } from 'vitest/browser';
import { App } from '../../core/app.ts';
import { AppRes } from '../../core/texts.ts';
import { TimePicker } from './time-picker.ts';

let picker: TimePicker;

beforeAll(() => AppRes.load({ lang: {}, langCode: 1, version: '1' }));
afterEach(() => {
  picker.destroy();
  App.config.hourTime12 = false;
});

it.each([
  ['7:30', false, ['07', '30'], { hour: 7, minute: 30 }],
  ['19:05', false, ['19', '05'], { hour: 19, minute: 5 }],
  ['0:15', true, ['12', '15', 'AM'], { hour: 12, minute: 15, amPM: 'AM' }],
  ['12:00', true, ['12', '00', 'PM'], { hour: 12, minute: 0, amPM: 'PM' }],
  ['13:05', true, ['1', '05', 'PM'], { hour: 1, minute: 5, amPM: 'PM' }],
])('shows %s on a clock of two halves: %s', (time, hourTime12, shown, value) => {
  // Must come before the picker is created, which reads the setting once into a field.
  App.config.hourTime12 = hourTime12;
  picker = TimePicker.create({ value: new Date(`2026-06-11T${time.padStart(5, '0')}`) });
  const read = (): unknown[] => [...picker.el.querySelectorAll('[aria-selected=true]')].map((el) => el.textContent);
  expect(read()).toEqual(shown);
  expect(picker.getValue()).toEqual(value);
  // Turns the wheels away from the date's time, so that the next check proves that the text was
  // read too.
  picker.setValue({ hour: 3, minute: 40, amPM: 'AM' });
  picker.setValue(time);
  expect(read()).toEqual(shown);
});

it('shows all digits beside AM and PM on a narrow phone', () => {
  App.config.hourTime12 = true;
  picker = TimePicker.create({ value: '12:00', width: 140 });
  picker.render(document.body);
  const cut = [...picker.el.querySelectorAll('.ux-picker-item')].filter((el) => el.scrollWidth > el.clientWidth);
  expect(cut.map((el) => el.textContent)).toEqual([]);
});

it('tells the whole time when one wheel is turned, and keeps a wheel without the wanted entry', async () => {
  const times: unknown[] = [];
  picker = TimePicker.create({
    value: '23:55',
    minuteScale: 5,
    listeners: { timeChanged: (time) => times.push(time) },
  });
  picker.render(document.body);
  // Steps of 5 have no 7, so the minute stays at 55 while the hour is set.
  picker.setValue({ hour: 23, minute: 7 });
  await userEvent.tab();
  await userEvent.keyboard('{ArrowDown}');
  await userEvent.tab();
  await userEvent.keyboard('{ArrowDown}');
  // Both wheels run round from their last entry to the first, and the minute passing 55 adds
  // nothing to the hour.
  expect(times).toEqual([
    { hour: 0, minute: 55 },
    { hour: 0, minute: 0 },
  ]);
});
