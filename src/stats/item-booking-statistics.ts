/*
 * Shows how an item was used in four boxes: use over time, bookings, time per member and time per
 * weekday. On each rendering the figures are worked out once from the bookings, the selection and
 * the members, and then handed to every box, so that all of them agree. Durations stay in
 * milliseconds until they are written or drawn; charts get hours. Where no time was booked, the
 * three boxes filled here get undefined in place of a chart.
 */
import { HOUR } from '../base/clock.ts';
import { Component } from '../base/component.ts';
import { type MarkupValue, markup } from '../base/markup.ts';
import { registerView } from '../base/views.ts';
import { beginLine, getWrittenDay } from '../core/dates.ts';
import type { CountedBooking } from '../core/protocol.ts';
import { text } from '../core/texts.ts';
import { type ChartSeries, writeWhole } from './chart.ts';
import { ItemStatisticsScreen, writeDuration } from './item-screen.ts';
import { type BookingFigures, completeBookingsArray, getDuration } from './item-series.ts';
import { getUserDataHTML, type StatisticsMember } from './members.ts';
import { createBox, type StatisticsLine } from './statistics-box.ts';

declare module '../base/views.ts' {
  interface Views {
    panelItemBookingStatistics: ViewItemBookingStatistics;
  }
}

/**
 * Limits the written lines alone; the pie shows all members who have booked time.
 */
const MOST_MEMBERS = 10;
/**
 * Each number is both the place in perWeekDay and what getWrittenDay is asked for, so the two must
 * count days alike.
 */
const WEEKDAYS = [0, 1, 2, 3, 4, 5, 6];

/** Who uses an item, how long, and when. */
export class ViewItemBookingStatistics extends ItemStatisticsScreen {
  protected override legend = Component.create({ cls: 'statisticsLegend' });
  private readonly use = createBox('itemTotalUseage', 240);
  private readonly bookings = createBox('itemTotalBookings', 200);
  private readonly perMember = createBox('itemTotalUseagePerUser', 240);
  private readonly perWeekday = createBox('itemTotalUseagePerWeekday', 260);

  protected override createBoxes(): Component[] {
    return [this.use, this.bookings, this.perMember, this.perWeekday];
  }

  protected override renderStatistics(): void {
    const figures = completeBookingsArray(this.stats.itemBookings, this.selection, this.members);
    this.showUse(this.use, figures);
    this.showBookings(figures);
    this.showMembers(figures);
    this.showWeekdays(figures);
  }

  private showBookings(figures: BookingFigures): void {
    const { count, total, unusedTime, longestBooking, shortestBooking, days } = figures;
    // The name of a member follows the label only when a booking is given, as for the longest and
    // the shortest.
    const line = (name: string, value: MarkupValue, booking?: CountedBooking): StatisticsLine => [
      markup`${text(`item.statistics.${name}`)} ${booking && this.labelOf(booking.userCode)}`,
      value,
    ];
    // Without a booking the duration is 0, which writeTime turns into the words for no bookings.
    const writeBooking = (booking?: CountedBooking): string => writeTime(booking ? getDuration(booking) : 0);
    this.bookings.setLines([
      line('itemTotalBookings.total', count),
      line('itemTotalBookings.totalBookingtime', writeTime(total)),
      line('itemTotalUseagePerUser.unused', writeDuration(unusedTime)),
      line('itemTotalBookings.longest', writeBooking(longestBooking), longestBooking),
      line('itemTotalBookings.shortest', writeBooking(shortestBooking), shortestBooking),
      line('itemTotalBookings.avarage', count === 0 ? '0' : writeDuration(total / count)),
    ]);
    // Relies on the figures having an entry for every member, even one without bookings; a missing
    // one would throw here.
    const series = this.createSeries((code) => figures.booked.get(code)!.perDay);
    // A day has 24 hours, so the axis is fixed and gets a line every six.
    const axis = { min: 0, max: 24, step: 6, write: writeHours };
    const labels = days.map((day) => this.writeDay(day));
    this.bookings.setChart(
      total > 0 ? { kind: 'column', columnWidth: 1, labels, series, axis, reactsToTouch: true } : undefined,
    );
  }

  private createSeries(valuesOf: (userCode: string) => number[]): ChartSeries[] {
    return this.members.map(({ userCode, name, color }) => {
      // The figures are keyed by strings, so the code is converted before each lookup.
      const values = valuesOf(String(userCode));
      // The height is in hours while the text keeps the exact duration: ninety minutes are drawn
      // as 1.5.
      return { name, color, values: values.map((value) => value / HOUR), texts: values.map(writeDuration) };
    });
  }

  private showMembers({ booked, total }: BookingFigures): void {
    const timeOf = ({ userCode }: StatisticsMember): number => booked.get(String(userCode))!.total;
    const active = this.members.filter((member) => timeOf(member) > 0);
    // Sorting makes a copy, so the pie below keeps the members in their usual order.
    const first = active.toSorted((one, other) => timeOf(other) - timeOf(one)).slice(0, MOST_MEMBERS);
    this.perMember.setLines(first.map((member) => [getUserDataHTML(member), writeDuration(timeOf(member))]));
    // Each member becomes a piece with a single value, taking name and colour from the member.
    const series = active.map((member) => ({
      ...member,
      values: [timeOf(member)],
      texts: [writeDuration(timeOf(member))],
    }));
    this.perMember.setChart(total > 0 ? { kind: 'pie', labels: [], series, reactsToTouch: true } : undefined);
  }

  private showWeekdays({ booked, total }: BookingFigures): void {
    const all = [...booked.values()];
    // Adds up one weekday over all members: 2 hours of one and 3 of another make 5.
    const timeOn = (weekday: number): number => all.reduce((sum, { perWeekDay }) => sum + perWeekDay[weekday]!, 0);
    this.perWeekday.setLines(WEEKDAYS.map((day) => [beginLine(getWrittenDay(day)), writeTime(timeOn(day))]));
    const series = this.createSeries((code) => booked.get(code)!.perWeekDay);
    // There is no upper end, since a weekday can come up several times in the selection and its
    // hours add up.
    const axis = { min: 0, write: writeHours };
    const labels = WEEKDAYS.map((day) => beginLine(getWrittenDay(day)));
    this.perWeekday.setChart(total > 0 ? { kind: 'bar', labels, series, axis, reactsToTouch: true } : undefined);
  }
}

function writeHours(hours: number): string {
  return `${writeWhole(hours)} h`;
}

function writeTime(milliseconds: number): string {
  // Meant for booked time, where 0 says that there were no bookings. Unused time goes straight to
  // writeDuration, as 0 means something else there.
  return milliseconds > 0 ? writeDuration(milliseconds) : text('item.booking.noBookings');
}

registerView('panelItemBookingStatistics', ViewItemBookingStatistics);
