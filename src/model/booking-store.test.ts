/*
 * Loads small sets of bookings into an ItemStoreBooking while the clock stands still at 15 June
 * 2024, 12:00 in Berlin, and compares what the store answers with short texts. Rows pass from
 * booking() into the store, which turns them into records and adds the occurrences of series up to
 * the held time. The answers come back through written() and writeAll() as texts such as "1: 20
 * 08:00 - 20 10:00". Zone and clock are shared by the whole process, so they are set before each
 * test and given back after it. Nearly all expected values hang on that one moment: moving it
 * changes which occurrences exist, run or are over.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { holdClock } from '../base/clock.ts';
import { formatDate } from '../core/dates.ts';
import type { ModelShares } from './booking.ts';
import { ItemStoreBooking } from './booking-store.ts';

// The zone has to be stubbed before at() is called, because at() reads its text by the clock of
// the device. With Berlin in place 12:00 is 10:00 UTC; the other way round the held moment would
// depend on the machine.
beforeEach(() => {
  vi.stubEnv('TZ', 'Europe/Berlin');
  holdClock(at('15 12:00'));
});
afterEach(() => {
  vi.unstubAllEnvs();
  holdClock();
});

/**
 * DAILY and WEEKLY go into the interval of a booking, BLOCKED and RESET into its bookingType.
 */
const DAILY = 11;
const WEEKLY = 12;
const BLOCKED = 1;
const RESET = 99;

/** A day of June 2024, whose 15th is a Saturday, and a time, as the service writes them. */
const june = (text: string): string => `2024-06-${text}`;
/**
 * With a T and without a zone the text is read as local time, so the result follows the stubbed
 * TZ.
 */
const at = (text: string): Date => new Date(june(text).replace(' ', 'T'));

/**
 * The extra data is spread last and wins over the defaults. Tests with dates outside June rely on
 * that: they pass empty texts here and put their own fromDate and toDate into data.
 */
function booking(shareCode: number, from: string, to: string, data: object = {}): object {
  return { shareCode, userCode: 1, fromDate: june(from), toDate: june(to), ...data };
}

/**
 * Month and year are left out, so two dates a month apart read the same. That does no harm as long
 * as the expected dates lie within one June.
 */
const written = ({ data }: ModelShares): string =>
  `${formatDate(data.fromDate as Date, 'd H:i')} - ${formatDate(data.toDate as Date, 'd H:i')}`;
/**
 * What isn't a list is passed through, so that the true or false of getEntriesBetween can be
 * compared in the same way as found bookings.
 */
const writeAll = (records: unknown): unknown =>
  Array.isArray(records) ? records.map((record) => `${record.data.shareCode}: ${written(record)}`) : records;

describe('the occurrences of a series', () => {
  // The stored booking of the 10th is followed by six occurrences: five that have begun, on the
  // 11th to the 15th, and the next one on the 16th. Only the stored one lacks isGhost, and rawData
  // still holds just that record. At 12:00 the one of the 15th is running, so it is the first
  // booking.
  test('stand in the store up to now, with the next one', () => {
    const store = new ItemStoreBooking({ data: [booking(1, '10 08:00', '10 18:00', { interval: DAILY })] });
    expect(store.items.map(written)).toEqual([10, 11, 12, 13, 14, 15, 16].map((day) => `${day} 08:00 - ${day} 18:00`));
    expect(store.items.map(({ data }) => data.isGhost)).toEqual([undefined, ...Array(6).fill(true)]);
    expect(store.rawData).toHaveLength(1);
    expect(written(store.getFirstBooking() as ModelShares)).toBe('15 08:00 - 15 18:00');
    expect(store.getBooking('1')).toBe(store.rawData[0]);
  });

  // Series 1 starts at 12:00, exactly the held time. That counts as begun, so the 16th is added as
  // the next one. Series 2 ends at midnight before the 15th, so the 14th is its last day and no
  // next one follows.
  test('include one that starts exactly now, and none from the end of the series on', () => {
    const data = [
      booking(1, '13 12:00', '13 13:00', { interval: DAILY }),
      booking(2, '13 09:00', '13 10:00', { interval: DAILY, interval_end: june('15 00:00') }),
    ];
    // The store itself is spread here, not its items, which also covers its iterator. Records
    // stand in the order of their ends, which the binary search in firstNotOver depends on.
    expect(writeAll([...new ItemStoreBooking({ data })])).toEqual([
      '2: 13 09:00 - 13 10:00',
      '1: 13 12:00 - 13 13:00',
      '2: 14 09:00 - 14 10:00',
      '1: 14 12:00 - 14 13:00',
      '1: 15 12:00 - 15 13:00',
      '1: 16 12:00 - 16 13:00',
    ]);
  });

  test('are found by a time, and without a later one it is the last', () => {
    const data = [
      booking(1, '03 08:00', '03 18:00', { interval: WEEKLY, interval_end: june('15 00:00') }),
      booking(2, '20 08:00', '20 18:00'),
    ];
    const store = new ItemStoreBooking({ data });
    // At 17:59 the occurrence of the 3rd still runs. At 18:00 it is over and the 10th comes next.
    // On the 12th nothing follows, since the 17th lies behind the end of the series, so the last
    // occurrence is taken from the items.
    const days = ['03 17:59', '03 18:00', '12 00:00'].map((time) => store.getBookingAt(1, at(time))!);
    expect(days.map(written)).toEqual(['03 08:00 - 03 18:00', '10 08:00 - 10 18:00', '10 08:00 - 10 18:00']);
    // Even the time on the 3rd, which is that of the stored booking, comes back as an occurrence
    // and not as the stored record.
    expect(days.every(({ data }) => data.isGhost)).toBe(true);
    // A booking that doesn't repeat is returned whatever the date, here eight days after it.
    expect(store.getBookingAt(2, at('28 00:00'))).toBe(store.getBooking(2));
  });

  // One closeTime is stored for the whole series. The occurrences of the 13th and 14th are over
  // and count as closed, while that of the 15th still runs and that of the 16th hasn't begun.
  test('are closed only when they are over', () => {
    const closed = { interval: DAILY, closeTime: june('12 18:00'), createTime: june('01 00:00') };
    const store = new ItemStoreBooking({ data: [booking(1, '13 08:00', '13 18:00', closed)] });
    expect(store.items.map((record) => record.isClosed())).toEqual([true, true, false, false]);
    expect(store.getFirstBooking()?.isRunning()).toBe(true);
    // What the second one costs belongs to the time in which it ended.
    expect(store.items[1]?.data.createTime).toEqual(at('14 18:00'));
  });
});

describe('sums the booked hours', () => {
  const sums = (data: object[]) => new ItemStoreBooking({ data }).getBookingsPerPersonAsObject();

  // A reset parts the periods at its end, here the 11th at 12:00, and a booking belongs to the
  // period in which it ends. Booking 1 has 6 hours at 2 each, so its three members get 2 hours and
  // costs of 4 apiece. The blocked time counts nowhere.
  test('by period and member', () => {
    const result = sums([
      booking(1, '10 08:00', '10 14:00', { split: [1, 2, 3], costsPer: 2 }),
      booking(2, '10 15:00', '10 16:00', { bookingType: BLOCKED }),
      booking(3, '11 00:00', '11 12:00', { bookingType: RESET }),
      // It ends when the reset does, so it belongs to what comes after.
      booking(4, '11 11:00', '11 12:00', { split: [2] }),
      booking(5, '15 11:00', '15 13:00', { split: [1] }),
    ]);
    // The first period begins where its first booking ends, at 14:00, and not where that starts.
    // The newest one is open and has no end.
    expect(result.periods.map(({ from, to }) => [from, to])).toEqual([
      [at('10 14:00'), at('11 12:00')],
      [at('11 12:00'), undefined],
    ]);
    const [first, second] = result.periods.map(({ object }) => object);
    expect(first).toMatchObject({
      totalAllUsers: 6,
      totalAllUsersCosts: 12,
      users: { 3: { total: 2, totalCosts: 4 } },
    });
    expect(writeAll(first?.bookings)).toEqual(['1: 10 08:00 - 10 14:00']);
    // Booking 5 is still running: it is listed in the period, but its hours aren't counted yet.
    // That leaves the one hour of booking 4, which costs nothing without costsPer, and no entry
    // for member 1.
    expect(second).toMatchObject({ totalAllUsers: 1, users: { 2: { total: 1, totalCosts: 0 } } });
    expect(writeAll(second?.bookings)).toEqual(['4: 11 11:00 - 11 12:00', '5: 15 11:00 - 15 13:00']);
    expect(Object.keys(second?.users ?? {})).toEqual(['2']);
  });

  // The reset falls into the first occurrence, which isn't cut: it ends at 18:00, after the reset,
  // and counts in full. With the 14th that makes 20 hours. The 15th, still running, and the 16th
  // are listed without being counted.
  test('with every occurrence of a series, also when a reset stands before the first one', () => {
    const result = sums([
      booking(1, '13 08:00', '13 18:00', { interval: DAILY }),
      booking(2, '13 12:00', '13 12:00', { bookingType: RESET }),
    ]);
    expect(result.getNewest().totalAllUsers).toBe(20);
    expect(writeAll(result.getNewest().bookings)).toEqual([
      '1: 13 08:00 - 13 18:00',
      '1: 14 08:00 - 14 18:00',
      '1: 15 08:00 - 15 18:00',
      '1: 16 08:00 - 16 18:00',
    ]);
  });

  test('once and for all: a later load changes nothing in them', () => {
    const store = new ItemStoreBooking({ data: [booking(1, '14 08:00', '14 18:00', { interval: DAILY })] });
    const { bookings } = store.getBookingsPerPersonAsObject().getNewest();
    // Asked for before the load but read after it. The sums fetch their records through a callback
    // bound to the AllBookings of this moment; a load puts a new one in its place, so the old
    // result must keep its bookings.
    const later = store.getBookingsPerPersonAsObject();
    store.updateData([booking(2, '12 08:00', '12 18:00')]);
    expect(writeAll(later.getNewest().bookings)).toEqual(writeAll(bookings));
  });

  // The nights of series 1 last 6 hours by the clock, but 7 when winter time begins and 5 when
  // summer time does. Series 2 starts at 02:30, a time that comes twice in the one night and not
  // at all in the other.
  test('counted for what costs follow from, also when the clock changes in the night', () => {
    vi.stubEnv('TZ', 'Europe/Berlin');
    const price = { costsPer: 1, split: [1], splitReceiver: [2], closeTime: june('01 00:00') };
    const night = { ...booking(1, '', ''), ...price, interval: DAILY, timezone: 'Europe/Berlin' };
    const data = [
      { ...night, fromDate: '2023-09-01 23:00', toDate: '2023-09-02 05:00' },
      { ...night, shareCode: 2, interval: WEEKLY, fromDate: '2023-10-01 02:30', toDate: '2023-10-01 12:00' },
    ];
    const store = new ItemStoreBooking({ data });
    // This is 01:00 in Berlin, an hour before the clock is put forward. The night from the 30th to
    // the 31st therefore ends after the reset and belongs to the second sum.
    const reset = Date.parse('2024-03-31T00:00Z');
    // Adds up hours before and after the reset, by the end of each record. It is used on the
    // occurrences one by one and on the summed records, where few records must yield the hours of
    // many.
    const sumUp = (records: readonly ModelShares[]): number[] => {
      const sums = [0, 0];
      for (const record of records) sums[Number(record.data.toDate) < reset ? 0 : 1]! += record.getDurationInHours();
      return sums;
    };
    const summed = store.getSummedBookings([reset]);
    expect(sumUp(summed)).toEqual(sumUp(store.items));
    // Without this the comparison above would also pass if the store handed out a record for each
    // of the nearly 300 nights.
    expect(summed.length).toBeLessThan(10);
  });

  // Both parts have two occurrences of one hour that are over, so 4 hours are counted. Only the
  // first part has a closeTime, so just its two hours cost something: 2 times 2 is 4.
  test('which cost nothing where a series went on while the item was locked', () => {
    const part = { interval: DAILY, split: [1], costsPer: 2 };
    const result = sums([
      booking(1, '11 08:00', '11 09:00', { ...part, interval_end: june('13 00:00'), closeTime: june('11 09:00') }),
      booking(2, '13 08:00', '13 09:00', { ...part, interval_end: june('15 00:00') }),
    ]);
    expect(result.getNewest()).toMatchObject({ totalAllUsersCosts: 4, users: { 1: { total: 4, totalCosts: 4 } } });
  });

  // Without a member or a split the 10 hours still go into the total, but there is nobody to make
  // an entry for.
  test('also of somebody whom nobody may know', () => {
    const hidden = booking(1, '14 08:00', '14 18:00', { userCode: 0, split: null, splitReceiver: null });
    expect(sums([hidden]).getNewest()).toMatchObject({ totalAllUsers: 10, users: {} });
  });

  // The period starts at the held time because there is no booking to take a start from. toEqual
  // treats an undefined end like a missing one.
  test('of nothing: one open period from now on', () => {
    expect(sums([]).periods).toEqual([
      { from: at('15 12:00'), object: { bookings: [], totalAllUsers: 0, totalAllUsersCosts: 0, users: {} } },
    ]);
  });
});

// Midnight in New York is 04:00 UTC in summer and 05:00 UTC in winter, hence the differing hours
// in these rows. The series covers the 9th to the 12th of March, and the reset stands half an hour
// after New York's 10th has ended, so two days lie on either side of it.
test('whole days are the same days for everybody, and cost everybody the same', () => {
  const price = { costsPer: 1, split: [1], splitReceiver: [2], timezone: 'America/New_York' };
  const data = [
    booking(1, '', '', { ...price, fromDate: '2024-06-18 04:00 UTC TZ', toDate: '2024-06-20 04:00 UTC TZ' }),
    // The night in which the clocks of New York change, three weeks before those of Berlin
    booking(2, '', '', {
      ...price,
      interval: DAILY,
      fromDate: '2024-03-09 05:00 UTC TZ',
      toDate: '2024-03-10 05:00 UTC TZ',
      interval_end: '2024-03-13 04:00 UTC TZ',
    }),
    booking(3, '', '', { bookingType: RESET, fromDate: '2024-03-11 04:30 UTC TZ', toDate: '2024-03-11 04:30 UTC TZ' }),
  ];
  // hasWholeDays must be set before updateData, which reads it while it loads. Data given to the
  // constructor would be loaded too early. The rows are plain objects, so each store makes records
  // of its own from them.
  const [shown, real] = [true, false].map((hasWholeDays) => {
    const store = new ItemStoreBooking();
    store.hasWholeDays = hasWholeDays;
    store.updateData(data);
    return store;
  }) as [ItemStoreBooking, ItemStoreBooking];
  expect(written(shown.getBooking(1)!)).toBe('18 00:00 - 20 00:00');
  // The booking ends at midnight as shown here, so the 20th is free. By its real time it would
  // reach to 06:00 in Berlin and stand in the way.
  expect(shown.checkAvailability(0, at('20 00:00'), at('21 00:00')).blocked).toEqual([]);
  expect(shown.getBookingsPerPersonAsObject().periods.map(({ object }) => object.totalAllUsers)).toEqual([48, 48]);
  // The 10th of March had only 23 hours in New York, yet it counts as a full day here too: 2 times
  // 24 on either side.
  expect(real.getBookingsPerPersonAsObject().periods.map(({ object }) => object.totalAllUsers)).toEqual([48, 48]);
});

describe('says what stands in the way of a period', () => {
  const daily = booking(1, '03 08:00', '03 10:00', { interval: DAILY });

  // Each row holds a name, the stored bookings, the wanted period as interval, start, end and
  // optional end of the series, then what is blocked and what is left free. When nothing is in the
  // way the free list is empty, too. For a wanted series only its first time is divided into free
  // parts: a conflict on the 27th leaves the 20th free as a whole.
  test.each<[string, object[], [number, string, string, string?], unknown, unknown]>([
    ['nothing', [booking(1, '20 08:00', '20 10:00')], [0, '20 10:00', '20 12:00'], [], []],
    [
      'a short booking within a long one: none of that is free',
      [booking(1, '20 08:00', '20 16:00'), booking(2, '20 09:00', '20 10:00')],
      [0, '20 07:00', '20 18:00'],
      ['1: 20 08:00 - 20 16:00', '2: 20 09:00 - 20 10:00'],
      ['0: 20 07:00 - 20 08:00', '0: 20 16:00 - 20 18:00'],
    ],
    [
      'a series on each of its days',
      [daily],
      [0, '20 09:00', '21 09:00'],
      ['1: 20 08:00 - 20 10:00', '1: 21 08:00 - 21 10:00'],
      ['0: 20 10:00 - 21 08:00'],
    ],
    ['not a reset', [booking(1, '20 12:00', '20 12:00', { bookingType: RESET })], [0, '20 11:00', '20 13:00'], [], []],
    [
      'not a series that is over',
      [booking(1, '03 08:00', '03 10:00', { interval: DAILY, interval_end: june('20 00:00') })],
      [0, '20 07:00', '20 11:00'],
      [],
      [],
    ],
    [
      'a daily series, on the morning after a weekly night',
      [daily],
      [WEEKLY, '19 22:00', '20 09:00'],
      ['1: 20 08:00 - 20 10:00'],
      ['0: 19 22:00 - 20 08:00'],
    ],
    ['not a series at other hours', [daily], [DAILY, '20 10:00', '21 08:00'], [], []],
    [
      'not a weekly series on another day',
      [booking(1, '04 08:00', '04 10:00', { interval: WEEKLY })],
      [WEEKLY, '20 08:00', '20 10:00'],
      [],
      [],
    ],
    [
      'a later week of the wanted series',
      [booking(1, '27 09:00', '27 11:00')],
      [WEEKLY, '20 08:00', '20 10:00'],
      ['1: 27 09:00 - 27 11:00'],
      ['0: 20 08:00 - 20 10:00'],
    ],
    [
      'not after the end of the wanted series',
      [booking(1, '27 09:00', '27 11:00')],
      [WEEKLY, '20 08:00', '20 10:00', '27 00:00'],
      [],
      [],
    ],
    [
      'the last night of the wanted series',
      [booking(1, '21 02:00', '21 03:00')],
      [DAILY, '19 22:00', '20 06:00', '21 00:00'],
      ['1: 21 02:00 - 21 03:00'],
      ['0: 19 22:00 - 20 06:00'],
    ],
  ])('%s', (_, data, [interval, from, to, end], blocked, free) => {
    const store = new ItemStoreBooking({ data });
    // The last argument asks for all occurrences in the way instead of the first one of each
    // series. Free parts come back with the share code 0.
    const result = store.checkAvailability(interval, at(from), at(to), end ? at(end) : undefined, undefined, true);
    expect(writeAll(result.blocked)).toEqual(blocked);
    expect(writeAll(result.free)).toEqual(free);
  });

  // The ignored code is a text while the stored one is a number; they must still match. The end is
  // null here, which checkAvailability turns into undefined, so the wanted series has no end.
  test('not the booking that is changed; of a series the first time in the way, unless all are asked for', () => {
    const store = new ItemStoreBooking({ data: [daily] });
    const check = (ignored?: string) => store.checkAvailability(0, at('20 09:00'), at('20 12:00'), null, ignored);
    expect(check('1').blocked).toEqual([]);
    expect(writeAll(check().blocked)).toEqual(['1: 20 08:00 - 20 10:00']);
    const weekly = store.checkAvailability(WEEKLY, at('19 22:00'), at('20 09:00'), null).blocked;
    expect(writeAll(weekly)).toEqual(['1: 20 08:00 - 20 10:00']);
    // This booking repeats on Thursdays. A daily series wanted from Tuesday, the 18th, first meets
    // it on the 20th, so the answer is that occurrence and not the stored one of the 6th.
    const nightly = new ItemStoreBooking({ data: [booking(1, '06 09:00', '06 10:00', { interval: WEEKLY })] });
    const daily2 = nightly.checkAvailability(DAILY, at('18 09:00'), at('18 10:00'), null).blocked;
    expect(writeAll(daily2)).toEqual(['1: 20 09:00 - 20 10:00']);
    expect(writeAll(check().free)).toEqual(['0: 20 10:00 - 20 12:00']);
  });

  // Bookings 1 and 2 are parts of one series with a gap on the 20th. Booking 4 shares their
  // createTime but not their seriesCode, so it doesn't count as a part.
  test('not what a series goes on as after a gap, as long as that moves along', () => {
    const part = { interval: DAILY, seriesCode: 1, createTime: june('01 00:00:00') };
    const data = [
      booking(1, '16 08:00', '16 10:00', { ...part, interval_end: june('20 00:00') }),
      booking(2, '21 08:00', '21 10:00', part),
      booking(3, '25 10:00', '25 11:00'),
      booking(4, '17 12:00', '17 13:00', { ...part, seriesCode: 4 }),
    ];
    const store = new ItemStoreBooking({ data });
    const opened = store.getBooking(1)!;
    const find = (change: object) => store.findInTheWay(opened.copy(change), opened).map(({ data }) => data.shareCode);
    const late = { fromDate: at('16 09:00'), toDate: at('16 11:00') };
    // From 09:00 to 11:00 on the 16th to the 19th nothing is met, as booking 4 starts at 12:00.
    expect(find(late)).toEqual([]);
    // Without an end the series runs on into booking 2 on the 21st and booking 3 on the 25th. As
    // interval_end differs now, the further part no longer moves along and is reported like any
    // other booking.
    expect(find({ ...late, interval_end: undefined })).toEqual([2, 3]);
    expect(find({ toDate: at('16 13:00') }), 'another series that was made in the same second').toEqual([4]);
  });

  // When the clock is put forward, 02:30 doesn't exist, and moved to a real time it could seem to
  // fall into the hour from 03:00. By the clock the one series ends at 03:00, just when the other
  // starts, and touching isn't meeting.
  test('two series by one clock that never meet, not even in the night of the clock change', () => {
    const data = [booking(1, '03 02:30', '03 03:00', { interval: DAILY, timezone: 'Europe/Berlin' })];
    const store = new ItemStoreBooking({ data });
    expect(store.checkAvailability(DAILY, at('20 03:00'), at('20 04:00')).blocked).toEqual([]);
  });

  test('a series by another clock that meets only while one of them has summer time', () => {
    // 14:00 to 15:00 in Berlin most of the year, 13:00 to 14:00 for three weeks in March
    const newYork = { interval: DAILY, timezone: 'America/New_York' };
    // In June this is 08:00 to 09:00 in New York, six hours behind Berlin. The wanted hour from
    // 13:00 only touches it then and is met when the two are five hours apart. The period from
    // 11:00 to 13:00 just touches it even at that time.
    const store = new ItemStoreBooking({ data: [booking(1, '03 14:00', '03 15:00', newYork)] });
    expect(store.checkAvailability(DAILY, at('20 13:00'), at('20 14:00')).blocked).toHaveLength(1);
    expect(store.checkAvailability(DAILY, at('20 11:00'), at('20 13:00')).blocked).toEqual([]);
  });
});

// A walk through every day up to the year 9999 would visit nearly three million occurrences. Since
// not all are asked for, the first one in the way is enough.
test('what is in the way of centuries is found without going through all days', () => {
  const store = new ItemStoreBooking({ data: [booking(1, '13 08:00', '13 18:00', { interval: DAILY })] });
  const { blocked } = store.checkAvailability(0, at('20 12:00'), new Date('9999-01-01'));
  expect(writeAll(blocked)).toEqual(['1: 20 08:00 - 20 18:00']);
});

// The weekly booking falls on the 11th, 18th and 25th, and ends before it would come again. An
// answer of true means that something comes later, false that nothing does.
test('lists the entries of some days, or tells whether more are to come', () => {
  const store = new ItemStoreBooking({
    data: [
      booking(1, '14 08:00', '15 18:00', { bookingType: BLOCKED }),
      booking(2, '11 10:00', '11 13:00', { interval: WEEKLY, interval_end: june('26 00:00') }),
      booking(3, '18 09:00', '18 09:30'),
    ],
  });
  const ask = (from: string | undefined, to: string, filter?: (record: ModelShares) => boolean): unknown =>
    writeAll(store.getEntriesBetween(from ? at(from) : undefined, at(to), filter));
  const isBlocked = ({ data }: ModelShares): boolean => data.bookingType === BLOCKED;

  expect(ask(undefined, '15 12:00')).toEqual(['1: 14 08:00 - 15 18:00']);
  // With the blocked time filtered out nothing runs at noon, but a series passes the filter, and
  // that alone makes the answer true.
  expect(ask(undefined, '15 12:00', (record) => !isBlocked(record))).toBe(true);
  // Booking 1 started before the span and is left out although it still runs. The rest is ordered
  // by start, singles and occurrences of series together.
  expect(ask('15 12:00', '19 00:00')).toEqual(['3: 18 09:00 - 18 09:30', '2: 18 10:00 - 18 13:00']);
  expect(ask('15 12:00', '16 00:00')).toBe(true);
  expect(ask('15 12:00', '16 00:00', isBlocked)).toBe(false);
  expect(ask('26 12:00', '27 00:00')).toBe(false);
});

// Member 2 is stored once as a text and once as a number, and both must be found by the number.
// Booking 3 repeats, so it never appears among the finished ones, though its first time is over.
test('finds the bookings that are over, and those to come, of one member or of all', () => {
  const store = new ItemStoreBooking({
    data: [
      booking(1, '10 08:00', '10 09:00', { closeTime: june('10 09:00') }),
      booking(2, '11 08:00', '11 09:00', { userCode: '2' }),
      booking(3, '12 08:00', '12 09:00', { interval: WEEKLY }),
      booking(4, '15 11:00', '15 13:00', { bookingType: BLOCKED }),
      booking(5, '16 08:00', '16 09:00', { userCode: 2 }),
    ],
  });
  const codes = (...records: (ModelShares | undefined)[]) => records.map((record) => record?.data.shareCode);
  expect(codes(...store.getFinishedBookings())).toEqual([1, 2]);
  expect(codes(...store.getFinishedBookings(true))).toEqual([2]);
  expect(codes(...store.getFinishedBookings(false, 1))).toEqual([1]);
  // Booking 4 runs now. For member 2, or without blocked times, the search goes on to booking 5 on
  // the 16th, ahead of the next weekly occurrence on the 19th.
  expect(codes(store.getFirstBooking(), store.getFirstBooking(2), store.getFirstBooking(undefined, true))).toEqual([
    4, 5, 5,
  ]);
  expect(codes(...store.getBlockedBookings())).toEqual([4]);
  // Booking 3 appears twice, as the stored record of the 12th and as its next occurrence on the
  // 19th, behind booking 5.
  expect(codes(...store.getAllBookings())).toEqual([1, 2, 3, 5, 3]);
  expect(store.getGhostParent(9)).toBe(false);
});
