/*
 * Shows the wheel pickers: a sheet with one list, a date sheet with an additional row, and two
 * bare drums for hour and minute placed side by side in a container. The sheets are built when
 * their button is pressed, while the drums are built with the page. What is picked is written to
 * the log.
 */
import { Button } from '../../src/base/button.ts';
import { Container } from '../../src/base/container.ts';
import { DatePicker } from '../../src/toolkit/date-picker.ts';
import { Picker } from '../../src/toolkit/picker.ts';
import { Slot } from '../../src/toolkit/picker-slot.ts';
import { TextSpacer } from '../../src/toolkit/text-spacer.ts';
import { Pickerslot } from '../../src/toolkit/wheel-slot.ts';
import type { Stage } from '../stage.ts';

/**
 * Pairs of value and text: numbers(24) runs from [0, '00'] to [23, '23']. The value stays a
 * number, so the preset 17 and 0 below match by number and not by padded text.
 */
const numbers = (count: number): [number, string][] =>
  Array.from({ length: count }, (_, value) => [value, String(value).padStart(2, '0')]);

export default ({ show, log }: Stage) => {
  // Takes a function and not a picker, because both pickers are destroyed on hide and a second
  // press needs a new one.
  const open = (caption: string, create: () => Picker | DatePicker): void => {
    const button = Button.create({ text: 'Open', handler: () => void create().show() });
    show(caption, button);
  };
  open('One list', () =>
    Picker.create({
      slots: [
        Slot.create({
          name: 'repeat',
          data: [
            'Never',
            'Every day',
            'Every week',
            'Every second week with a very long name <b>of its own</b>',
            'Every month',
          ],
          value: 'Every week',
        }),
      ],
      destroyOnHide: true,
      listeners: {
        pick: (_picker, value) => log('pick', JSON.stringify(value)),
        change: (_picker, value, row) => log('change', JSON.stringify(value), row),
      },
    }),
  );
  open('A day, with a further row', () =>
    DatePicker.create({
      value: new Date(2028, 0, 31),
      yearFrom: 2026,
      yearTo: 2036,
      viewConfig: { buttons: [{ id: 'withoutEnd', text: 'No end' }] },
      // Months count from zero, so the limit is 1 June 2026: 31 May gives false, 1 June gives
      // true. The wheels start in 2026 and so offer earlier days too. The further row is let
      // through before the date is compared.
      beforePick: (_picker, value, row) => row === 'withoutEnd' || value >= new Date(2026, 5, 1),
      destroyOnHide: true,
      listeners: { change: (_picker, value, row) => log('change', value.toDateString(), row) },
    }),
  );
  const slot = {
    slotHeight: 40,
    flex: 5,
    listeners: { slotpick: (_: unknown, value: unknown) => log('slotpick', value) },
  };
  show(
    'Drums without ends',
    Container.create({
      layout: { type: 'horizontal' },
      height: 200,
      items: [
        Pickerslot.create({ ...slot, name: 'hour', align: 'right', data: numbers(24), value: 17 }),
        Pickerslot.create({ ...slot, name: 'minute', align: 'left', data: numbers(60), value: 0 }),
      ],
    }),
  );
  show('A word between two lines', TextSpacer.create({ text: 'or' }));
};
