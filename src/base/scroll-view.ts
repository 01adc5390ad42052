import { Indicator, type IndicatorConfig, thumbExtent } from './scroll-indicator.ts';
import { listenToInput } from './scroll-input.ts';
import { Scroller, type ScrollerConfig } from './scroller.ts';

export interface ScrollConfig extends ScrollerConfig {
  /** One indicator for each axis that scrolls, only the one that is named, or none. */
  useIndicators?: boolean | 'vertical' | 'horizontal';
  indicatorConfig?: IndicatorConfig;
  /** Pixels between the thumb and the ends of its track. */
  indicatorMargin?: number;
}

type IndicatorType = Indicator['type'];

const PAGE_TIME = 200;

/** A scrolling area: content that moves within its parent, and indicators that show where it stands. */
export class ScrollView {
  readonly scroller: Scroller;
  readonly indicators: Partial<Record<IndicatorType, Indicator>> = {};
  /** Where the track of an indicator begins, when something fixed stands above the content. */
  readonly indicatorStartPosition: Record<IndicatorType, number> = { vertical: 0, horizontal: 0 };
  private readonly margin: number;

  constructor(content: HTMLElement, config: ScrollConfig = {}) {
    const { useIndicators = true, indicatorConfig, indicatorMargin = 4, ...scrollerConfig } = config;
    this.margin = indicatorMargin;
    this.scroller = new Scroller(content, scrollerConfig);
    this.scroller.own(() => this.destroyScrollView());
    listenToInput(this.scroller);
    for (const type of ['vertical', 'horizontal'] as const) {
      const isWanted = useIndicators === true || useIndicators === type;
      if (isWanted && this.scroller[type]) this.addIndicator(type, indicatorConfig);
    }
    this.scroller.addListener({
      scrollstart: () => this.showIndicators(),
      scrollend: () => this.hideIndicators(),
      scroll: () => this.onScroll(),
      offsetboundaryupdate: () => this.updateIndicators(),
    });
  }

  private addIndicator(type: IndicatorType, config?: IndicatorConfig): void {
    const indicator = new Indicator(this.scroller.container, type, config);
    indicator.addListener({
      pageUp: () => this.page(type, -1),
      pageDown: () => this.page(type, 1),
      drag: () => this.onIndicatorDrag(indicator),
    });
    this.indicators[type] = indicator;
  }

  private updateIndicators(): void {
    this.each((indicator) => {
      const { type } = indicator;
      indicator.updateIndicatorSizes(this.scroller.getAxis(type), this.indicatorStartPosition[type], this.margin);
    });
    this.onScroll();
  }

  private each(fn: (indicator: Indicator) => void): void {
    for (const indicator of Object.values(this.indicators)) fn(indicator);
  }

  /** Puts the indicators where the content stands. A thumb that is dragged leads and isn't led. */
  onScroll(): void {
    if (this.isIndicatorDragging()) return;
    this.each((indicator) => {
      const { type } = indicator;
      const start = this.indicatorStartPosition[type];
      const { offset, size } = thumbExtent(this.scroller.getAxis(type), start, this.margin);
      indicator.setSize(size);
      indicator.setOffset(offset);
    });
  }

  private onIndicatorDrag(indicator: Indicator): void {
    const { position, range } = this.scroller.getAxis(indicator.type);
    this.move(indicator.type, indicator.getOffsetInPercent() * range - position, 0);
  }

  private page(type: IndicatorType, direction: 1 | -1): void {
    this.move(type, direction * this.scroller.getAxis(type).container, PAGE_TIME);
  }

  private move(type: IndicatorType, distance: number, duration: number): void {
    this.scroller.scrollStep(type === 'vertical' ? { x: 0, y: distance } : { x: distance, y: 0 }, duration);
  }

  pageUp(): void {
    this.page('vertical', -1);
  }

  pageDown(): void {
    this.page('vertical', 1);
  }

  showIndicators(): this {
    this.each((indicator) => indicator.show());
    return this;
  }

  hideIndicators(): void {
    this.each((indicator) => indicator.hide());
  }

  updateIndicatorStartposition(start: Partial<Record<IndicatorType, number>>): void {
    Object.assign(this.indicatorStartPosition, start);
    this.updateIndicators();
  }

  /** The content is about to be replaced: a thumb that is held is let go. */
  onPageReload(): void {
    this.each((indicator) => indicator.release());
    this.hideIndicators();
  }

  isIndicatorDragging(): boolean {
    return Object.values(this.indicators).some((indicator) => indicator.isDragging);
  }

  destroyScrollView(): void {
    this.each((indicator) => indicator.destroy());
  }

  destroy(): void {
    this.scroller.destroy();
  }
}
