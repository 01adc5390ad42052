import { cancelGestures, makeTappable } from '../base/gestures.ts';
import { setContent } from '../base/markup.ts';
import { spinnerMarkup } from '../base/spinner.ts';
import { logError } from '../core/log.ts';
import { text } from '../core/texts.ts';
import type { List, ListPlugin } from './list.ts';

export interface ListPagingOptions {
  /** The end of the list loads the next page; otherwise a tap on the row there does. */
  autoPaging?: boolean;
  loadMoreText?: string;
  /** Records of a page. */
  showItems?: number;
}

const TAP_DELAY = 50;
const SCROLL_DELAY = 500;

/** Loads the records of a list page by page. */
export class ListPagingPlugin implements ListPlugin {
  private list!: List;
  private readonly el = document.createElement('div');
  private loading = false;
  /** How many records there were when a page was loaded last. */
  private loadedCount = -1;

  constructor(private readonly options: ListPagingOptions = {}) {}

  init(list: List): void {
    this.list = list;
    const { store } = list;
    const { autoPaging, showItems } = this.options;
    if (showItems) store.pageSize = showItems;
    this.build();
    list.itemsEl.append(this.el);
    list.addListener('refresh', () => this.onListUpdate());
    list.listenTo(store, 'datachanged', () => this.updateRow());
    list.addListener('nodehighlighted', (_list, position) => this.onListHighLight(position));
    if (autoPaging) {
      list.addListener('afterlayout', () => this.fillScreen());
      list.scroller.addListener('scroll', () => this.onScroll());
    } else {
      list.listen(this.el, 'tap', () => this.onPagingTap());
    }
    this.onListUpdate();
  }

  private build(): void {
    const { autoPaging, showItems, loadMoreText = text('list.nextInterval', [showItems]) } = this.options;
    this.el.className = 'x-list-paging';
    if (!autoPaging) {
      const message = document.createElement('div');
      message.className = 'x-list-paging-msg';
      message.textContent = loadMoreText;
      this.el.append(message);
      makeTappable(this.el);
    }
    const spinner = document.createElement('div');
    setContent(spinner, spinnerMarkup());
    this.el.append(spinner);
    this.showLoading(false);
  }

  private showLoading(loading: boolean): void {
    this.loading = loading;
    this.el.classList.toggle('x-loading', loading || this.options.autoPaging === true);
    this.el.ariaBusy = String(loading);
  }

  private updateRow(): void {
    this.el.classList.toggle('x-hidden-display', !this.list.store.hasMore);
  }

  private onListUpdate(): void {
    this.updateRow();
    this.fillScreen();
  }

  private onPagingTap(): void {
    if (this.loading) return;
    this.showLoading(true);
    this.list.later(TAP_DELAY, () => this.load());
  }

  private onScroll(): void {
    if (!this.canLoad()) return;
    // The touch that has reached the end doesn't go on in the new rows.
    cancelGestures();
    this.loadSoon();
  }

  /** No scrolling ever comes when a page leaves room on the screen. */
  private fillScreen(): void {
    if (this.options.autoPaging && this.list.store.getCount() > this.loadedCount && this.canLoad()) this.loadSoon();
  }

  private canLoad(): boolean {
    const { scroller, store } = this.list;
    if (this.loading || !store.hasMore || scroller.container.clientHeight === 0) return false;
    return scroller.getOffset().y >= Math.floor(scroller.getAxis('vertical').range);
  }

  private loadSoon(): void {
    const { list } = this;
    list.fireEvent('pageReload');
    this.showLoading(true);
    list.later(SCROLL_DELAY, async () => {
      await this.load();
      if (!list.isDestroyed) list.fireEvent('pageReloaded');
    });
  }

  /** The row can be used again when the page is there, or when it has failed to come. */
  private async load(): Promise<void> {
    const { store } = this.list;
    this.loadedCount = store.getCount();
    this.showLoading(true);
    try {
      await store.nextPage();
    } catch (error) {
      logError(`Error on list nextPage(): ${error}`);
    }
    this.showLoading(false);
    this.fillScreen();
  }

  /** The row that is shown again stands near the end: more rows are wanted at once. */
  private onListHighLight(position: number): void {
    const { store, scroller } = this.list;
    if (store.hasMore && !this.loading && scroller.getNodeInfo(this.el, position).isOnScreenVisible) this.load();
  }
}
