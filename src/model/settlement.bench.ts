import { bench, describe } from 'vitest';
import { now } from '../base/clock.ts';
import { type ItemRows, makeRandom, TestItem, utc } from './test-item.ts';

/** What an installation of many years holds, and twice that. */
const SIZES = [
  { items: 200, perItem: 100, series: 50 },
  { items: 200, perItem: 200, series: 100 },
];
const HOUR = 3_600_000;
const YEARS = 3 * 365 * 24;
const USERS = [47, 48, 178, 9093, 20411];

for (const { items, perItem, series } of SIZES) {
  describe(`${items * perItem} each of bookings, costs and trips, ${series} series`, () => {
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
      for (let day = 0; day < 31; day++) {
        const from = now() + day * 24 * HOUR;
        busy.bookings.getEntriesBetween(new Date(from), new Date(from + 24 * HOUR));
      }
    });
  });
}

/** Records of three years, the last ones ahead of now; the first bookings repeat daily. */
function makeRows(seed: number, count: number, series: number): ItemRows {
  const random = makeRandom(seed);
  const start = Math.floor(now() / HOUR - YEARS) * HOUR;
  const some = (): number[] => USERS.filter(() => random() < 0.5);
  const times = Array.from({ length: count }, (_, index) => start + Math.floor((index * (YEARS + 200)) / count) * HOUR);
  const bookings = times.map((time, index) => ({
    shareCode: index + 1,
    userCode: 1,
    fromDate: utc(time),
    toDate: utc(time + 2 * HOUR),
    interval: index < series ? 11 : 0,
    timezone: 'Europe/Berlin',
    costsPer: 2,
    split: some(),
    splitReceiver: [47],
    createTime: utc(time),
    modifyTime: utc(time),
  }));
  const costs = times.map((time, index) => ({
    costsCode: index + 1,
    userCode: 1 + Math.floor(random() * 5),
    costType: index % 40 === 20 ? 99 : 1,
    split: some(),
    valuta: utc(time),
    value: Math.round(random() * 10000) / 100,
    movements: random() < 0.3 ? 1 : 0,
    bookings: random() < 0.3 ? 1 : 0,
    createTime: utc(time),
    modifyTime: utc(time),
  }));
  const movements = times.map((time, index) => ({
    movementCode: index + 1,
    userCode: 1,
    split: some(),
    splitReceiver: [47],
    distance: Math.round(random() * 100),
    costsPer: 0.3,
    createTime: utc(time),
    modifyTime: utc(time),
  }));
  return { users: USERS, bookings, costs, movements };
}
