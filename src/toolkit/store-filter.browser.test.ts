/*
 * Checks which rows of a small list pass as filters change, first through direct calls and then
 * through the dialog. The dialog is never drawn: `showMessages` is a mock that records what would
 * be shown, and the second test takes the fields and the button from that record and works them by
 * hand.
 */
import { beforeAll, expect, it, vi } from 'vitest';
import { registerFake } from '../base/testing/registry-fake.ts';
import { AppRes } from '../core/texts.ts';
import { CheckboxField } from './checkbox.ts';
import { DoubleSlider } from './double-slider.ts';
import { FieldSet } from './field-set.ts';
import { StoreFilter } from './store-filter.ts';

interface Place {
  name: string;
  activities?: number;
  isPublic?: number;
}

/**
 * The gaps matter: Mia has no `activities` and Flat no `isPublic`.
 */
const data: Place[] = [
  { name: 'Van', activities: 3, isPublic: 1 },
  { name: 'Boat', activities: 12, isPublic: 0 },
  { name: 'Flat', activities: 7 },
  { name: 'Mia', isPublic: 2 },
];
const showMessages = vi.fn();

beforeAll(() => {
  AppRes.load({ lang: { filter: 'Filter' }, langCode: 1, version: '1' });
  registerFake('controllerInstructions', { showMessages });
});

function create(onChange = () => {}) {
  const filter = new StoreFilter<Place>({
    data,
    onChange,
    title: 'Places',
    filterConfig: {
      range: { type: 'range', label: 'Activity', field: 'activities', from: 0 },
      public: { type: 'boolean', label: 'Only public', field: 'isPublic', value: false },
      people: { type: 'boolean', value: true, filter: ({ activities }, { value }) => Boolean(value) || !!activities },
    },
  });
  return { filter, names: () => filter.items.map(({ name }) => name) };
}

it('keeps the rows that pass every filter, in their order', () => {
  const onChange = vi.fn();
  const { filter, names } = create(onChange);
  expect(names()).toEqual(['Van', 'Boat', 'Flat', 'Mia']);
  // Both ends come from the data, where Boat has the most activities.
  expect(filter.filterConfig.range).toMatchObject({ max: 12, to: 12 });
  expect(onChange).not.toHaveBeenCalled();
  filter.applyFilter('range', { from: 5, to: 12 });
  // Van has only 3. Mia stays, because a row without the field is not out of range.
  expect(names()).toEqual(['Boat', 'Flat', 'Mia']);
  filter.applyFilter('people', { value: false });
  expect(names()).toEqual(['Boat', 'Flat']);
  filter.applyFilter('public', { value: true });
  // Boat has 0 and Flat nothing, and both count as not public.
  expect(names()).toEqual([]);
  filter.filterExternal(({ name }) => name.length === 3);
  expect(names()).toEqual(['Van', 'Mia']);
  // Three calls of `applyFilter` and one of `filterExternal`; the filtering in the constructor is
  // silent.
  expect(onChange).toHaveBeenCalledTimes(4);
});

it('filters when the button of the dialog is pressed, not before', () => {
  const { filter, names } = create();
  filter.showFilterOptions();
  const { items, buttonConfig } = showMessages.mock.lastCall?.[0].messages ?? {};
  const [fields] = items as [FieldSet];
  expect(fields).toBeInstanceOf(FieldSet);
  // `people` has no label and so no field here.
  const [slider, tick] = fields.items as [DoubleSlider, CheckboxField];
  expect([slider.constructor, tick.constructor]).toEqual([DoubleSlider, CheckboxField]);
  tick.setChecked(true);
  slider.fireEvent('dragend', slider, slider.getThumb(0), [0, 5]);
  expect(names()).toHaveLength(4);
  buttonConfig.callback();
  // Van's 3 lies between 0 and 5, Mia has no number to fail by, and both are public.
  expect(names()).toEqual(['Van', 'Mia']);
});
