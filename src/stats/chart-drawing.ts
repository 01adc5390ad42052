/*
 * Turns a chart description into a Chart.js canvas, with an optional legend above it. The draw
 * function builds the page elements and lets Drawing translate kinds, series, axes and tooltips
 * into one configuration. Colours are resolved through a probe element that is in the page only
 * while the configuration is built, so whatever needs a colour has to fetch it then and not while
 * painting. Two small plugins write what the library doesn't: texts above columns, and marks with
 * their lines. The caller gets back a handle that takes it all away.
 */
import './chart.css';
import {
  ArcElement,
  BarController,
  BarElement,
  Chart as Canvas,
  CategoryScale,
  type ChartConfiguration,
  type ChartDataset,
  Filler,
  LinearScale,
  LineController,
  LineElement,
  PieController,
  type Plugin,
  PointElement,
  type ScaleOptionsByType,
  Tooltip,
  type TooltipItem,
} from 'chart.js';
import { markup, setContent } from '../base/markup.ts';
import { writeLabel } from '../core/texts.ts';
import { type Chart, type ChartSeries, type DrawnChart, describeChart, writeValue } from './chart.ts';
import { colorMark, paintMarks } from './color-mark.ts';

// Chart.js draws only with the parts registered here; a new kind of chart or scale needs its parts
// added.
Canvas.register(
  ...[ArcElement, BarController, BarElement, CategoryScale, Filler, LinearScale, LineController],
  ...[LineElement, PieController, PointElement, Tooltip],
);

/**
 * An area is a filled line, and columns and bars are the same type; indexAxis lays the bars on
 * their side.
 */
const TYPES = { line: 'line', area: 'line', pie: 'pie', column: 'bar', bar: 'bar' } as const;
const BAR_WIDTH = 0.85;
const COLUMN_WIDTH = 0.6;
/** In pixels, of those with a gap between them. */
const WIDEST_COLUMN = 72;
const AREA_OPACITY = 0.5;
/** Below a single line. */
const GROUND_OPACITY = 0.15;
/**
 * Steps, not ticks: five steps have six ticks, hence the one added where the limit is set.
 */
const MOST_STEPS = 5;

/** Fills the element with a chart; it follows the element's size. */
export function draw(element: HTMLElement, chart: Chart): DrawnChart {
  element.classList.add('chart');
  setContent(element, chart.hasLegend && drawLegend(chart));
  // Looks for the marks inside the element, so it must come after the legend has been put there.
  paintMarks(element);
  // Chart.js takes its size from the parent of the canvas. A holder of its own keeps the legend
  // out of that measure.
  const holder = document.createElement('div');
  const canvas = document.createElement('canvas');
  canvas.setAttribute('role', 'img');
  canvas.ariaLabel = describeChart(chart);
  holder.append(canvas);
  element.append(holder);
  const drawn = new Canvas(canvas, new Drawing(element, chart).configure());
  return {
    clear() {
      // Destroying comes first, so that the library lets go of its listeners and of the canvas
      // before the elements disappear.
      drawn.destroy();
      element.replaceChildren();
    },
  };
}

function drawLegend({ kind, series, reactsToTouch }: Chart): ReturnType<typeof markup> {
  const names = series.map(({ name, color, texts }) => {
    // Only a pie that doesn't react to touch has its value in the legend, since no tooltip would
    // tell it.
    const value = kind === 'pie' && !reactsToTouch && texts?.[0];
    return markup`<li>${colorMark(color)}${name}${value && markup` <b>${value}</b>`}</li>`;
  });
  return markup`<ul class="chartLegend">${names}</ul>`;
}

/** A chart in the words of the library. */
class Drawing {
  private readonly style: CSSStyleDeclaration;
  /**
   * Carries a colour for a moment so that the browser can work it out.
   */
  private readonly probe = document.createElement('i');

  constructor(
    private readonly element: HTMLElement,
    private readonly chart: Chart,
  ) {
    this.style = getComputedStyle(element);
  }

  configure(): ChartConfiguration {
    const { chart } = this;
    const { kind, series, labels, reactsToTouch } = chart;
    // Must be in the page before the first colour is resolved, as a detached element has no
    // computed style. The element itself has to be in the document for the same reason.
    this.element.append(this.probe);
    // In a pie, all series together are one dataset and each is a piece of it; otherwise each
    // series is a dataset. The tooltip has to undo this when it looks for a series.
    const datasets = kind === 'pie' ? [this.describePie()] : series.map((each) => this.describeSeries(each));
    // Texts or marks above the plot need room: with a font of 14 pixels, the top padding is 28
    // instead of 4. An empty list of events makes the canvas deaf to the pointer.
    const configuration: ChartConfiguration = {
      type: TYPES[kind],
      data: { labels: kind === 'pie' ? series.map(({ name }) => name) : [...labels], datasets },
      options: {
        animation: false,
        maintainAspectRatio: false,
        indexAxis: kind === 'bar' ? 'y' : 'x',
        events: reactsToTouch ? undefined : [],
        interaction: {
          mode: kind === 'pie' ? 'nearest' : 'index',
          intersect: kind === 'pie',
          axis: kind === 'bar' ? 'y' : 'x',
        },
        layout: {
          padding: {
            top: this.writesAbove() || chart.marks?.length ? this.getFont().size * 2 : 4,
            right: kind === 'pie' ? 4 : 8,
          },
        },
        scales: kind === 'pie' ? {} : this.describeAxes(),
        plugins: { tooltip: this.describeTooltip() },
      },
      plugins: [this.writeMarks(), this.writeTexts()],
    };
    this.probe.remove();
    return configuration;
  }

  // ---------------------------------------------------------------------------------------------------- its look

  /** A canvas knows no properties of the page. */
  private resolve(color: string, opacity = 1): string {
    // Mixing with transparent turns the opacity into alpha: 0.5 gives 50% of the colour and a half
    // transparent result, while 1 keeps the colour as it is. The computed value has any var()
    // already replaced.
    this.probe.style.color = `color-mix(in srgb, ${color} ${opacity * 100}%, transparent)`;
    return getComputedStyle(this.probe).color;
  }

  private getFont(): { family: string; size: number } {
    // The computed size is in pixels, so "14px" is read as 14.
    return { family: this.style.fontFamily, size: Number.parseFloat(this.style.fontSize) };
  }

  private describePie(): ChartDataset<'pie'> {
    const { series } = this.chart;
    const colors = series.map(({ color }) => this.resolve(color));
    // Only the first value of each series counts, and null becomes 0. The border parts the pieces:
    // values 3 and 1 get 2 pixels, while 3 and 0 get none, as a single full piece would otherwise
    // show a seam.
    return {
      data: series.map(({ values }) => values[0] ?? 0),
      backgroundColor: colors,
      hoverBackgroundColor: colors,
      borderColor: this.resolve('var(--kv-surface)'),
      hoverBorderColor: this.resolve('var(--kv-surface)'),
      borderWidth: series.filter(({ values }) => values[0]).length > 1 ? 2 : 0,
    };
  }

  private describeSeries({ name, color, values, opacity = 1 }: ChartSeries): ChartDataset<'line' | 'bar'> {
    const { kind, series, columnWidth = COLUMN_WIDTH } = this.chart;
    // A copy, because the series are read-only and the library wants an array of its own.
    const data = [...values];
    if (kind === 'line') {
      return {
        label: name,
        data,
        borderColor: this.resolve(color),
        backgroundColor: this.resolve(color, GROUND_OPACITY),
        borderWidth: 2,
        cubicInterpolationMode: 'monotone',
        // A single value is no line.
        pointRadius: data.length === 1 ? 4 : 0,
        pointHoverRadius: 4,
        pointBackgroundColor: this.resolve(color),
        pointHoverBackgroundColor: this.resolve(color),
        fill: series.length === 1 && 'start',
      };
    }
    // Each area is filled down to the one below it, and its steps change halfway between two
    // labels.
    if (kind === 'area') {
      const ground = this.resolve(color, AREA_OPACITY);
      return {
        label: name,
        data,
        borderWidth: 0,
        backgroundColor: ground,
        pointHoverBackgroundColor: this.resolve(color),
        pointRadius: 0,
        stepped: 'middle',
        fill: 'stack',
      };
    }
    // One colour for each value. Where a list of opacities is shorter than the values, the rest is
    // fully opaque, as resolve falls back to 1.
    const colors = data.map((_, index) => this.resolve(color, typeof opacity === 'number' ? opacity : opacity[index]));
    // The share of a label's room that is filled. At 0.6, a room of 150 pixels would give 90,
    // which is cut to 72. A width of 1 has no such limit, or gaps would open between columns meant
    // to touch.
    const width = kind === 'bar' ? BAR_WIDTH : columnWidth;
    return {
      label: name,
      // Even a column of no height would leave a line.
      data: data.map((value) => value || null),
      backgroundColor: colors,
      hoverBackgroundColor: colors,
      categoryPercentage: width,
      barPercentage: 1,
      maxBarThickness: width === 1 ? undefined : WIDEST_COLUMN,
    };
  }

  // ---------------------------------------------------------------------------------------------------- its axes

  private describeAxes(): Record<'x' | 'y', Partial<ScaleOptionsByType<'category' | 'linear'>>> {
    const { kind, axis = {}, isBare } = this.chart;
    const { min, max, step } = axis;
    const color = this.resolve('var(--kv-text-quiet)');
    // Lines are compared with each other from the same ground; the other kinds add up, so both
    // scales must be stacked.
    const isStacked = kind !== 'line';
    // With min 0, max 24 and step 6, the ticks are 0, 6, 12, 18 and 24. Without a step the library
    // picks one, in whole numbers.
    const values = {
      type: 'linear',
      stacked: isStacked,
      min,
      max,
      beginAtZero: true,
      border: { display: false },
      grid: { color: this.resolve('var(--kv-line)'), drawTicks: false },
      ticks: {
        color,
        font: this.getFont(),
        padding: 8,
        maxRotation: 0,
        maxTicksLimit: MOST_STEPS + 1,
        stepSize: step,
        precision: 0,
        callback: (value: number | string) => writeValue(this.chart, Number(value)),
      },
    };
    // Labels that would collide are skipped, but not beside bars, where each row keeps its name.
    const labels = {
      type: 'category',
      stacked: isStacked,
      border: { display: false },
      grid: { display: false },
      ticks: { color, font: this.getFont(), maxRotation: 0, autoSkip: kind !== 'bar', autoSkipPadding: 16 },
    };
    // Bars lie on their side, so their values run along x and their labels along y.
    const [x, y] = (kind === 'bar' ? [values, labels] : [labels, values]).map((each) => ({
      ...each,
      display: !isBare,
    }));
    return { x, y } as unknown as ReturnType<Drawing['describeAxes']>;
  }

  // --------------------------------------------------------------------------------------------- what is written

  private describeTooltip(): object {
    const { chart } = this;
    // Gives the series and the place of the value in it. A touch on the third piece of a pie means
    // the third series and its value 0.
    const find = ({ datasetIndex, dataIndex }: TooltipItem<'bar'>): [ChartSeries | undefined, number] =>
      chart.kind === 'pie' ? [chart.series[dataIndex], 0] : [chart.series[datasetIndex], dataIndex];
    const write = (item: TooltipItem<'bar'>): string => {
      const [series, index] = find(item);
      const value = series?.values[index] ?? 0;
      // A text given for the value wins over the number, just as in the spoken description.
      return series?.texts?.[index] ?? writeValue(chart, value);
    };
    return {
      enabled: Boolean(chart.reactsToTouch),
      backgroundColor: this.resolve('var(--kv-bar)'),
      titleColor: this.resolve('var(--kv-bar-text)'),
      bodyColor: this.resolve('var(--kv-bar-text)'),
      titleFont: { ...this.getFont(), weight: 500 },
      bodyFont: this.getFont(),
      padding: 12,
      cornerRadius: 8,
      boxPadding: 4,
      // Who has nothing there isn't named.
      filter: (item: TooltipItem<'bar'>) => chart.kind === 'line' || Number(item.raw) !== 0,
      callbacks: {
        // In a pie the label line already names the piece. The item can be missing when the filter
        // has left nothing.
        title: ([item]: TooltipItem<'bar'>[]) => (chart.kind === 'pie' ? '' : item?.label),
        label: (item: TooltipItem<'bar'>) => writeLabel(find(item)[0]?.name ?? '', write(item)),
      },
    };
  }

  private writesAbove(): boolean {
    const { kind, reactsToTouch, series } = this.chart;
    // Asked for the padding as well as for the painting, so that room is made exactly when texts
    // are written.
    return kind === 'column' && !reactsToTouch && series.some(({ texts }) => texts);
  }

  /** Stands above the columns. */
  private writeTexts(): Plugin {
    const { series } = this.chart;
    // Fetched here and kept for the hook below, which runs when the probe is gone.
    const color = this.resolve('var(--kv-text)');
    const { family, size } = this.getFont();
    return {
      id: 'texts',
      afterDatasetsDraw: (canvas) => {
        if (!this.writesAbove()) return;
        const { ctx } = canvas;
        ctx.save();
        Object.assign(ctx, { fillStyle: color, font: `500 ${size}px ${family}`, textAlign: 'center' });
        series.forEach(({ texts }, place) => {
          canvas.getDatasetMeta(place).data.forEach(({ x, y }, index) => {
            // For a column, y is its upper end. With a font of 14 pixels the text stands 7 above
            // it; an empty text is left out.
            if (texts?.[index]) ctx.fillText(texts[index], x, y - size / 2);
          });
        });
        ctx.restore();
      },
    };
  }

  private writeMarks(): Plugin {
    const { marks = [] } = this.chart;
    const [lineColor, color] = [this.resolve('var(--kv-line)'), this.resolve('var(--kv-text-quiet)')];
    const { family, size } = this.getFont();
    return {
      id: 'marks',
      // Runs before the datasets, so the lines lie behind the data.
      beforeDatasetsDraw: ({ ctx, chartArea, scales }) => {
        ctx.save();
        ctx.font = `${size}px ${family}`;
        ctx.textAlign = 'center';
        // The index counts labels along x, so marks belong to kinds that have their labels there;
        // a pie has no x scale at all.
        const places = marks.map(({ index }) => scales.x!.getPixelForValue(index));
        const widths = marks.map(({ text }) => ctx.measureText(text).width);
        // The smallest distance between neighbours, which expects the marks in ascending order. A
        // single mark gives Infinity, and so a step of 1.
        const gap = Math.min(...places.slice(1).map((x, index) => x - places[index]!));
        // Where they stand too close, every second one is drawn, or every third: the latest always is.
        const step = Math.max(1, Math.ceil((Math.max(...widths) + size) / gap));
        // Going backwards keeps the latest. With a widest text of 50, a font of 12 and a gap of
        // 25, the step is 62 / 25 rounded up, 3; of seven marks, those at 6, 3 and 0 are drawn.
        for (let place = marks.length - 1; place >= 0; place -= step) {
          const [x, half] = [places[place]!, widths[place]! / 2];
          ctx.fillStyle = lineColor;
          ctx.fillRect(x, chartArea.top, 1, chartArea.height);
          ctx.fillStyle = color;
          // At the edge, the text stays within the chart.
          const middle = Math.min(Math.max(x, chartArea.left + half), chartArea.right - half);
          ctx.fillText(marks[place]!.text, middle, chartArea.top - size / 2);
        }
        ctx.restore();
      },
    };
  }
}
