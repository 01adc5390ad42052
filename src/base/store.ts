import { type Sorter, sortBy } from './collection.ts';
import type { Markup } from './markup.ts';
import { type ListenerMap, Observable } from './observable.ts';
import { type AnyRecord, DataRecord, type RecordType, type RecordWatcher } from './record.ts';

export interface StoreEvents<R extends AnyRecord = AnyRecord> {
  /** Other records than before, or another order of them. */
  datachanged: [store: Store<R>];
  /** One record has other values. */
  update: [store: Store<R>, record: R];
}

/** Whether a record stays in the list. */
export type StoreFilter<R extends AnyRecord = AnyRecord> = Passes<R>['passes'];
/** Written as a method, so that a store of notes counts as a store of records. */
interface Passes<R> {
  passes(record: R): boolean;
}

/** A plain heading is text; one with a quiet second part is markup. */
export type GroupHeading = string | Markup;

export interface StoreGroup<R extends AnyRecord = AnyRecord> {
  id?: string;
  name: GroupHeading;
  children: R[];
}

export type StoreConfig<S extends Store> = Partial<Omit<S, 'Events' | 'isDestroyed' | 'isObservable' | 'records'>> & {
  listeners?: ListenerMap<S['Events']>;
};

/**
 * The records that a list shows, in order. Fields are the defaults, the configuration of `create` wins over them:
 *
 *     const countries = Store.create<Country>({ model: Country, sorters: [{ property: 'country_name' }] });
 */
export class Store<R extends AnyRecord = AnyRecord> extends Observable<StoreEvents<R>> implements RecordWatcher {
  model?: RecordType<R>;
  sorters: readonly Sorter[] = [];
  filters: readonly StoreFilter<R>[] = [];
  /** Whether records that are loaded pass the filters that are set. */
  filterOnLoad = true;
  /** Whether `nextPage` would bring more records. */
  hasMore = false;
  /** Records of one page, for stores that hand them out page by page; the list's paging sets it. */
  pageSize?: number;

  /** What the list shows. */
  records: readonly R[] = [];
  protected loaded: readonly R[] = [];
  private positions?: Map<R, number>;

  static create<S extends Store>(this: new () => S, config: StoreConfig<S> = {}): S {
    const store = new this();
    const { listeners, ...fields } = config;
    Object.assign(store, fields);
    if (listeners) store.addListener(listeners as ListenerMap<StoreEvents>);
    store.initStore();
    return store;
  }

  protected initStore(): void {}

  /** The heading of the group that a record belongs to. */
  getGroupString(_record: R): GroupHeading {
    return '';
  }

  getGroupId(_record: R): string | undefined {
    return undefined;
  }

  getCount(): number {
    return this.records.length;
  }

  /** With those that a filter hides. */
  getTotalCount(): number {
    return this.loaded.length;
  }

  getAt(index: number): R | undefined {
    return this.records[index];
  }

  indexOf(record: R): number {
    this.positions ??= new Map(this.records.map((entry, index) => [entry, index]));
    return this.positions.get(record) ?? -1;
  }

  /** Whether a record is there, also while a filter hides it. */
  has(record: R): boolean {
    return this.loaded.includes(record);
  }

  each(fn: (record: R, index: number) => void): void {
    this.records.forEach(fn);
  }

  /** The first record whose field has exactly this value. */
  findRecord(field: string, value: unknown): R | undefined {
    return this.records.find(({ data }) => data[field] === value);
  }

  /** Plain rows become records of the store's model. */
  toRecords(rows: readonly (R | object)[]): R[] {
    return rows.map((row) => (isRecord(row) ? (row as R) : this.makeRecord(row)));
  }

  private makeRecord(row: object): R {
    if (!this.model) throw new Error('A store without a model takes records only');
    return new this.model(row);
  }

  /** Puts these records in place of the loaded ones, or after them. */
  loadRecords(rows: readonly (R | object)[], append = false): void {
    const records = this.toRecords(rows);
    this.hold(append ? [...this.loaded, ...records] : records);
    this.show(this.filterOnLoad ? this.filters : []);
  }

  add(...rows: (R | object)[]): void {
    this.loadRecords(rows, true);
  }

  remove(...records: R[]): void {
    const gone = new Set(records);
    const stays = (record: R): boolean => !gone.has(record);
    this.hold(this.loaded.filter(stays));
    this.setRecords(this.records.filter(stays));
  }

  removeAll(silent = false): void {
    this.hold([]);
    this.setRecords([], silent);
  }

  /** Shows only the loaded records that pass every one of the filters. */
  filterBy(...filters: StoreFilter<R>[]): void {
    this.filters = filters;
    this.show(filters);
  }

  clearFilter(silent = false): void {
    this.filters = [];
    this.show([], silent);
  }

  sort(sorters = this.sorters): void {
    this.sorters = sorters;
    this.setRecords(sortBy(this.records, sorters));
  }

  /** Groups come in the order of their first record. */
  getGroups(): StoreGroup<R>[] {
    const groups = new Map<string, StoreGroup<R>>();
    for (const record of this.records) {
      const name = this.getGroupString(record);
      let group = groups.get(String(name));
      if (!group) {
        group = { id: this.getGroupId(record), name, children: [] };
        groups.set(String(name), group);
      }
      group.children.push(record);
    }
    return [...groups.values()];
  }

  /** Brings the next page behind the records that are loaded; answers when they stand, if that takes a while. */
  nextPage(): void | Promise<void> {}

  onRecordChange(record: AnyRecord): void {
    if (this.indexOf(record as R) >= 0) this.fireEvent('update', this, record);
  }

  override destroy(): void {
    this.hold([]);
    super.destroy();
  }

  private hold(records: readonly R[]): void {
    const kept = new Set(records);
    for (const record of this.loaded) if (!kept.has(record)) record.unwatch(this);
    for (const record of records) record.watch(this);
    this.loaded = records;
  }

  private show(filters: readonly StoreFilter<R>[], silent = false): void {
    const passing = this.loaded.filter((record) => filters.every((passes) => passes(record)));
    this.setRecords(sortBy(passing, this.sorters), silent);
  }

  private setRecords(records: readonly R[], silent = false): void {
    this.records = records;
    this.positions = undefined;
    if (!silent) this.fireEvent('datachanged', this);
  }
}

function isRecord(row: object): boolean {
  return row instanceof DataRecord;
}
