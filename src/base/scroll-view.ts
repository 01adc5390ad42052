import type { IndicatorConfig } from './scroll-indicator.ts';
import { Scroller, type ScrollerConfig } from './scroller.ts';

export interface ScrollConfig extends ScrollerConfig {
  /** One indicator for each axis, the named one only, or none. */
  useIndicators?: boolean | 'vertical' | 'horizontal';
  indicatorConfig?: IndicatorConfig;
  indicatorMargin?: number;
}

/** A scroller with its indicators. */
export class ScrollView {
  readonly scroller: Scroller;

  constructor(content: HTMLElement, config: ScrollConfig = {}) {
    this.scroller = new Scroller(content, config);
  }

  showIndicators(_hover = false): this {
    return this;
  }
  hideIndicators(): void {}
  pageUp(): void {}
  pageDown(): void {}
  updateIndicatorStartposition(_start: { vertical?: number; horizontal?: number }): void {}
  onPageReload(): void {}
  isIndicatorDragging(): boolean {
    return false;
  }

  destroy(): void {
    this.scroller.destroy();
  }
}
