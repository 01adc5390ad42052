import './scroller.css';
import { Observable } from './observable.ts';
import { type Axis, nearest, type Offset, type Range } from './scroll-physics.ts';

export type Direction = 'vertical' | 'horizontal' | 'both';

/** The smallest and the largest offsets that content rests at. */
export interface OffsetBoundary {
  left: number;
  right: number;
  top: number;
  bottom: number;
}

/** Positions are scroll positions: 0 at the start of the content, growing towards its end. */
export interface ScrollAreaEvents {
  scroll: [area: ScrollArea, position: Offset];
  /** The content or its container has another size. */
  offsetboundaryupdate: [area: ScrollArea, boundary: OffsetBoundary];
}

/** One axis, in pixels. */
export interface ScrolledAxis {
  container: number;
  content: number;
  /** The scroll position; below 0 or above the range while the content is pulled. */
  position: number;
  /** The largest scroll position at rest. */
  range: number;
}

export interface NodeInfo {
  /** Some part of the node can be seen. */
  isOnScreenVisible: boolean;
  isFullyOnScreenVisible: boolean;
  /** Top and bottom of the node, in pixels from the top of the content. */
  offsetStart: number;
  offsetEnd: number;
}

const EDGES = ['left', 'right', 'top', 'bottom'] as const;

/** Content that stands at an offset within its parent. It knows the sizes of both and follows them by itself. */
export class ScrollArea extends Observable {
  declare readonly Events: ScrollAreaEvents;
  readonly container: HTMLElement;
  readonly horizontal: boolean;
  readonly vertical: boolean;
  /** By how much the content is moved: y is the scroll position with its sign turned. */
  offset: Offset = { x: 0, y: 0 };
  offsetBoundary: OffsetBoundary = { left: 0, right: 0, top: 0, bottom: 0 };
  /** Room above the content that stays open when it is pulled down; `updateBoundary` applies a new value. */
  pulledHeight = 0;

  private drawn: Offset = this.offset;
  private containerSize: Offset = { x: 0, y: 0 };
  private contentSize: Offset = { x: 0, y: 0 };

  constructor(
    readonly el: HTMLElement,
    direction: Direction,
  ) {
    super();
    this.container = el.parentElement as HTMLElement;
    this.horizontal = direction !== 'vertical';
    this.vertical = direction !== 'horizontal';
    el.classList.add('x-scroller');
    el.classList.toggle('x-scroller-horizontal', this.horizontal);
    this.container.classList.add('x-scroller-parent');
    this.followSizes();
  }

  private followSizes(): void {
    const observer = new ResizeObserver(() => this.updateBoundary());
    observer.observe(this.container);
    observer.observe(this.el);
    this.own(() => observer.disconnect());
  }

  /** The scroll position. */
  getOffset(): Offset {
    return { x: 0 - this.offset.x, y: 0 - this.offset.y };
  }

  getAxis(type: 'vertical' | 'horizontal'): ScrolledAxis {
    const axis = type === 'vertical' ? 'y' : 'x';
    return {
      container: this.containerSize[axis],
      content: this.contentSize[axis],
      position: 0 - this.offset[axis],
      range: 0 - this.getRange(axis).min,
    };
  }

  // ---------------------------------------------------------------------------------------------------- the sizes

  /** The content is at least this high, in pixels; 0 means as high as its container. */
  get minHeight(): number {
    return Number.parseFloat(this.el.style.minHeight) || 0;
  }

  set minHeight(height: number) {
    this.el.style.minHeight = height ? `${height}px` : '';
    this.updateBoundary();
  }

  /** Reads the sizes again; needed only by who can't wait for the next frame. */
  updateBoundary(): void {
    this.measure();
  }

  protected measure(): void {
    const { clientWidth, clientHeight } = this.container;
    // A hidden screen has no size; it keeps its place.
    if (clientWidth === 0 && clientHeight === 0) return;
    const { scrollWidth, scrollHeight } = this.el;
    this.containerSize = { x: clientWidth, y: clientHeight };
    this.contentSize = { x: scrollWidth, y: scrollHeight };
    this.setBoundary({
      left: this.horizontal ? Math.min(0, clientWidth - scrollWidth) : 0,
      right: 0,
      top: this.vertical ? Math.min(0, clientHeight - scrollHeight) : 0,
      bottom: this.pulledHeight,
    });
  }

  protected setBoundary(boundary: OffsetBoundary): void {
    const before = this.offsetBoundary;
    if (EDGES.every((edge) => boundary[edge] === before[edge])) return;
    this.offsetBoundary = boundary;
    this.fireEvent('offsetboundaryupdate', this, boundary);
  }

  getRange(axis: Axis): Range {
    const { left, right, top, bottom } = this.offsetBoundary;
    return axis === 'x' ? { min: left, max: right } : { min: top, max: bottom };
  }

  /** The offset within the range that is closest to another one. */
  nearestOffset({ x, y }: Offset): Offset {
    return { x: nearest(x, this.getRange('x')), y: nearest(y, this.getRange('y')) };
  }

  /** Where a node stands in the content, and whether it can be seen at a scroll position: the present one, or `y`. */
  getNodeInfo(node: Element, y = 0): NodeInfo {
    this.updateBoundary();
    const top = y || -this.offset.y;
    const bottom = top + this.containerSize.y;
    const box = node.getBoundingClientRect();
    const offsetStart = box.top - this.el.getBoundingClientRect().top;
    const offsetEnd = offsetStart + box.height;
    const isOnScreenVisible = offsetEnd > top && offsetStart < bottom;
    return {
      isOnScreenVisible,
      isFullyOnScreenVisible: isOnScreenVisible && offsetStart >= top && offsetEnd <= bottom,
      offsetStart,
      offsetEnd,
    };
  }

  // ---------------------------------------------------------------------------------------------------- the place

  protected put(offset: Offset): void {
    this.offset = offset;
    this.draw();
  }

  protected draw(): void {
    const { offset, drawn } = this;
    if (offset.x === drawn.x && offset.y === drawn.y) return;
    this.drawn = offset;
    this.place(offset);
    this.fireEvent('scroll', this, this.getOffset());
  }

  /** Shows the content at an offset, on whole pixels of the screen so that text stays sharp. */
  protected place({ x, y }: Offset): void {
    const round = (value: number): number => Math.round(value * devicePixelRatio) / devicePixelRatio;
    this.el.style.transform = `translate3d(${round(x)}px, ${round(y)}px, 0)`;
  }
}
