import { type Code, sameCode } from '../base/code.ts';
import { Collection } from '../base/collection.ts';
import type { Observable } from '../base/observable.ts';
import type { AnyRecord } from '../base/record.ts';
import { Store, type StoreFilter } from '../base/store.ts';

/** Where the rows of a list come from, usually an item. */
export type RowSource = Observable & { itemCode?: Code };

export type Rows<R extends AnyRecord> = readonly (R | object)[];

/** What a screen remembers of its list: how far it was loaded, or the row that was open in it. */
export interface ListPosition {
  activePage?: number;
  activeId?: Code | null;
  /** The field that holds `activeId`. */
  byId?: string;
}

/**
 * Rows that the client already holds, handed to a list page by page. They are read from their source again only
 * when it is another one or has changed. `Detail` is what `updateData` takes beside the source.
 */
export class PagedStore<
  R extends AnyRecord = AnyRecord,
  S extends RowSource = RowSource,
  Detail = Rows<R>,
> extends Store<R> {
  itemObject?: S;
  /** The rows are read again at the next update. */
  dataChanged = false;
  /** Events of the source after which its rows are other ones. */
  refreshListeners: readonly string[] = [];
  /** Added to the filters of every `changeFilter`. */
  defaultFilters: readonly StoreFilter<R>[] = [];
  /** All rows in order, whatever the list shows of them. */
  readonly rawData = new Collection<R>();
  activePage = 1;
  private stopListening: (() => void)[] = [];

  /** The rows of the source. */
  getDataFromItem(_source: S | undefined, _detail?: Detail): Rows<R> | undefined {
    return undefined;
  }

  /** Fills the store for a list that is built: with one page, with several, or up to a remembered row. */
  initData(source?: S, detail?: Detail, target?: number | ListPosition | null): void {
    this.activePage = typeof target === 'number' ? target : 1;
    this.hasMore = false;
    this.suspendEvents(false);
    try {
      this.updateData(source, detail);
      if (target && typeof target === 'object') this.loadUpTo(target);
    } finally {
      this.resumeEvents();
    }
    this.fireEvent('datachanged', this);
  }

  /** Takes other rows for a list. One that is shown already keeps the pages that it has. */
  refill(rows: Detail, target?: ListPosition | null): void {
    this.initData(this.itemObject, rows, this.records.length > 0 ? this.activePage : target);
  }

  updateData(source?: S, detail?: Detail): void {
    if (this.mustRead(source, detail)) {
      this.attachRefershListeners(source);
      this.addAllRaw(this.readRows(source, detail));
      this.dataChanged = false;
    }
    this.initSorter();
    this.loadRecords(this.getNextPage(true));
  }

  protected mustRead(source?: S, detail?: Detail): boolean {
    return detail !== undefined || this.dataChanged || this.isOtherSource(source);
  }

  protected isOtherSource(source?: S): boolean {
    const held = this.itemObject;
    return !held || held.isDestroyed || !sameCode(held.itemCode, source?.itemCode);
  }

  protected readRows(source?: S, rows?: Detail): Rows<R> {
    return (rows as Rows<R> | undefined) ?? this.getDataFromItem(source) ?? [];
  }

  /** Also for screens that know that the rows will be other ones. */
  setDataChanged(): void {
    this.dataChanged = true;
  }

  override removeAll(silent = false): void {
    this.rawData.clear();
    this.dataChanged = true;
    this.hasMore = false;
    super.removeAll(silent);
  }

  /** Hears of changes from this source on, and no longer from the earlier one. */
  attachRefershListeners(source?: S): void {
    for (const stop of this.stopListening) stop();
    this.itemObject = source;
    this.stopListening = source
      ? this.refreshListeners.map((name) => this.listenTo(source, name as never, () => this.setDataChanged()))
      : [];
  }

  override has(record: R): boolean {
    return this.rawData.has(record) || super.has(record);
  }

  addAllRaw(rows: Rows<R>): void {
    this.rawData.clear();
    this.rawData.addAll(this.toRecords(rows));
  }

  initSorter(): void {
    this.rawData.sort(this.sorters);
  }

  getRawCount(): number {
    return this.rawData.size;
  }

  /** The records of the active page, or with `all` those of the pages before it as well. */
  getNextPage(all = false): R[] {
    const [filter] = this.filters;
    const rows = filter ? this.rawData.filter(filter) : this.rawData.items;
    const { activePage, pageSize = Number.POSITIVE_INFINITY } = this;
    this.hasMore = this.getHasMore(rows);
    return rows.slice(all || activePage === 1 ? 0 : (activePage - 1) * pageSize, activePage * pageSize);
  }

  getHasMore(rows: readonly R[]): boolean {
    return rows.length > this.activePage * (this.pageSize ?? Number.POSITIVE_INFINITY);
  }

  override nextPage(): void | Promise<void> {
    if (!this.hasMore) return;
    this.activePage++;
    this.loadRecords(this.getNextPage(), true);
  }

  changeFilter(filters: StoreFilter<R> | readonly StoreFilter<R>[]): void {
    this.filters = [...(typeof filters === 'function' ? [filters] : filters), ...this.defaultFilters];
    this.loadRecords(this.getNextPage(true));
  }

  override clearFilter(suppressEvent = false, reload = true): void {
    if (!reload) {
      super.clearFilter(suppressEvent);
      return;
    }
    this.filters = [];
    this.loadRecords(this.getNextPage(true));
  }

  private loadUpTo({ activePage = 1, activeId, byId }: ListPosition): void {
    if (byId && activeId) {
      const isLoaded = (): boolean => this.records.some((record) => standsFor(record, byId, activeId));
      while (this.hasMore && !isLoaded()) this.nextPage();
    } else {
      while (this.activePage < activePage && this.hasMore) this.nextPage();
    }
  }
}

/** Whether a record is the one with this code, or one that several entries were put together in. */
export function standsFor({ data }: AnyRecord, field: string, code: Code): boolean {
  if (sameCode(data[field], code)) return true;
  return Array.isArray(data.compressCodes) && data.compressCodes.some((other: Code) => sameCode(other, code));
}

/** Rows that belong to one balance period of an item; `updateData` takes the start of the period. */
export class StorePeriodical<R extends AnyRecord = AnyRecord, S extends RowSource = RowSource> extends PagedStore<
  R,
  S,
  Date
> {
  periodFrom?: Date;

  protected override mustRead(source?: S, periodStart?: Date): boolean {
    const isOtherPeriod = this.periodFrom?.getTime() !== periodStart?.getTime();
    return isOtherPeriod || this.dataChanged || this.isOtherSource(source);
  }

  protected override readRows(source?: S, periodStart?: Date): Rows<R> {
    this.periodFrom = periodStart;
    return this.getDataFromItem(source, periodStart) ?? [];
  }
}
