/*
 * Tries the period picker in a real browser, from the faces of start and end to the periods that
 * it hands over. The clock is held at a fixed time, so that names such as "Today" are known. Each
 * test opens a picker through open, which collects the results in chosen, and then taps its parts
 * by selector. Many steps wait with until, because the picker doesn't show every change at once.
 * Conflicts go to a fake that records them, except in the test that puts the real controller back.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { holdClock } from '../base/clock.ts';
import { lookup } from '../base/registry.ts';
import { flyTo } from '../base/testing/fly-to.ts';
import { registerFake } from '../base/testing/registry-fake.ts';
import { until } from '../base/testing/until.ts';
import { App } from '../core/app.ts';
import { formatDate } from '../core/dates.ts';
import { ItemStoreBooking } from '../model/booking-store.ts';
import { client, showScreen } from '../toolkit/testing/screen.ts';
import './booking-controller.ts';
import type { ConflictListOptions } from './conflict-list.ts';
import { CalendarTimePicker, type Period, type PeriodPickerConfig } from './period-picker.ts';

let picker: CalendarTimePicker;
let chosen: string[];
const showConflicts = vi.fn<(options: ConflictListOptions) => void>();
/**
 * Taken before the first beforeEach registers its fake, so that one test can bring the real
 * controller back.
 */
const controller = lookup('controllerCalendarForm');

/**
 * Without a zone the text is read as local time: "11T09:30" is half past nine on 11 June wherever
 * the test runs.
 */
const at = (time: string): Date => new Date(`2026-06-${time}`);
const write = ({ fromDate, toDate }: Period): string =>
  `${formatDate(fromDate, 'd H:i')} - ${formatDate(toDate, 'd H:i')}`;

beforeEach(() => {
  holdClock(at('11T09:30'));
  Object.assign(App.config, { formatTime: 'H:i', hourTime12: false });
  registerFake('controllerCalendarForm', { showConflicts });
});
afterEach(() => holdClock());

function open(dateTime: PeriodPickerConfig['dateTime'], config: Partial<PeriodPickerConfig> = {}): void {
  chosen = [];
  // The picker may hand over one period or several; both end up as a flat list of texts.
  const onDoneCallback = (periods: Period | Period[]): void => {
    chosen.push(...[periods].flat().map(write));
  };
  picker = showScreen(CalendarTimePicker, { dateTime, minDate: at('11T00:00'), onDoneCallback, ...config });
}

const find = (selector: string): HTMLElement => picker.el.querySelector(selector) as HTMLElement;
/**
 * The first child is the label, which is left out. What remains is day, weekday and time, and just
 * the time for an end on the day of the start.
 */
const face = (id: 'from' | 'to'): string =>
  [...find(`#${id}`).children]
    .slice(1)
    .map((line) => line.textContent)
    .join(' ')
    .trim();
const doneButton = (): HTMLElement => find('.toolbarRight .kv-button');
const canFinish = (): boolean => !doneButton().classList.contains('x-item-disabled');
const chooseDay = (day: number): void => find(`[datetime="2026-6-${day}"]`).click();

test('the end follows the start only at first', async () => {
  open(at('11T23:55'));
  expect([face('from'), face('to')]).toEqual(['Today Thursday 23:55', 'Tomorrow Friday 00:55']);
  find('.periodSteps > :first-child').click();
  await until(() => expect(face('from')).toBe('Today Thursday 23:45'));
  find('.periodSteps > :last-child').click();
  await until(() => expect(face('from')).toBe('Today Thursday 23:55'));
  find('.periodSteps > :last-child').click();
  await until(() => expect(face('from')).toBe('Tomorrow Friday 00:05'));
  // The start has moved by ten minutes from 23:55 to 00:05, but the end is still 00:55. Its day is
  // no longer written because both now lie on the 12th.
  expect([face('to'), canFinish()]).toEqual(['00:55', true]);
  // The start is now the 14th at 00:05 and thus after the end on the 12th, so the picker can't be
  // finished until the end gets a later day.
  chooseDay(14);
  await until(() => expect(canFinish()).toBe(false));
  find('#to').click();
  chooseDay(15);
  await until(() => expect(canFinish()).toBe(true));
  doneButton().click();
  await until(() => expect(chosen).toEqual(['14 00:05 - 15 00:55']));
});

test('days are called by their new names when the picker stays open over midnight', () => {
  open(at('12T10:00'));
  expect(face('from')).toBe('Tomorrow Friday 10:00');
  holdClock(at('12T07:00'));
  // The picker is told of the new day by this event; the dates themselves haven't changed, only
  // what they are called.
  App.fireEvent('AppMinutesTicker');
  expect([face('from'), face('to')]).toEqual(['Today Friday 10:00', '11:00']);
  expect(find('[aria-current="date"]').getAttribute('datetime')).toBe('2026-6-12');
});

// 08:00 UTC is 10:00 in Berlin and 04:00 in New York. With hours the moment stays and is written
// anew, while without them the day stays.
test.each([
  [true, ['Tomorrow Friday 10:00', 'Tomorrow Friday 04:00']],
  [false, ['Tomorrow Friday', 'Tomorrow Friday']],
])(
  'whoever flies to New York meanwhile chooses the same hour or day (with hours: %s)',
  async (hasTimePicker, faces) => {
    await flyTo('Europe/Berlin');
    open(new Date('2026-06-12T08:00Z'), { hasTimePicker });
    const before = face('from');
    await flyTo('America/New_York');
    App.fireEvent('AppMinutesTicker');
    expect([before, face('from')]).toEqual(faces);
  },
);

// Both cases arrive in July, one from June and the other from August, so the same days can be
// tapped afterwards.
test.each([
  ['a later', at('11T10:00'), '.goto-nextmonth'],
  ['an earlier', { from: new Date('2026-08-20T10:00'), to: new Date('2026-08-22T11:00') }, '.goto-prevmonth'],
])('whoever turns to %s month stays there, whichever end he chooses', async (_, dateTime, arrow) => {
  open(dateTime);
  const month = (): string | null => find('.ux-calendar-picker .title').textContent;
  const former = month();
  find(arrow).click();
  await until(() => expect(month()).not.toBe(former));
  const july = month();
  const activate = async (id: 'from' | 'to'): Promise<void> => {
    find(`#${id}`).click();
    await until(() => expect(find(`#${id}`).ariaPressed).toBe('true'));
    // Choosing an end must not turn the calendar back to the month in which that end lies.
    expect(month()).toBe(july);
  };
  await activate('to');
  await activate('from');
  // Nothing is chosen while the month still moves.
  await until(() => {
    find('[datetime="2026-7-15"]').click();
    expect(face('from')).toContain('Wednesday');
  });
  await activate('to');
  // Only the days are replaced. The hours of 10:00 and 11:00 come from the period that the picker
  // was opened with.
  find('[datetime="2026-7-16"]').click();
  doneButton().click();
  await until(() => expect(chosen).toEqual(['15 10:00 - 16 11:00']));
});

test('the end of a stay that began last month is chosen in this one', async () => {
  open({ from: new Date('2026-05-28T10:00'), to: at('12T10:00') });
  // Here nobody has turned the calendar by hand, so it has to go to the month of the end that is
  // tapped.
  find('#to').click();
  await until(() => expect(find('.ux-calendar-picker .title').textContent).toBe('June 2026'));
});

test('whole days end with the last one', async () => {
  open(at('11T10:15'), { hasTimePicker: false });
  expect([face('from'), face('to')]).toEqual(['Today Thursday', 'Today Thursday']);
  find('#to').click();
  chooseDay(12);
  await until(() => expect(face('to')).toBe('Tomorrow Friday'));
  doneButton().click();
  // The end is exclusive: with the 12th as the last day it is the 13th at 00:00. The 10:15 of the
  // start is dropped too.
  await until(() => expect(chosen).toEqual(['11 00:00 - 13 00:00']));
});

test('what is taken is told, with each time of a series, and what is left', async () => {
  const series = { shareCode: 1, userCode: 7, interval: 11, fromDate: '2026-06-01 08:00', toDate: '2026-06-01 10:00' };
  const store = new ItemStoreBooking({ data: [series] });
  open({ from: at('12T09:00'), to: at('13T09:00') }, { data: { store } });
  doneButton().click();
  await until(() => expect(showConflicts).toHaveBeenCalledOnce());
  const { data, config } = showConflicts.mock.lastCall![0];
  // The series is stored once but fills 08:00 to 10:00 on both days. Its times are listed whole,
  // even where they reach beyond the wanted 09:00 to 09:00, and the gap between them is offered as
  // free.
  expect(data.map((row) => write(row.data as Period))).toEqual([
    '12 08:00 - 12 10:00',
    '12 10:00 - 13 08:00',
    '13 08:00 - 13 10:00',
  ]);
  expect([config?.multiSelect, chosen]).toEqual([true, []]);
});

test('what somebody else has just given back is free at the next try', async () => {
  const store = new ItemStoreBooking({
    data: [{ shareCode: 1, userCode: 2, fromDate: at('12T08:00'), toDate: at('13T08:00') }],
  });
  registerFake('controllerCalendarForm', controller);
  // The faked rotate empties the store, so the booking is in the way at the first try and gone at
  // the second.
  registerFake('TreeStore', { ...lookup('TreeStore'), rotate: () => store.updateData([]) });
  open({ from: at('12T09:00'), to: at('12T10:00') }, { data: { store } });
  doneButton().click();
  await until(() => expect(client.messages).toMatchObject([{ title: 'Already booked' }]));
  expect(chosen).toEqual([]);
  doneButton().click();
  await until(() => expect(chosen).toEqual(['12 09:00 - 12 10:00']));
});

test.each([
  [844, 390],
  [667, 375],
  [375, 553],
  [320, 568],
])('on a page of %i by %i nothing covers what is chosen', async (width, height) => {
  const { innerWidth, innerHeight } = window;
  await page.viewport(width, height);
  open(at('11T10:15'));
  picker.setWidth('100%');
  picker.setHeight('100%');
  // Looks at two opposite corners, 15 pixels inside the element. A point outside the page yields
  // null, which no element contains, so a part that is cut off counts as covered too.
  const isFree = (selector: string): boolean => {
    const el = find(selector);
    const { left, right, top, bottom } = el.getBoundingClientRect();
    const corners = [
      document.elementFromPoint(left + 15, top + 15),
      document.elementFromPoint(right - 15, bottom - 15),
    ];
    return corners.every((corner) => el.contains(corner));
  };
  const parts = ['#from', '#to', '.x-time-picker', '.periodSteps > :last-child', '[datetime="2026-6-30"]'];
  // The parts that are covered are compared with an empty list, so a failure names them.
  await until(() => expect(parts.filter((part) => !isFree(part))).toEqual([]));
  // The tests share one page, so it gets back the size that it had before.
  await page.viewport(innerWidth, innerHeight);
});

test('of an item that is booked by whole days only those are offered that are free', async () => {
  const booked = (shareCode: number, from: string, to: string): object => ({
    shareCode,
    userCode: 2,
    fromDate: at(from),
    toDate: at(to),
  });
  // These bookings take only some hours of the 12th and the 13th, but each makes its whole day
  // unavailable. Of 11 to 15 June that leaves the 11th, and the 14th with the 15th, whose end is
  // the 16th at 00:00.
  const data = [booked(1, '12T16:00', '12T20:00'), booked(2, '13T08:00', '13T09:00')];
  const from = at('11T00:00');
  open({ from, to: at('16T00:00') }, { hasTimePicker: false, data: { store: new ItemStoreBooking({ data }) } });
  doneButton().click();
  await until(() => expect(showConflicts).toHaveBeenCalledOnce());
  const rows = showConflicts.mock.lastCall?.[0].data as unknown as { data: Period & { userCode: unknown } }[];
  expect(rows.filter(({ data: row }) => row.userCode === '-1').map(({ data: row }) => write(row))).toEqual([
    '11 00:00 - 12 00:00',
    '14 00:00 - 16 00:00',
  ]);
});
