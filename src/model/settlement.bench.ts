/*
 * Measures how long items take to load their rows and to answer questions about their bookings,
 * for each of the `SIZES`. The shared items are built while the benchmarks are declared, so
 * building them isn't part of the measured time.
 */
import { bench, describe } from 'vitest';
import { now } from '../base/clock.ts';
import { TestItem } from './testing/item.ts';
import { makeRows, SIZES } from './testing/rows.ts';

const HOUR = 3_600_000;

for (const { items, perItem, series } of SIZES) {
  describe(`${items * perItem} each of bookings, costs and trips, ${series} series`, () => {
    // One series each for the first `series` items, none for the others; `busy` below has a tenth
    // of that number in a single item.
    const rows = Array.from({ length: items }, (_, index) => makeRows(index, perItem, index < series ? 1 : 0));
    const household = rows.map((row) => new TestItem(row));
    const busy = new TestItem(makeRows(1, perItem, series / 10));

    bench(
      'load everything',
      () => {
        for (const row of rows) new TestItem(row).getBookingsPerPersonAsObject();
      },
      { iterations: 5, warmupIterations: 2 },
    );
    bench('one booking changed', () => {
      household[0]!.load({ bookings: rows[0]!.bookings });
    });
    bench('one booking changed in an item with a tenth of all series', () => {
      busy.load({ bookings: makeRows(1, perItem, series / 10).bookings });
    });
    bench('the next or running booking of every item', () => {
      for (const item of household) item.bookings.getFirstBooking();
    });
    bench('a month of the calendar, day by day', () => {
      // The 31 spans of 24 hours follow one another from the present moment on, not from midnight.
      for (let day = 0; day < 31; day++) {
        const from = now() + day * 24 * HOUR;
        busy.bookings.getEntriesBetween(new Date(from), new Date(from + 24 * HOUR));
      }
    });
  });
}
