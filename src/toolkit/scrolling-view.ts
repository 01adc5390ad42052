import type { Component } from '../base/component.ts';
import { Container } from '../base/container.ts';
import { createDiv } from '../base/dom.ts';
import type { AnyRecord } from '../base/record.ts';
import { type ScrollConfig, ScrollView } from '../base/scroll-view.ts';
import type { Scroller } from '../base/scroller.ts';
import { PinnedHeader } from './pinned-header.ts';
import { RecordView } from './record-view.ts';

type Components = Component | Component[];

/** Rows that scroll, with room for other components above and below them. */
export class ScrollingView<R extends AnyRecord = AnyRecord> extends RecordView<R> {
  override drawAllUpTo = 50;
  grouped = false;
  /** The heading of the first visible group stays at the upper edge. */
  pinHeaders = true;
  /** The heading shows only once: within the rows, or at the edge. */
  transparentHeaders = true;
  /** Headings in the middle; the one at the edge shows while the list moves. */
  centeredHeaders = false;
  /** Scroll with the rows, above and below them. */
  topElement: Components = [];
  bottomElement: Components = [];
  /** Stay above the rows. */
  topElementFixed: Components = [];
  /** Free space below the rows, in pixels. */
  extraPadding = 0;
  scroll: ScrollConfig = {};

  scroller!: Scroller;
  scrollView!: ScrollView;
  /** Holds the rows, and what plug-ins put beside them. */
  itemsEl!: HTMLElement;
  protected fixedStrip!: Container;
  protected floatingStrip!: Container;
  private bottomStrip!: Container;
  private pinned?: PinnedHeader;
  private shownWidth = 0;
  private rowsTop?: number;
  /** By how much the rows stand apart from their place, since moving content can't be moved by anybody else. */
  private displacement = 0;

  protected override initComponent(): void {
    super.initComponent();
    this.setExtraPadding(this.extraPadding);
    this.scroller.addListener({
      scrollstart: () => this.onScrollStart(),
      scroll: () => this.showRows(),
      scrollend: () => this.onScrollEnd(),
    });
  }

  protected override createItemsEl(): HTMLElement {
    const body = createDiv('x-list-body');
    const content = createDiv('x-list-content');
    this.itemsEl = createDiv('x-list-parent');
    body.append(content);
    this.createStrips();
    content.append(this.floatingStrip.el, this.itemsEl, this.bottomStrip.el);
    this.el.append(this.fixedStrip.el, body);
    this.addCls(
      this.transparentHeaders ? 'transparentHeader' : '',
      this.centeredHeaders ? 'centeredHeader' : '',
      this.grouped ? '' : 'x-list-flat',
    );
    const config = { acceleration: 30, ...this.scroll };
    this.scrollView = new ScrollView(content, config);
    this.scroller = this.scrollView.scroller;
    return this.itemsEl;
  }

  private createStrips(): void {
    const create = (cls: string, elements: Components): Container => {
      // The last one of an option's list stands at the top.
      const strip = Container.create({ cls, items: [elements].flat().reverse() });
      strip.owner = this;
      return strip;
    };
    this.fixedStrip = create('topElFixed', this.topElementFixed);
    this.floatingStrip = create('topElFloating', this.topElement);
    this.bottomStrip = create('bottomEl', this.bottomElement);
  }

  protected override getChildren(): Component[] {
    return this.fixedStrip ? [this.fixedStrip, this.floatingStrip, this.bottomStrip] : [];
  }

  protected override isGrouped(): boolean {
    return this.grouped;
  }

  protected override getHeaderCls(): string {
    return this.centeredHeaders ? 'centeredHeader' : '';
  }

  protected override afterRender(): void {
    super.afterRender();
    this.createHeader();
    const observer = new ResizeObserver(() => this.onResize());
    observer.observe(this.scroller.container);
    observer.observe(this.itemsEl);
    this.own(() => observer.disconnect());
  }

  private createHeader(): void {
    this.pinned?.el.remove();
    this.pinned = undefined;
    if (!this.grouped || !this.pinHeaders) return;
    this.pinned = new PinnedHeader(this.rows, this.centeredHeaders, this.transparentHeaders);
    this.scroller.container.append(this.pinned.el);
  }

  setGrouped(grouped: boolean): void {
    if (grouped === this.grouped) return;
    this.grouped = grouped;
    this.el.classList.toggle('x-list-flat', !grouped);
    this.createHeader();
    this.refresh();
  }

  setExtraPadding(height = 0): void {
    this.extraPadding = height;
    this.itemsEl.style.marginBottom = height ? `${height}px` : '';
  }

  protected override afterLayout(): void {
    super.afterLayout();
    this.onResize();
  }

  private onResize(): void {
    this.forgetPositions();
    const { clientWidth } = this.el;
    if (clientWidth !== 0 && clientWidth !== this.shownWidth) {
      const isFirst = this.shownWidth === 0;
      this.shownWidth = clientWidth;
      this.onWidthChange(isFirst);
    }
    this.showRows();
  }

  /** Rows may have another height then. */
  protected onWidthChange(isFirst: boolean): void {
    if (isFirst) return;
    this.refresh();
    this.rows.learnHeights();
  }

  protected forgetPositions(): void {
    this.rowsTop = undefined;
    this.rows.forgetPositions();
  }

  protected override beforeRefresh(): void {
    super.beforeRefresh();
    this.pinned?.reset();
  }

  // --------------------------------------------------------------------------------------------------- scrolling

  protected onScrollStart(): void {
    this.pinned?.fade(true);
  }

  protected onScrollEnd(): void {
    this.pinned?.fade(false);
    if (!this.displacement) return;
    const { offset } = this.scroller;
    const distance = this.displacement;
    this.displace(0);
    this.scroller.setOffset({ ...offset, y: offset.y + distance });
  }

  protected override showRows(): void {
    const { clientHeight } = this.scroller.container;
    if (!this.rendered || clientHeight === 0) return;
    const top = this.getPosition();
    this.rows.show(top, top + clientHeight);
    this.pinned?.update(top);
  }

  /** How far below the upper edge of what can be seen a row begins; about so far while it isn't drawn. */
  protected getRowTop(index: number): number {
    return this.rows.topOf(index) - this.getPosition();
  }

  /** The upper edge of what can be seen, from the top of the rows. */
  private getPosition(): number {
    this.rowsTop ??= this.getTop(this.rows.el);
    return this.scroller.getOffset().y - this.rowsTop;
  }

  protected getTop(el: Element): number {
    return el.getBoundingClientRect().top - this.scroller.el.getBoundingClientRect().top;
  }

  /** What the user looks at stays where it is when rows above it turn out to be higher or lower than expected. */
  protected override onRowsMoved(distance: number): void {
    const { isScrolling, offset } = this.scroller;
    if (isScrolling) this.displace(this.displacement - distance);
    else this.scroller.setOffset({ ...offset, y: offset.y - distance });
  }

  private displace(distance: number): void {
    this.displacement = distance;
    this.itemsEl.style.marginTop = distance ? `${distance}px` : '';
    this.rowsTop = undefined;
  }

  protected getHeaderHeight(): number {
    return this.pinned ? this.rows.headerHeight : 0;
  }

  protected override getFirstVisible(): number {
    return this.rows.rowAt(this.getPosition() + this.getHeaderHeight());
  }

  protected override isInView(row: HTMLElement): boolean {
    return this.scroller.getNodeInfo(row).isOnScreenVisible;
  }

  protected override revealRow(row: HTMLElement): void {
    const { offsetStart, offsetEnd } = this.scroller.getNodeInfo(row);
    const top = this.scroller.getOffset().y;
    const { clientHeight } = this.scroller.container;
    const start = offsetStart - this.getHeaderHeight();
    if (start < top) this.scroller.scrollTo({ y: start });
    else if (offsetEnd > top + clientHeight) this.scroller.scrollTo({ y: offsetEnd - clientHeight });
  }

  /** Scrolls so that a row stands at the top, below the heading that stays there. */
  scrollToNode(row: HTMLElement, animate = false): void {
    this.scroller.updateBoundary();
    this.scroller.scrollTo({ y: this.getTop(row) - this.getHeaderHeight() }, animate);
  }

  /** Whether a row can be seen completely at a scroll position. */
  isNodeVisible(index: number, position = 0): boolean {
    const row = this.getNode(index);
    return row !== undefined && this.scroller.getNodeInfo(row, position).isFullyOnScreenVisible;
  }

  /** The indicator of the scroll position begins below what stands above the rows. */
  updateScrollView(): void {
    this.scrollView.updateIndicatorStartposition({ vertical: this.floatingStrip.el.offsetHeight });
  }

  hideTopEls(): void {
    for (const element of [...this.fixedStrip.items, ...this.floatingStrip.items]) element.hide();
  }

  protected override onDestroy(): void {
    // These belong to the screen, which may show them again.
    for (const strip of [this.fixedStrip, this.bottomStrip]) strip.removeAll(false);
    super.onDestroy();
    this.scrollView.destroy();
  }
}
