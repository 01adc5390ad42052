import { now } from '../../base/clock.ts';
import type { MonthGrid } from './month-grid.ts';

/** Something that takes up time, drawn as a bar over its days. */
export interface TimeBar {
  fromDate: Date;
  toDate: Date;
  /** Stands at the beginning of the bar. */
  name?: string;
}

/** A shorter part of a day has no room for a name, however wide the page is. */
const SHORTEST_NAMED = 1 / 4;

/** Draws periods over the days, a piece for each week. Styles say how high they are. */
export function drawTimeBars(bars: readonly TimeBar[], grid: MonthGrid, cls: string): DocumentFragment {
  const time = now();
  const pieces = document.createDocumentFragment();
  for (const { fromDate, toDate, name } of bars) {
    const parts = grid.cutIntoWeeks(fromDate, toDate);
    for (const [index, { week, from, to }] of parts.entries()) {
      const piece = document.createElement('div');
      piece.className = `selection ${cls}`;
      piece.classList.toggle('past', toDate.getTime() < time);
      piece.classList.toggle('start', index === 0);
      piece.classList.toggle('end', index === parts.length - 1);
      piece.style.setProperty('--week', String(week));
      piece.style.left = toPercent(from);
      piece.style.width = toPercent(to - from);
      if (name && index === 0 && to - from >= SHORTEST_NAMED) piece.append(createLabel(name));
      pieces.append(piece);
    }
  }
  return pieces;
}

function toPercent(days: number): string {
  return `${(days / 7) * 100}%`;
}

function createLabel(name: string): HTMLElement {
  const label = document.createElement('span');
  label.textContent = name;
  return label;
}
