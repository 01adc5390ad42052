import { Observable } from './observable.ts';
import type { Axis, Offset } from './scroll-physics.ts';

export interface ScrollerConfig {
  direction?: 'vertical' | 'horizontal' | 'both';
  /** Whether a released drag glides on. */
  momentum?: boolean;
  /** Whether content beyond its range springs back. */
  bounces?: boolean | { x: boolean; y: boolean };
  acceleration?: number;
  friction?: number;
  springTension?: number;
  minVelocityForAnimation?: number;
  startMomentumResetTime?: number;
  threshold?: number;
}

/** How an axis bounces: from which boundary, since when and how fast (in pixels per `acceleration` ms). */
export interface BouncingData {
  axis: Axis;
  offset: number;
  time: number;
  velocity: number;
}

/** Positions in events are scroll positions: 0 is the start of the content, and they grow as it is scrolled. */
export interface ScrollerEvents {
  scrollstart: [scroller: Scroller, position: Offset];
  scroll: [scroller: Scroller, position: Offset];
  scrollend: [scroller: Scroller, position: Offset];
  bouncestart: [scroller: Scroller, data: BouncingData];
  bounceend: [scroller: Scroller, data: { axis: Axis }];
  beforemomentumanimationstart: [];
  momentumanimationstart: [];
  momentumanimationend: [];
}

export interface NodeInfo {
  isOnScreenVisible: boolean;
  isFullyOnScreenVisible: boolean;
  /** Top and bottom of the node, from the top of the content. */
  offsetStart: number;
  offsetEnd: number;
}

/** Moves an element inside its parent. */
export class Scroller extends Observable<ScrollerEvents> {
  /** By how much the content is moved: its y is the negative scroll position. */
  offset: Offset = { x: 0, y: 0 };
  /** Height that the content has at least, in pixels; 0 means the height of the container. */
  minHeight = 0;
  disabled = false;
  readonly container: HTMLElement;

  constructor(
    readonly el: HTMLElement,
    _config: ScrollerConfig = {},
  ) {
    super();
    this.container = el.parentElement as HTMLElement;
  }

  getOffset(): Offset {
    return { x: 0 - this.offset.x, y: 0 - this.offset.y };
  }

  scrollTo(_position: Partial<Offset>, _animate: boolean | number = false): void {}
  scrollBy(_distance: Partial<Offset>, _animate: boolean | number = false): void {}
  updateBoundary(_initial = false): void {}
  getNodeInfo(_node: Element, _y = 0): NodeInfo {
    return { isOnScreenVisible: false, isFullyOnScreenVisible: false, offsetStart: 0, offsetEnd: 0 };
  }
  stopMomentumAnimation(): void {}
  /** Stops the content where it is. */
  onDragStart(): void {}
  fireScrollEndEvent(): void {}
  enable(): void {
    this.disabled = false;
  }
  disable(): void {
    this.disabled = true;
  }
}
