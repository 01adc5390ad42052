import { text } from '../core/texts.ts';
import { StatisticsBox } from '../stats/statistics-box.ts';
import type { StatisticsConfig } from '../stats/statistics-panel.ts';
import { ServiceStatisticsScreen } from './service-screen.ts';

/** The time that was shown last: the next of these screens begins with it. */
const latest: Pick<StatisticsConfig, 'selectionFrom' | 'selectionTo' | 'grouped'> = {};

/** How the service is used: all screens about that draw the same figures. */
export abstract class AppStatisticsScreen extends ServiceStatisticsScreen {
  protected override readonly action = 'statistics';
  protected override readonly storageKey = 'vexa.com.app.stats';

  protected override initComponent(): void {
    Object.assign(this.viewConfig, latest);
    super.initComponent();
  }

  protected override getTitle(): string {
    return text('superUser.statistics');
  }

  protected override renderStatistics(): void {
    const { selectionFrom, selectionTo, grouped } = this.viewConfig;
    Object.assign(latest, { selectionFrom, selectionTo, grouped });
    this.renderCharts();
  }

  protected abstract renderCharts(): void;

  protected rowsOf(name: string) {
    return this.stats.charts[name] ?? [];
  }
}

export function createServiceBox(name: string, chartHeight = 200): StatisticsBox {
  return StatisticsBox.create({ title: text(`superUser.chart.${name}`), chartHeight });
}
