import { afterEach, beforeAll, beforeEach, describe, expect, it } from 'vitest';
import { userEvent } from 'vitest/browser';
import { holdClock } from '../../base/clock.ts';
import type { Config } from '../../base/component.ts';
import { middle, swipe } from '../../base/testing/finger.ts';
import { until } from '../../base/testing/until.ts';
import { formatDate } from '../../core/dates.ts';
import { AppRes } from '../../core/texts.ts';
import { ItemStoreBooking } from '../../model/booking-store.ts';
import { Calendar } from './calendar.ts';

const MONTHS = 'january february march april may june july august september october november december'.split(' ');

let calendar: Calendar;
let picked: string[];

beforeAll(() => {
  const lang = Object.fromEntries(MONTHS.map((month) => [`date.${month}`, month]));
  for (const day of 'sunday monday tuesday wednesday thursday friday saturday'.split(' ')) {
    lang[`date.${day}.short`] = day.slice(0, 3);
  }
  AppRes.load({ lang, langCode: 1, version: '1' });
});
beforeEach(() => holdClock(june(11, 10)));
afterEach(() => {
  calendar.destroy();
  holdClock();
});

function june(day: number, hours = 0): Date {
  return new Date(2026, 5, day, hours);
}

function show(config: Config<Calendar> = {}, bookings: object[] = []): void {
  picked = [];
  const data = { store: new ItemStoreBooking({ data: bookings }), activeShareCode: 9 };
  calendar = Calendar.create({ height: 313, width: 390, data, ...config });
  calendar.addListener('datepick', (day) => picked.push(formatDate(day, 'Y-m-d H:i')));
  calendar.render(document.body);
}

const title = (): string => calendar.el.querySelector('.title')?.textContent ?? '';
const cell = (date: string): HTMLElement => calendar.el.querySelector(`[datetime="${date}"]`) as HTMLElement;
const arrow = (towards: 'prev' | 'next'): Element => calendar.el.querySelector(`.goto-${towards}month`) as Element;

/** The days that can be seen and reached. */
function seenDays(): string[] {
  const area = (calendar.el.querySelector('.fixed-month-mask') as Element).getBoundingClientRect();
  const cells = [...calendar.el.querySelectorAll('.day')].filter((day) => {
    const [x, y] = middle(day);
    return y > area.top && y < area.bottom && document.elementFromPoint(x, y)?.closest('.day') === day;
  });
  return cells.map((day) => day.getAttribute('datetime') as string);
}

/** Waits until the calendar has come to rest at a month. */
async function rest(month: string, first: string, last: string, count: number): Promise<void> {
  await until(() => {
    expect(title()).toBe(month);
    const days = seenDays();
    expect([days[0], days.at(-1), days.length]).toEqual([first, last, count]);
    expect(cell(first).classList).toContain('prevmonth');
  });
}

const toJune = () => rest('June 2026', '2026-5-31', '2026-7-4', 35);
const toJuly = () => rest('July 2026', '2026-6-28', '2026-8-1', 35);
const toAugust = () => rest('August 2026', '2026-7-26', '2026-9-5', 42);

describe('the months', () => {
  beforeEach(() => show({ weekstart: 0, value: june(11) }));

  it('follow the finger, and stay when it turns back', async () => {
    await toJune();
    const [x, y] = middle(cell('2026-6-17'));
    await swipe([x, y], [x, y - 20], [x, y - 60], [x, y - 90]);
    await toJuly();
    await swipe([x, y], [x, y + 20], [x, y + 60], [x, y + 90]);
    await toJune();
    await swipe([x, y], [x, y - 20], [x, y - 60], [x, y - 40]);
    await toJune();
    // Below the last week.
    const end = cell('2026-7-4').getBoundingClientRect().bottom + 20;
    await swipe([x, end], [x, end - 20], [x, end - 60], [x, end - 90]);
    await toJuly();
    expect(picked).toEqual([]);
  });

  it('are turned by the arrows, and by each notch of the wheel', async () => {
    await userEvent.click(arrow('next'));
    await toJuly();
    await swipe(middle(arrow('next')));
    await toAugust();
    const turn = (deltaY: number): boolean =>
      cell('2026-8-12').dispatchEvent(new WheelEvent('wheel', { deltaY, bubbles: true, cancelable: true }));
    expect(turn(-100)).toBe(false);
    await toJuly();
  });
});

describe('a day', () => {
  it('is picked by a tap; one of a neighbour brings its month', async () => {
    show({ weekstart: 0, minDate: june(11, 8) });
    await swipe(middle(cell('2026-6-10')));
    await swipe(middle(cell('2026-6-11')));
    expect(picked).toEqual(['2026-06-11 00:00']);
    await swipe(middle(cell('2026-7-2')));
    expect(picked).toEqual(['2026-06-11 00:00', '2026-07-02 00:00']);
    await toJuly();
    expect(cell('2026-7-2').classList).toContain('active');
    await swipe(middle(arrow('prev')));
    await toJune();
    // Turning back into the month of the earliest day makes it the value; further back there is nothing.
    expect(calendar.getValue()).toEqual(june(11, 8));
    await swipe(middle(arrow('prev')));
    await toJune();
  });

  it('is reached and picked by keys, from month to month', async () => {
    show({ weekstart: 0, minDate: june(11), maxDate: new Date(2026, 7, 3) });
    const focused = (): string | null | undefined => document.activeElement?.getAttribute('datetime');
    await userEvent.tab();
    await userEvent.tab();
    await userEvent.tab();
    expect(focused()).toBe('2026-6-11');
    const way: [key: string, day: string][] = [
      ['ArrowLeft', '2026-6-11'],
      ['ArrowDown', '2026-6-18'],
      ['Home', '2026-6-14'],
      ['End', '2026-6-20'],
      ['PageDown', '2026-7-20'],
      ['PageDown', '2026-8-4'],
      ['ArrowRight', '2026-8-4'],
      ['ArrowUp', '2026-7-28'],
    ];
    for (const [key, day] of way) {
      await userEvent.keyboard(`{${key}}`);
      expect(focused()).toBe(day);
    }
    await toJuly();
    await userEvent.keyboard('{Enter}');
    expect(picked).toEqual(['2026-07-28 00:00']);
    expect(focused()).toBe('2026-7-28');
  });
});

describe('bookings', () => {
  const booking = (shareCode: number, driver: string, fromDate: Date, toDate: Date): object => ({
    shareCode,
    userCode: 4,
    driver,
    fromDate,
    toDate,
  });
  const bars = (cls: string): string[] =>
    [...calendar.el.querySelectorAll<HTMLElement>(cls)].map((bar) => {
      const week = Number(bar.style.getPropertyValue('--week'));
      const day = (percent: string): number => Math.round(Number.parseFloat(percent) * 0.7) / 10;
      return `${week}: ${day(bar.style.left)} + ${day(bar.style.width)} ${bar.textContent}`.trim();
    });

  it('are bars over their days, without the one that is being changed', () => {
    show({ weekstart: 1 }, [
      booking(1, '<b>Ben</b>', june(6, 12), june(9, 12)),
      booking(9, 'Me', june(10), june(12)),
      booking(3, 'Anna', new Date(2026, 0, 1), new Date(2026, 3, 28, 12)),
    ]);
    expect(bars('.busy')).toEqual(['0: 0 + 1.5 Anna', '5: 5.5 + 1.5 <b>Ben</b>', '6: 0 + 1.5']);
    expect(cell('2026-6-7').ariaLabel).toBe('Sunday, 7 June 2026, <b>Ben</b>');
    expect(cell('2026-6-9').ariaLabel).toBe('Tuesday, 9 June 2026, <b>Ben</b> 00:00–12:00');
    expect(cell('2026-6-10').ariaLabel).toBe('Wednesday, 10 June 2026');
  });

  it('are in the way of a period or not', () => {
    show({ weekstart: 1 }, [booking(1, 'Ben', june(16, 12), june(17, 12)), booking(9, 'Me', june(18), june(20))]);
    calendar.setSelection(june(17, 12), june(19), true);
    expect(bars('.timeSelection.available')).toEqual(['7: 2.5 + 1.5']);
    calendar.setSelection(june(17, 11), june(19), true);
    expect(bars('.timeSelection.unavailable')).toEqual(['7: 2.5 + 1.5']);
    const selected = [...calendar.el.querySelectorAll('.selected')].map((day) => day.getAttribute('datetime'));
    expect(selected).toEqual(['2026-6-17', '2026-6-18', '2026-6-19']);
    calendar.setSelection(june(19), june(19), true);
    expect(bars('.timeSelection')).toEqual([]);
  });
});
