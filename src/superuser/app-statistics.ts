/*
 * Fills the main screen about the use of the service: a line of activity, a column chart for each
 * entry of CHARTS, one for ads and one for average durations. createContent arranges the boxes,
 * and renderCharts gives them their charts for the chosen period and grouping. A key of CHARTS is
 * at once the name of the box, the end of its title's text key and the name of its rows, so a new
 * entry brings its own box and chart.
 */
import type { Component } from '../base/component.ts';
import { registerView } from '../base/views.ts';
import { formatMoney } from '../core/numbers.ts';
import { text } from '../core/texts.ts';
import { writeWhole } from '../stats/chart.ts';
import { completeDateArray2 } from '../stats/series.ts';
import type { StatisticsBox } from '../stats/statistics-box.ts';
import { AppStatisticsScreen, createServiceBox } from './app-screen.ts';
import { type Chosen, type ColumnOptions, createColumns, createDeviceColumns, writeBucket } from './service-columns.ts';

declare module '../base/views.ts' {
  interface Views {
    panelAppStatistics: ViewAppStatistics;
  }
}

/** Charts by the kind of client, and how each is drawn. */
const CHARTS: Record<string, ColumnOptions> = {
  appActivity: { hasPrognosis: true, marksYears: true },
  sharingActivity: { hasPrognosis: true, marksYears: true },
  uniqueUsers: { groupByUserCode: true },
  users: { hasPrognosis: true },
  items: { hasPrognosis: true },
};

/** How much the service is used, by whom and with what. Two details are a tap away. */
export class ViewAppStatistics extends AppStatisticsScreen {
  /**
   * A height of 100 instead of the default 200, which the other boxes on this screen keep.
   */
  private readonly daily = createServiceBox('dailyActivity', 100);
  private readonly boxes = Object.fromEntries(Object.keys(CHARTS).map((name) => [name, createServiceBox(name)]));
  private readonly ads = createServiceBox('ads');
  private readonly performance = createServiceBox('performance');

  protected override createContent(): Component[] {
    // These two are taken out by name because they get a row that leads to a details screen. Both
    // names must remain keys of CHARTS, or add would be called on undefined. The other boxes
    // follow in the order of CHARTS.
    const { appActivity, sharingActivity, ...others } = this.boxes as Record<string, StatisticsBox>;
    appActivity!.add(
      this.createDetailsRow('appActivityDetails', text('superUser.chart.appActivityDetails'), 'panelAppActivity'),
    );
    sharingActivity!.add(
      this.createDetailsRow(
        'sharingActivityDetails',
        text('superUser.chart.sharingActivityDetails'),
        'panelSharingActivity',
      ),
    );
    return [this.daily, appActivity!, sharingActivity!, ...Object.values(others), this.ads, this.performance];
  }

  protected override renderCharts(): void {
    const chosen = this.viewConfig as Chosen;
    // The rows of appActivity are drawn twice, here as a line and in the loop below as columns by
    // kind of client.
    this.showDaily(chosen);
    for (const [name, options] of Object.entries(CHARTS)) {
      this.boxes[name]!.setChart(createDeviceColumns(this.rowsOf(name), chosen, options));
    }
    this.ads.setChart(
      createColumns(
        this.rowsOf('ads').filter(({ cat }) => cat === 'Showed' || cat === 'Tapped'),
        chosen,
        {
          splitBy: 'cat',
          parts: ['Showed', 'Tapped'],
          nameOf: (part) => text(`superUser.ads.${part}`),
          hasPrognosis: true,
        },
      ),
    );
    this.showPerformance(chosen);
  }

  /**
   * Splitting grouped off means that completeDateArray2 gets just the rest of the choice. Here the
   * grouping serves to write the labels and to decide about the marks.
   */
  private showDaily({ grouped, ...selection }: Chosen): void {
    const days = completeDateArray2(this.rowsOf('appActivity'), selection).stats;
    // Together with the grouping by month this puts the year at its first day: 1 January 2024 gets
    // the mark 2024, 2 January none.
    const isNewYear = ({ date }: { date: Date }): boolean => date.getMonth() === 0 && date.getDate() === 1;
    this.daily.setChart({
      kind: 'line',
      labels: days.map((day) => writeBucket(day, grouped)),
      series: [
        {
          name: text('superUser.activity'),
          color: 'var(--kv-dark-gray-light)',
          values: days.map(({ value }) => value),
        },
      ],
      axis: { min: 0 },
      reactsToTouch: true,
      marks: days.flatMap((day, index) =>
        grouped === 'Y-m' && isNewYear(day) ? [{ index, text: String(day.date.getFullYear()) }] : [],
      ),
    });
  }

  private showPerformance(chosen: Chosen): void {
    const { grouped } = chosen;
    // Durations are averaged within a group, since a sum would grow with the number of rows.
    const { stats } = completeDateArray2(this.rowsOf('performance'), chosen, { groupBy: grouped, avg: true });
    // A missing value stays missing in the column, while its written text falls back to 0.
    const values = stats.map(({ value }) => value);
    const name = text('superUser.performance');
    this.performance.setChart({
      kind: 'column',
      labels: stats.map((bucket) => writeBucket(bucket, grouped)),
      series: [
        {
          name,
          color: 'var(--kv-accent)',
          values,
          texts: values.map((value) => `${formatMoney(value ?? 0, 1, '.', ',')} ms`),
        },
      ],
      hasLegend: true,
      reactsToTouch: true,
      axis: { min: 0, write: (value) => `${writeWhole(value)} ms` },
      total: 'average',
    });
  }
}

registerView('panelAppStatistics', ViewAppStatistics);
