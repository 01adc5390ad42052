/*
 * Shows pickers for periods, times, amounts and colours with a clock that is held, so that the
 * calendar looks the same on any day. A chosen day goes from the calendar to the two date fields
 * and back into the calendar's selection. Clock, view controller, hour format and currencies are
 * shared by the whole page and are set before the components that follow them are created.
 */
import { Button } from '../../src/base/button.ts';
import { holdClock } from '../../src/base/clock.ts';
import { Container } from '../../src/base/container.ts';
import { registerFake } from '../../src/base/testing/registry-fake.ts';
import { getView, openView } from '../../src/base/views.ts';
import { Calendar } from '../../src/components/calendar/calendar.ts';
import { CalendarPickerField } from '../../src/components/calendar/calendar-picker-field.ts';
import { TimePicker } from '../../src/components/calendar/time-picker.ts';
import '../../src/components/color-sheet.ts';
import { CurrencyField } from '../../src/components/currency-field.ts';
import { App } from '../../src/core/app.ts';
import { AppCodes } from '../../src/core/codes.ts';
import '../../src/shell/row-selection.ts';
import { ItemStoreBooking } from '../../src/model/booking-store.ts';
import { FieldSet } from '../../src/toolkit/field-set.ts';
import type { Stage } from '../stage.ts';

/** Days and times, money and colours. `&many` fills the calendar with bookings. */
export default ({ show, log }: Stage): void => {
  // 11 June 2026, 9:41. It has to come first, before a component asks for the time.
  holdClock(day(11, 9, 41));
  // Stands in for the controller: finds the view by its name, creates it with the configuration
  // and shows it. For an unknown name nothing happens.
  registerFake('controllerViews', {
    showView: ({ view, config }) =>
      void getView(view)
        ?.create(config as object)
        .show(),
  });
  const fields = ['From', 'To'].map((label) => CalendarPickerField.create({ label, format: 'd.m.y, H:i' }));
  const calendar = Calendar.create({ height: 313, minDate: day(11) });
  // The one place that sets a period, so that fields and calendar agree.
  const choose = (from: Date, to: Date): void => {
    fields[0]?.setValue(from);
    fields[1]?.setValue(to);
    calendar.setSelection(from, to, true);
  };
  // Looks for "many" anywhere in the query, not just for a parameter of that name.
  const data = location.search.includes('many') ? createMany() : createFew();
  calendar.setStoreConfig({ store: new ItemStoreBooking({ data }) });
  calendar.setActiveCell(day(14));
  calendar.addListener('datepick', (date) => {
    log('datepick', date.toDateString());
    // `setHours` changes `date` itself, and hour 36 runs into the next day. Midnight of 14 June
    // gives 14 June 10:00 to 15 June 12:00. Each `new Date` keeps its own copy, and the log line
    // above must come before the change.
    choose(new Date(date.setHours(10)), new Date(date.setHours(36)));
  });
  // Lies in the gap between two of the few bookings, which end on the 11th and begin on the 16th.
  choose(day(12, 18), day(14, 17));
  show('A period', FieldSet.create({ items: fields }));
  show('Bookings of an item', calendar);

  for (const hourTime12 of [false, true]) {
    // Set before the picker of this round is created; after the loop it stays true.
    App.config.hourTime12 = hourTime12;
    const time = TimePicker.create({ height: 200, width: 171, value: day(14, 17) });
    time.addListener('timeChanged', (value) => void log('timeChanged', JSON.stringify(value)));
    const cls = 'workbench-sheet workbench-surface';
    show(hourTime12 ? 'A clock of two halves' : 'A clock of 24 hours', Container.create({ cls, items: [time] }));
  }

  // The codes 1 and 2 are what the amount field below refers to.
  AppCodes.setCurrencyCodes({
    currencies: [
      { code: 1, symbol: '€', exchange: 1 },
      { code: 2, symbol: 'CHF', exchange: 0.943 },
    ],
  });
  const amount = new CurrencyField({
    currency: 1,
    valueField: {
      centered: true,
      placeHolder: 'Amount',
      currencyExchange: { exchangeCurrency: { displayCurrency: 2 } },
      onValueFieldChange: (value) => log('amount', value),
    },
  });
  amount.setValue(62.4);
  // The amount field isn't added itself; the set gets the components it consists of.
  show('Paid in another currency', FieldSet.create({ items: amount.components }));

  const openColors = (): void => {
    const viewConfig = { title: 'Background colour', callback: (color: string) => log('colour', color) };
    openView('panelSheetColorPicker', viewConfig);
  };
  show('A colour', Button.create({ text: 'Open', handler: openColors }));
};

/**
 * Month 5 is June, as months count from 0. Days outside the month roll over: 34 is 4 July, 0 is 31
 * May.
 */
function day(date: number, hours = 0, minutes = 0): Date {
  return new Date(2026, 5, date, hours, minutes);
}

function createFew(): object[] {
  const long = '<b>Maximiliane</b> von Hohenstein';
  return [
    { shareCode: 1, userCode: 3, driver: 'Tom', fromDate: day(5, 15), toDate: day(7, 20) },
    { shareCode: 2, userCode: 4, driver: 'Ben', fromDate: day(11, 7), toDate: day(11, 14) },
    { shareCode: 3, userCode: 5, driver: 'Anna', fromDate: day(16, 17), toDate: day(18, 20) },
    { shareCode: 4, userCode: 4, driver: 'Ben', fromDate: day(20, 9), toDate: day(23, 12) },
    { shareCode: 5, userCode: 6, driver: long, fromDate: day(25, 8), toDate: day(25, 22) },
    { shareCode: 6, userCode: 3, driver: 'Tom', interval: 11, fromDate: day(34, 8), toDate: day(34, 17) },
  ];
}

/** Five short bookings a day, for a year. */
function createMany(): object[] {
  // Runs from day -100 to day 264, which is 20 February 2026 to 19 February 2027. Index 7 gives
  // day -99 and hour 6 + 2 * 3 = 12, so a booking from 12 to 14; the five of a day begin at 6, 9,
  // 12, 15 and 18.
  return Array.from({ length: 5 * 365 }, (_, index) => {
    const date = Math.floor(index / 5) - 100;
    const hour = 6 + (index % 5) * 3;
    return { shareCode: index, userCode: 3, driver: 'Tom', fromDate: day(date, hour), toDate: day(date, hour + 2) };
  });
}
