import type { Component } from '../base/component.ts';
import { Container } from '../base/container.ts';
import type { GestureEvent } from '../base/gestures.ts';
import type { ActiveElement } from '../base/panel-lifecycle.ts';
import type { AnyRecord } from '../base/record.ts';
import { type ScrollConfig, ScrollView } from '../base/scroll-view.ts';
import type { Scroller } from '../base/scroller.ts';
import { removeFocus } from '../core/focus.ts';
import { standsFor } from '../model/paged-store.ts';
import { IndexBar } from './index-bar.ts';
import { ListSearch, type SearchFieldConfig } from './list-search.ts';
import { ListSwipe } from './list-swipe.ts';
import { PinnedHeader } from './pinned-header.ts';
import { RecordView, type RecordViewEvents } from './record-view.ts';

export interface ListEvents<R extends AnyRecord = AnyRecord> extends RecordViewEvents<R> {
  itemtaphold: [list: List<R>, index: number, row: HTMLElement, event: GestureEvent];
  /** What stands around the rows is up to date as well. */
  afterrefresh: [list: List<R>];
  nodehighlighted: [list: List<R>, position: number, index: number];
  /** A page is about to be loaded, and has been. */
  pageReload: [];
  pageReloaded: [];
}

/** Adds something to a list, such as paging. */
export interface ListPlugin {
  init(list: List): void;
}

type Components = Component | Component[];

/** Room above a row that is shown again, so that one sees where it stands. */
const ROOM_ABOVE = 40;
const HIGHLIGHT_TIME = 500;
/** Less than this of the search bar isn't worth keeping. */
const SNAP_HEIGHT = 30;

/**
 * The list of the client's screens: it scrolls, groups its rows, and can have a search bar, an index, buttons behind
 * its rows, and more rows than the page would hold.
 *
 *     List.create<List<Cost>>({ store, itemTpl: ({ info }) => markup`<b>${info}</b>`, grouped: true });
 */
export class List<R extends AnyRecord = AnyRecord> extends RecordView<R> {
  declare readonly Events: ListEvents<R>;
  override baseCls = 'x-list';
  override drawAllUpTo = 50;
  grouped = false;
  /** The heading of the first visible group stays at the upper edge. */
  pinHeaders = true;
  /** The heading shows only once: within the rows, or at the edge. */
  transparentHeaders = true;
  /** Headings in the middle; the one at the edge shows while the list moves. */
  centeredHeaders = false;
  indexBar = false;
  hasSearchField = false;
  searchFieldConfig: SearchFieldConfig = {};
  /** Scroll with the rows, above and below them. */
  topElement: Components = [];
  bottomElement: Components = [];
  /** Stay above the rows. */
  topElementFixed: Components = [];
  /** A touch takes the focus from every field, not only from the list's own. */
  removeFocusOnScroll = false;
  clearSelectionOnDeactivate = true;
  /** Free space below the rows, in pixels. */
  extraPadding = 0;
  scroll: ScrollConfig = {};
  plugins: ListPlugin[] = [];

  scroller!: Scroller;
  scrollView!: ScrollView;
  search?: ListSearch<R>;
  readonly swipeList: ListSwipe<R> = new ListSwipe<R>(this);

  /** Holds the rows, and what plug-ins put beside them. */
  itemsEl!: HTMLElement;
  private fixedStrip!: Container;
  private floatingStrip!: Container;
  private bottomStrip!: Container;
  private pinned?: PinnedHeader;
  private index?: IndexBar;
  private hasScrolled = false;
  private shownWidth = 0;
  private rowsTop?: number;
  /** By how much the rows stand apart from their place, since moving content can't be moved by anybody else. */
  private displacement = 0;

  protected override initComponent(): void {
    if (this.hasSearchField) this.search = new ListSearch<R>(this, this.searchFieldConfig);
    super.initComponent();
    this.setExtraPadding(this.extraPadding);
    this.listenToScroller();
    this.listenToFingers();
    this.addListener('pageReload', () => this.scrollView.onPageReload());
    this.addListener('pageReloaded', () => this.scrollView.onScroll());
    for (const plugin of this.plugins) plugin.init(this as unknown as List);
  }

  // ------------------------------------------------------------------------------------------------- the frame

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
    const config = { acceleration: 30, useIndicators: !this.indexBar, ...this.scroll };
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
    const { bar } = this.search ?? {};
    if (bar) this.placeSearchBar(bar, Boolean(this.searchFieldConfig.searchBarFixed));
  }

  /** The search bar stands next to the rows. */
  placeSearchBar(bar: Container, fixed: boolean): void {
    bar.owner?.detach(bar);
    (fixed ? this.fixedStrip : this.floatingStrip).add(bar);
    this.rowsTop = undefined;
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
    this.createIndexBar();
    const observer = new ResizeObserver(() => this.onResize());
    observer.observe(this.scroller.container);
    observer.observe(this.itemsEl);
    this.own(() => observer.disconnect());
    for (let { owner } = this as Component; owner; owner = owner.owner) {
      this.listenTo(owner, 'deactivate', () => this.onDeactivate());
    }
  }

  private onDeactivate(): void {
    if (this.clearSelectionOnDeactivate) this.getSelectionModel().deselectAll();
  }

  private createHeader(): void {
    this.pinned?.el.remove();
    this.pinned = undefined;
    if (!this.grouped || !this.pinHeaders) return;
    this.pinned = new PinnedHeader(this.rows, this.centeredHeaders, this.transparentHeaders);
    this.scroller.container.append(this.pinned.el);
  }

  private createIndexBar(): void {
    this.index?.destroy();
    this.index = undefined;
    this.el.classList.toggle('x-list-indexed', this.indexBar && this.grouped);
    if (!this.indexBar || !this.grouped) return;
    const hasSearchField = this.hasSearchField && !this.searchFieldConfig.searchBarFixed;
    this.index = IndexBar.create({ hasSearchField, listeners: { index: (_bar, key) => this.onIndex(key) } });
    this.index.render(this.el);
    this.updateIndexBar();
  }

  private updateIndexBar(): void {
    const { indexLimit = 0 } = this.searchFieldConfig;
    this.index?.setVisible(this.store.getCount() >= Math.max(1, indexLimit));
  }

  private onIndex(key: string): void {
    if (key === 'search') {
      this.scroller.scrollTo({ y: 0 });
      return;
    }
    const groups = this.store.getGroups();
    const isFrom = (name: unknown): boolean => String(name).localeCompare(key, undefined, { sensitivity: 'base' }) >= 0;
    const group = groups.find(({ name }) => isFrom(name)) ?? groups.at(-1);
    const node = group?.children[0] && this.getNode(group.children[0]);
    if (node) this.scrollToNode(node);
  }

  protected override afterLayout(): void {
    super.afterLayout();
    const { fixedOnFocus, value, enabled, fixedHeaderHeightPadding } = this.searchFieldConfig;
    this.rowsTop = undefined;
    if (fixedHeaderHeightPadding) {
      this.scroller.minHeight = this.scroller.container.clientHeight + this.floatingStrip.el.offsetHeight;
    }
    this.adaptToWidth();
    this.showRows();
    // Only at first: whoever has left the search isn't taken back.
    if (this.search && fixedOnFocus && value !== undefined) {
      this.searchFieldConfig = { ...this.searchFieldConfig, value: undefined };
      this.showFullScreen(false, false, enabled !== false);
    }
    if (!this.hasScrolled) this.hideSearchBar();
  }

  private onResize(): void {
    this.rowsTop = undefined;
    this.rows.forgetPositions();
    this.adaptToWidth();
    this.showRows();
  }

  /** Rows have another height then, and room for more or fewer buttons. */
  private adaptToWidth(): void {
    const { clientWidth } = this.el;
    if (clientWidth === this.shownWidth || clientWidth === 0) return;
    const isFirst = this.shownWidth === 0;
    this.shownWidth = clientWidth;
    this.swipeList.measure();
    if (isFirst) return;
    this.refresh();
    this.rows.learnHeights();
  }

  // --------------------------------------------------------------------------------------------------- scrolling

  private listenToScroller(): void {
    this.scroller.addListener({
      scrollstart: () => {
        this.hasScrolled = true;
        this.hideSwipeEl();
        this.pinned?.fade(true);
      },
      scroll: () => this.showRows(),
      scrollend: () => this.onScrollEnd(),
    });
  }

  private onScrollEnd(): void {
    this.pinned?.fade(false);
    if (this.displacement) {
      const { offset } = this.scroller;
      const distance = this.displacement;
      this.displace(0);
      this.scroller.setOffset({ ...offset, y: offset.y + distance });
    }
    if (this.searchFieldConfig.hideSearchBar && !this.grouped && !this.isShownInFullscreen) this.snapSearchBar();
  }

  protected override showRows(): void {
    const { clientHeight } = this.scroller.container;
    if (!this.rendered || clientHeight === 0) return;
    const top = this.getPosition();
    this.rows.show(top, top + clientHeight);
    this.pinned?.update(top);
  }

  /** The upper edge of what can be seen, from the top of the rows. */
  private getPosition(): number {
    this.rowsTop ??= this.getTop(this.rows.el);
    return this.scroller.getOffset().y - this.rowsTop;
  }

  private getTop(el: Element): number {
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

  private getHeaderHeight(): number {
    return this.pinned ? this.rows.headerHeight : 0;
  }

  protected override getFirstVisible(): number {
    return this.rows.rowAt(this.getPosition() + this.getHeaderHeight());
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

  /** The row of the first record, or of the first one in which a field is empty. */
  getFirstNode(emptyField?: string): HTMLElement | undefined {
    const index = this.store.records.findIndex(({ data }) => !emptyField || !data[emptyField]);
    return index < 0 ? undefined : this.getNode(index);
  }

  /** The indicator of the scroll position begins below what stands above the rows. */
  updateScrollView(): void {
    this.scrollView.updateIndicatorStartposition({ vertical: this.floatingStrip.el.offsetHeight });
  }

  /** Marks a row for a moment; with a position, the list is scrolled there first. */
  highlightNode(index: number, position?: number): void {
    if (typeof position === 'number') {
      this.scroller.updateBoundary();
      this.scroller.scrollTo({ y: position });
      this.fireEvent('nodehighlighted', this, position, index);
    }
    const row = this.getNode(index);
    row?.classList.add('fieldClicked');
    this.later(HIGHLIGHT_TIME, () => row?.classList.remove('fieldClicked'));
  }

  /** Shows the row again by which its screen was left. */
  highLightListEl({ activeId, byId, scrollPosition = 0 }: ActiveElement): void {
    if (!byId) {
      this.highlightNode(activeId as number, scrollPosition);
      return;
    }
    const index = this.store.records.findIndex((record) => standsFor(record, byId, activeId ?? ''));
    const row = this.getNode(index);
    if (!row) return;
    const isVisible = this.isNodeVisible(index, scrollPosition);
    this.highlightNode(index, isVisible ? scrollPosition : Math.abs(this.getTop(row) - ROOM_ABOVE));
  }

  // ------------------------------------------------------------------------------------------------------- rows

  protected override beforeRefresh(): void {
    this.swipeList.hideSwipeEl();
    this.updateIndexBar();
    this.pinned?.reset();
  }

  protected override afterRefresh(): void {
    if (!this.rendered) return;
    this.scroller.updateBoundary();
    if (!this.hasScrolled) this.hideSearchBar();
    this.fireEvent('afterrefresh', this);
  }

  protected override prepareRecord(record: R): void {
    this.swipeList.prepare(record);
  }

  protected override onRowsDrawn(rows: readonly HTMLElement[]): void {
    for (const row of rows) this.swipeList.drawButtons(row, this.getRecord(row) as R);
    super.onRowsDrawn(rows);
  }

  setGrouped(grouped: boolean): void {
    if (grouped === this.grouped) return;
    this.grouped = grouped;
    this.el.classList.toggle('x-list-flat', !grouped);
    this.createHeader();
    this.createIndexBar();
    this.refresh();
  }

  setExtraPadding(height = 0): void {
    this.extraPadding = height;
    this.itemsEl.style.marginBottom = height ? `${height}px` : '';
  }

  // ------------------------------------------------------------------------------------------ taps and swiped rows

  private listenToFingers(): void {
    this.listen(this.itemsEl, 'fingerdown', () => {
      if (this.removeFocusOnScroll) removeFocus();
      else this.search?.field.blur();
    });
    this.listen(this.itemsEl, 'swipe', (event) => this.swipeList.onSwipe(event));
    this.listen(this.itemsEl, 'drag', (event) => this.swipeList.onDrag(event));
    this.listen(this.itemsEl, 'dragend', (event) => this.swipeList.onDragEnd(event));
    this.listen(this.itemsEl, 'taphold', (event) => this.onTapHold(event));
  }

  private onTapHold(event: GestureEvent): void {
    const row = (event.target as Element).closest<HTMLElement>('.x-list-item');
    const record = row && this.getRecord(row);
    if (!record || this.swipeList.swipeEl || this.getListButton(event.target as Element)) return;
    this.release();
    if (this.onItemTap(row, event)) this.fireEvent('itemtaphold', this, this.store.indexOf(record), row, event);
  }

  protected override selectsByTap(): boolean {
    return true;
  }

  protected override canPress(): boolean {
    return !this.swipeList.swipeEl;
  }

  protected override interceptTap(event: GestureEvent, button?: HTMLElement, name?: string): boolean {
    if (this.swipeList.swipeEl && !button) {
      this.hideSwipeEl();
      return true;
    }
    if (button?.matches('.ux-list-button-swipeIndicator')) this.doSwipe(this.getRecord(button));
    return super.interceptTap(event, button, name);
  }

  protected override onButtonTap(record: R, name: string, event: GestureEvent): void {
    if (name === 'more') this.swipeList.showMore(record, (chosen) => super.onButtonTap(record, chosen, event));
    else super.onButtonTap(record, name, event);
  }

  /** Opens the buttons behind a record's row, or closes them. */
  doSwipe(record?: R, duration?: number): void {
    this.swipeList.doSwipe(record, duration);
  }

  hideSwipeEl(): void {
    this.swipeList.hideSwipeEl();
  }

  protected override onKeyDown(event: KeyboardEvent): void {
    this.swipeList.onKeyDown(event);
    if (!event.defaultPrevented) super.onKeyDown(event);
  }

  // ------------------------------------------------------------------------------------------------------ search

  get searchField() {
    return this.search?.field;
  }

  get isShownInFullscreen(): boolean {
    return this.search?.isShownInFullscreen ?? false;
  }

  /** The list covers the screen, with the search bar at the top. */
  showFullScreen(animate = true, focus = true, enable = true): void {
    this.search?.showFullScreen(animate, focus, enable);
  }

  removeFullScreen(): void {
    this.search?.removeFullScreen();
  }

  /** What the cancel button does. */
  onCancel(): void {
    this.search?.onCancel();
  }

  /** Shows a text in the search field without searching for it. */
  setSearchFieldValue(value: string): void {
    this.search?.field.setValue(value);
  }

  onSearchFieldInput(): void {
    this.search?.search();
  }

  hideTopEls(): void {
    for (const element of [...this.fixedStrip.items, ...this.floatingStrip.items]) element.hide();
  }

  /** Scrolls what stands above the rows out of view before the list is seen. */
  private hideSearchBar(): void {
    if (!this.searchFieldConfig.hideSearchBar || this.scroller.container.clientHeight === 0) return;
    const row = this.getFirstNode('notFirstNode');
    if (row) {
      const top = this.getTop(row) - this.getHeaderHeight();
      this.scroller.minHeight = this.scroller.container.clientHeight + top;
      this.scroller.scrollTo({ y: top });
    }
    this.updateScrollView();
  }

  /** The search bar shows as a whole or not at all. */
  private snapSearchBar(): void {
    const row = this.getFirstNode();
    const top = row ? this.getTop(row) : 0;
    const { y } = this.scroller.getOffset();
    if (y >= top || y <= 0) return;
    this.scroller.scrollTo({ y: top - SNAP_HEIGHT < y ? top : 0 }, true);
  }

  protected override onDestroy(): void {
    const { bar } = this.search ?? {};
    bar?.destroy();
    // These belong to the screen, which may show them again.
    for (const strip of [this.fixedStrip, this.bottomStrip]) strip.removeAll(false);
    super.onDestroy();
    this.scrollView.destroy();
  }
}

function createDiv(cls: string): HTMLElement {
  const el = document.createElement('div');
  el.className = cls;
  return el;
}
