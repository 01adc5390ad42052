import { expect, it } from 'vitest';
import { CalendarPickerField } from './calendar-picker-field.ts';

it('shows the last day of a period that ends at midnight', () => {
  const changes: unknown[] = [];
  const field = CalendarPickerField.create({ text: 'until', format: 'd.m.Y', hasTimePicker: false });
  field.addListener('change', (_field, date) => changes.push(date));
  const shown = (): unknown => field.el.querySelector('.value')?.textContent;
  const end = new Date(2024, 2, 1);
  field.setValue(end);
  expect([shown(), field.getValue()]).toEqual(['until 29.02.2024', end]);
  field.setValue(new Date(2024, 2, 1, 10));
  expect(shown(), 'booked by the hour').toBe('until 01.03.2024');
  field.setValue('tomorrow');
  expect([shown(), field.getValue()]).toEqual(['until', null]);
  expect(changes).toEqual([end, expect.any(Date), null]);
  field.destroy();
});
