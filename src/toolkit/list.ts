import type { Component } from '../base/component.ts';
import type { Container } from '../base/container.ts';
import type { GestureEvent } from '../base/gestures.ts';
import type { ActiveElement, RowPlace } from '../base/panel-lifecycle.ts';
import type { AnyRecord } from '../base/record.ts';
import { removeFocus } from '../core/focus.ts';
import { standsFor } from '../model/paged-store.ts';
import { IndexBar } from './index-bar.ts';
import { ListSearch, type SearchFieldConfig } from './list-search.ts';
import { ListSwipe } from './list-swipe.ts';
import type { RecordViewEvents } from './record-view.ts';
import { ScrollingView } from './scrolling-view.ts';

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

/** Room above a row that is shown again, so that one sees where it stands. */
const ROOM_ABOVE = 40;
const HIGHLIGHT_TIME = 500;
/** To the place where a list was left. */
const MOST_STEPS = 5;
/** Less than this of the search bar isn't worth keeping. */
const SNAP_HEIGHT = 30;

/**
 * The list of the client's screens: it scrolls, groups its rows, and can have a search bar, an index, buttons behind
 * its rows, and more rows than the page would hold.
 *
 *     List.create<List<Cost>>({ store, itemTpl: ({ info }) => markup`<b>${info}</b>`, grouped: true });
 */
export class List<R extends AnyRecord = AnyRecord> extends ScrollingView<R> {
  declare readonly Events: ListEvents<R>;
  override baseCls = 'x-list';
  indexBar = false;
  hasSearchField = false;
  searchFieldConfig: SearchFieldConfig = {};
  /** A touch takes the focus from every field, not only from the list's own. */
  removeFocusOnScroll = false;
  clearSelectionOnDeactivate = true;
  plugins: ListPlugin[] = [];

  search?: ListSearch<R>;
  readonly swipeList: ListSwipe<R> = new ListSwipe<R>(this);
  private index?: IndexBar;
  private hasScrolled = false;

  protected override initComponent(): void {
    if (this.indexBar) this.scroll = { useIndicators: false, ...this.scroll };
    super.initComponent();
    this.createSearch();
    this.listenToFingers();
    this.addListener('pageReload', () => this.scrollView.onPageReload());
    this.addListener('pageReloaded', () => this.scrollView.onScroll());
    for (const plugin of this.plugins) plugin.init(this as unknown as List);
  }

  protected override afterRender(): void {
    super.afterRender();
    this.createIndexBar();
    for (let { owner } = this as Component; owner; owner = owner.owner) {
      this.listenTo(owner, 'deactivate', () => this.onDeactivate());
    }
  }

  private onDeactivate(): void {
    if (this.clearSelectionOnDeactivate) this.getSelectionModel().deselectAll();
  }

  protected override afterLayout(): void {
    super.afterLayout();
    this.openSearch();
    this.hideSearchBar();
  }

  protected override onWidthChange(isFirst: boolean): void {
    this.swipeList.measure();
    super.onWidthChange(isFirst);
  }

  protected override onScrollStart(): void {
    super.onScrollStart();
    this.hasScrolled = true;
    this.hideSwipeEl();
  }

  protected override onScrollEnd(): void {
    super.onScrollEnd();
    if (this.searchFieldConfig.hideSearchBar && !this.grouped && !this.isShownInFullscreen) this.snapSearchBar();
  }

  // -------------------------------------------------------------------------------------------------------- rows

  protected override beforeRefresh(): void {
    super.beforeRefresh();
    this.swipeList.hideSwipeEl();
    this.updateIndexBar();
  }

  protected override afterRefresh(): void {
    super.afterRefresh();
    if (!this.rendered) return;
    this.scroller.updateBoundary();
    this.hideSearchBar();
    this.fireEvent('afterrefresh', this);
  }

  protected override prepareRecord(record: R): void {
    this.swipeList.prepare(record);
  }

  protected override onRowsDrawn(rows: readonly HTMLElement[]): void {
    for (const row of rows) this.swipeList.describe(row, this.getRecord(row) as R);
    super.onRowsDrawn(rows);
  }

  /** The row of the first record, or of the first one in which a field is empty. */
  getFirstNode(emptyField?: string): HTMLElement | undefined {
    const index = this.store.records.findIndex(({ data }) => !emptyField || !data[emptyField]);
    return index < 0 ? undefined : this.getNode(index);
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

  /** The first row that can be seen as a whole. */
  getFirstRow(): RowPlace | undefined {
    const index = this.getFirstVisible();
    return this.shown[index] && { index, top: this.getRowTop(index) };
  }

  /** Scrolls to where the list was left, and answers the position. */
  returnTo({ scrollPosition = 0, firstRow }: ActiveElement): number {
    const { scroller } = this;
    // The screen may be ready before it was laid out.
    this.showRows();
    scroller.updateBoundary();
    scroller.scrollTo({ y: scrollPosition });
    // Rows that are drawn on the way turn out to be higher or lower than expected.
    for (let step = 0; firstRow && step < MOST_STEPS; step++) {
      const distance = this.getRowTop(firstRow.index) - firstRow.top;
      if (Math.abs(distance) < 1) break;
      scroller.scrollBy({ y: distance });
    }
    return scroller.getOffset().y;
  }

  /** Shows the row again by which its screen was left. */
  highLightListEl(element: ActiveElement): void {
    const { activeId, byId } = element;
    const scrollPosition = this.returnTo(element);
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

  // --------------------------------------------------------------------------------------------------- index bar

  override setGrouped(grouped: boolean): void {
    super.setGrouped(grouped);
    this.createIndexBar();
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
    const touched = (event.target as Element).closest<HTMLElement>('.x-list-item');
    const record = touched && this.takeRecord(touched);
    const row = record && this.getNode(record);
    if (!row || this.swipeList.swipeEl || this.getListButton(event.target as Element)) return;
    this.release();
    if (!this.hasListener('itemtaphold') || !this.onItemTap(row, event)) return;
    // Lifting the finger is no tap then.
    event.preventDefault();
    this.fireEvent('itemtaphold', this, this.store.indexOf(record), row, event);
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

  private createSearch(): void {
    if (!this.hasSearchField) return;
    this.search = new ListSearch<R>(this, this.searchFieldConfig);
    this.placeSearchBar(this.search.bar, Boolean(this.searchFieldConfig.searchBarFixed));
  }

  /** The search bar stands next to the rows. */
  placeSearchBar(bar: Container, fixed: boolean): void {
    bar.owner?.detach(bar);
    (fixed ? this.fixedStrip : this.floatingStrip).add(bar);
    this.forgetPositions();
  }

  private openSearch(): void {
    const { fixedOnFocus, value, enabled, fixedHeaderHeightPadding } = this.searchFieldConfig;
    if (fixedHeaderHeightPadding) {
      this.scroller.minHeight = this.scroller.container.clientHeight + this.floatingStrip.el.offsetHeight;
    }
    if (!fixedOnFocus || value === undefined) return;
    // Only at first: whoever has left the search isn't taken back.
    this.searchFieldConfig = { ...this.searchFieldConfig, value: undefined };
    this.showFullScreen(false, false, enabled !== false);
  }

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

  /** Scrolls what stands above the rows out of view before the list is seen. Without rows, it can't be out of view. */
  private hideSearchBar(): void {
    if (!this.searchFieldConfig.hideSearchBar || this.isShownInFullscreen) return;
    const row = this.getFirstNode('notFirstNode');
    if (!row) this.scroller.minHeight = 0;
    if (this.hasScrolled || this.scroller.container.clientHeight === 0) return;
    if (row) {
      const top = this.getTop(row) - this.getHeaderHeight();
      this.scroller.minHeight = this.scroller.container.clientHeight + top;
      // The keyboard may have led further down already.
      if (this.scroller.getOffset().y < top) this.scroller.scrollTo({ y: top });
    }
    this.updateScrollView();
  }

  /** The search bar shows as a whole or not at all. */
  private snapSearchBar(): void {
    const row = this.getFirstNode();
    const top = row ? this.getTop(row) : 0;
    const { position, range } = this.scroller.getAxis('vertical');
    // Sizes are whole pixels, positions aren't.
    if (position > top - 1 || position <= 0) return;
    const canHide = range > top - 1;
    this.scroller.scrollTo({ y: canHide && top - SNAP_HEIGHT < position ? top : 0 }, true);
  }

  protected override onDestroy(): void {
    this.search?.bar.destroy();
    super.onDestroy();
  }
}
