import type { GestureEvent } from '../../base/gestures.ts';
import { Observable } from '../../base/observable.ts';
import { ElementAnimation } from '../../toolkit/element-animation.ts';
import type { MonthGrid, Neighbour } from './month-grid.ts';

/** Pixels of a day. */
export const DAY_HEIGHT = 43;
/** There is room for the longest month; a shorter one leaves it empty. */
const MOST_WEEKS = 6;

interface MonthSlideEvents {
  /** The user has dragged the weeks and let go: towards another month, or back to this one. */
  pull: [towards: Neighbour];
  /** The weeks have come to rest. */
  rest: [];
}

/**
 * Moves the weeks of three months behind a window, and the window itself, so that just the weeks of one month are
 * seen. Only two layers move; nothing is drawn meanwhile.
 */
export class MonthSlide extends Observable<MonthSlideEvents> {
  private readonly window: ElementAnimation;
  private readonly weeks: ElementAnimation;
  private readonly moving = new Set<ElementAnimation>();
  private lastStep = 0;
  private grid?: MonthGrid;

  constructor(windowEl: HTMLElement, weeksEl: HTMLElement) {
    super();
    const options = { draggingCls: '', updateBoundaryOnTouchStart: false };
    this.window = ElementAnimation.create(windowEl, { ...options, disabled: true });
    // Also where a short month leaves room below it.
    const handle = windowEl.parentElement ?? windowEl;
    this.weeks = ElementAnimation.create(weeksEl, { ...options, handle, outOfBoundRestrictFactor: 0.3 });
    for (const layer of [this.window, this.weeks]) {
      this.own(() => layer.destroy());
      layer.addListener('animationEnd', () => this.onLayerEnd(layer));
    }
    this.weeks.addListener('drag', (_weeks, { stepY }) => {
      this.lastStep = stepY;
    });
    this.weeks.addListener('dragend', (_weeks, event) => this.fireEvent('pull', this.getPull(event)));
  }

  /** While the weeks are busy, no finger moves them. */
  setBusy(busy: boolean): void {
    this.weeks.parentBusy = busy;
  }

  /** Shows the middle month of other weeks. */
  place(grid: MonthGrid): void {
    this.grid = grid;
    this.moving.clear();
    const y = getWindowTop(grid, 0);
    this.window.setOffset({ x: 0, y });
    this.weeks.setOffset({ x: 0, y: getWeeksTop(grid, 0) });
    // The finger gets as far as the neighbours.
    this.weeks.offsetBoundary = {
      left: 0,
      right: 0,
      top: -grid.firstWeek(1) * DAY_HEIGHT - y,
      bottom: -grid.firstWeek(-1) * DAY_HEIGHT - y,
    };
  }

  /** Moves on to a neighbour, or back to where the shown month stands. */
  slideTo(neighbour: Neighbour): void {
    const { grid, moving } = this;
    if (!grid) return;
    const targets = new Map([
      [this.window, getWindowTop(grid, neighbour)],
      [this.weeks, getWeeksTop(grid, neighbour)],
    ]);
    for (const [layer, y] of targets) if (layer.offset.y !== y) moving.add(layer);
    if (moving.size === 0) this.fireEvent('rest');
    for (const layer of moving) layer.setOffset({ x: 0, y: targets.get(layer) as number }, true);
  }

  private onLayerEnd(layer: ElementAnimation): void {
    if (this.moving.delete(layer) && this.moving.size === 0) this.fireEvent('rest');
  }

  /** A finger that has turned back at the end wants to stay. */
  private getPull({ deltaY, cancelled }: GestureEvent): Neighbour {
    if (cancelled || Math.abs(deltaY) <= 3 || deltaY * this.lastStep < 0) return 0;
    return deltaY < 0 ? 1 : -1;
  }
}

/** The window is as high as the longest month and reaches up beyond the edge, by as much as its month is shorter. */
function getWindowTop(grid: MonthGrid, neighbour: Neighbour): number {
  return (grid.countWeeks(neighbour) - MOST_WEEKS) * DAY_HEIGHT;
}

function getWeeksTop(grid: MonthGrid, neighbour: Neighbour): number {
  return -grid.firstWeek(neighbour) * DAY_HEIGHT - getWindowTop(grid, neighbour);
}
