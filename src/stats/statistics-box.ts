import { Container } from '../base/container.ts';
import { type MarkupValue, markup, setContent } from '../base/markup.ts';
import { text } from '../core/texts.ts';
import { type Chart, type DrawnChart, writeWhole } from './chart.ts';
import { drawChart } from './charts.ts';
import { paintMarks } from './color-mark.ts';

/** What a figure is about, and the figure. */
export type StatisticsLine = [label: MarkupValue, value: MarkupValue];

/** Figures on one subject: in lines, as a chart, or both. */
export class StatisticsBox extends Container {
  override baseCls = 'statisticsBox';
  title = '';
  /** The height of the chart in pixels, without its legend; 0: there is none. */
  chartHeight = 0;

  private readonly lines = document.createElement('dl');
  private readonly chartEl = document.createElement('div');
  private chart?: DrawnChart;

  protected override initComponent(): void {
    super.initComponent();
    if (this.title) {
      const title = document.createElement('h2');
      title.textContent = this.title;
      this.el.append(title);
    }
    this.el.append(this.lines);
    if (this.chartHeight) this.el.append(this.chartEl);
    // An empty card says nothing.
    else this.addCls('isToCome');
  }

  setLines(lines: readonly StatisticsLine[]): void {
    setContent(
      this.lines,
      lines.map(([label, value]) => {
        const written = typeof value === 'number' ? writeWhole(value) : value;
        return markup`<div><dt>${label}</dt><dd>${written}</dd></div>`;
      }),
    );
    paintMarks(this.lines);
    this.removeCls('isToCome');
  }

  /** Without one there is nothing to show for the chosen time. */
  setChart(chart?: Omit<Chart, 'title'>): void {
    this.clear();
    this.chartEl.style.setProperty('--chart-height', chart ? `${this.chartHeight}px` : '');
    if (chart) this.chart = drawChart(this.chartEl, { title: this.title, ...chart });
    else setContent(this.chartEl, markup`<p class="noData">${text('item.statistics.noData')}</p>`);
  }

  clear(): void {
    this.chart?.clear();
    this.chart = undefined;
  }

  protected override onDestroy(): void {
    this.clear();
    super.onDestroy();
  }
}

export function createBox(name: string, chartHeight: number): StatisticsBox {
  return StatisticsBox.create({ title: text(`item.statistics.${name}.title`), chartHeight });
}
