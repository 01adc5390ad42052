/*
 * Draws counts per minute or per hour as one line and marks the points where a new hour or a new
 * day begins. setStats has completeDateArray2 turn the rows into points and replaces the former
 * chart. It reads groupedBy at that moment, so the step has to be set before the call. A failure
 * is written only while no chart is there, which keeps figures already drawn in view.
 */
import { Component } from '../base/component.ts';
import { markup } from '../base/markup.ts';
import { writeDate } from '../core/date-format.ts';
import { parseDate } from '../core/dates.ts';
import type { StatisticsRow } from '../core/protocol.ts';
import { text } from '../core/texts.ts';
import type { DrawnChart } from '../stats/chart.ts';
import { drawChart } from '../stats/charts.ts';
import { type Bucket, completeDateArray2 } from '../stats/series.ts';

/** What a point stands for, when it was, and which points are marked with what. */
const STEPS = {
  minute: {
    groupBy: 'Y-m-d H:i',
    tooltip: 'H:i',
    // With minute steps the full hours are marked: 14:00 gets the mark 14, 14:01 gets none.
    isMarked: (date: Date) => date.getMinutes() === 0,
    mark: (date: Date) => date.getHours(),
  },
  hour: {
    groupBy: 'Y-m-d H',
    tooltip: 'd.m H:i',
    // With hour steps midnight is marked with the day of the month, so 00:00 on 5 March gets the
    // mark 5.
    isMarked: (date: Date) => date.getHours() === 0,
    mark: (date: Date) => date.getDate(),
  },
} as const;

/** How busy the service was in each minute or hour, as a line. */
export class StatsLineChart extends Component {
  override cls = 'activityLine';
  groupedBy: keyof typeof STEPS = 'hour';
  private chart?: DrawnChart;

  /** The times are those of the service: "Y-m-d H:i:s" in UTC. */
  setStats(rows: readonly StatisticsRow[], first: string, last: string): void {
    const { groupBy, tooltip, isMarked, mark } = STEPS[this.groupedBy];
    // The two times carry no zone, so it is added before parsing. The marks are later read in
    // local time, through getHours and getDate.
    const [selectionFrom, selectionTo] = [first, last].map((time) => parseDate(`${time} UTC`)) as [Date, Date];
    const options = { groupBy, processInterval: this.groupedBy };
    const points = completeDateArray2(rows, { selectionFrom, selectionTo }, options).stats;
    const title = text('superUser.activity');
    // The former chart is released before its element is emptied. Emptying also removes a message
    // that showFailure left there.
    this.clear();
    this.el.replaceChildren();
    this.chart = drawChart(this.el, {
      kind: 'line',
      title,
      isBare: true,
      reactsToTouch: true,
      labels: points.map(({ date }) => writeDate(date, tooltip)),
      series: [{ name: title, color: 'var(--kv-dark-gray-light)', values: points.map(({ value }) => value) }],
      axis: { min: 0 },
      marks: points.flatMap(({ date }: Bucket, index) => (isMarked(date) ? [{ index, text: String(mark(date)) }] : [])),
    });
  }

  /** There are no figures at all. */
  showFailure(): void {
    if (!this.chart) this.setHTML(markup`<p class="noData" role="status">${text('general.server.error.text')}</p>`);
  }

  private clear(): void {
    this.chart?.clear();
    this.chart = undefined;
  }

  protected override onDestroy(): void {
    this.clear();
    super.onDestroy();
  }
}
