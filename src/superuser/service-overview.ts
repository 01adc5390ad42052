/*
 * Draws a bar chart of counts by name, with one series for public and one for private.
 * ServiceStatisticsScreen asks for the summary, keeps a copy on the device and offers it as
 * `stats`; renderStatistics turns that into labels and series for the one box that createContent
 * has put on the screen.
 */
import type { Component } from '../base/component.ts';
import { registerView } from '../base/views.ts';
import type { ServiceSummary } from '../core/protocol.ts';
import { text } from '../core/texts.ts';
import { writeWhole } from '../stats/chart.ts';
import { StatisticsBox } from '../stats/statistics-box.ts';
import { getColor } from './service-columns.ts';
import { ServiceStatisticsScreen } from './service-screen.ts';

declare module '../base/views.ts' {
  interface Views {
    panelKorvaltaOverview: ViewServiceOverview;
  }
}

/** How much there is in the service, with items that strangers can find and with others. */
export class ViewServiceOverview extends ServiceStatisticsScreen<ServiceSummary> {
  protected override readonly action = 'getAppSummary';
  protected override readonly storageKey = 'vexa.com.app.korvaltaOverviewStats';
  /**
   * The request goes without `fromDate` and `firstDay`, a new answer takes the place of the copy,
   * and a stored copy will do for any chosen period.
   */
  protected override readonly canAddUp = false;
  private readonly counts = StatisticsBox.create({ title: text('items'), chartHeight: 400 });

  protected override getTitle(): string {
    return text('superUser.overview.title');
  }

  protected override createContent(): Component[] {
    return [this.counts];
  }

  protected override renderStatistics(): void {
    const counts = Object.entries(this.stats.charts.counts);
    const series = (['public', 'private'] as const).map((kind, index) => {
      // A count that is missing or no number becomes 0, so each series has a value for every
      // label.
      const values = counts.map(([, count]) => Number(count[kind]) || 0);
      const texts = values.map((value) => text('superUser.overview.total', [writeWhole(value)]));
      return { name: text(`superUser.overview.${kind}`), color: getColor(index), values, texts };
    });
    this.counts.setChart({
      kind: 'bar',
      labels: counts.map(([name]) => name),
      series,
      hasLegend: true,
      reactsToTouch: true,
    });
  }
}

registerView('panelKorvaltaOverview', ViewServiceOverview);
