import { logError } from '../core/log.ts';
import type { Chart, DrawnChart } from './chart.ts';

type Draw = (element: HTMLElement, chart: Chart) => DrawnChart;

let draw: Draw | undefined;
let loading: Promise<boolean> | undefined;

/** Loads what draws charts, once; answers whether it is there. */
export function loadCharts(): Promise<boolean> {
  loading ??= load();
  return loading;
}

async function load(): Promise<boolean> {
  try {
    draw = (await import('./chart-drawing.ts')).draw;
    return true;
  } catch (error) {
    loading = undefined;
    logError('Charts could not be loaded', String(error));
    return false;
  }
}

/** Fills the element with a chart, at the latest when charts can be drawn. */
export function drawChart(element: HTMLElement, chart: Chart): DrawnChart {
  if (draw) return draw(element, chart);
  let isWanted = true;
  let drawn: DrawnChart | undefined;
  loadCharts().then(() => {
    if (isWanted) drawn = draw?.(element, chart);
  });
  return {
    clear() {
      isWanted = false;
      drawn?.clear();
    },
  };
}
