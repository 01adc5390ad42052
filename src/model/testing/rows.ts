/*
 * Makes large sets of rows for a test item, in which bookings, costs and movements share one list
 * of times and one random sequence. The same arguments give the same rows as long as the clock
 * stays within the same hour.
 */
import { now } from '../../base/clock.ts';
import { type ItemRows, makeRandom, utc } from './item.ts';

/** What an installation of many years holds, and twice that. */
export const SIZES = [
  { items: 200, perItem: 100, series: 50 },
  { items: 200, perItem: 200, series: 100 },
];
const HOUR = 3_600_000;
const YEARS = 3 * 365 * 24;
export const USERS = [47, 48, 178, 9093, 20411];

/** Records of three years, the last ones ahead of now; the first bookings repeat daily. */
export function makeRows(seed: number, count: number, series: number): ItemRows {
  // An added or removed draw shifts the numbers of the rows built after it.
  const random = makeRandom(seed);
  const start = Math.floor(now() / HOUR - YEARS) * HOUR;
  // Takes five draws per call, and the list may come out empty.
  const some = (): number[] => USERS.filter(() => random() < 0.5);
  // With 200 rows the step is 26480 / 200 = 132.4 hours, so the last one starts at hour 26347, 67
  // hours past the 26280 of three years.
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
