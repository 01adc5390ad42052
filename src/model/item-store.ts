import type { Code } from '../base/code.ts';
import { Collection, type Sorter, sortBy } from '../base/collection.ts';
import { DataRecord, type RecordType } from '../base/record.ts';
import type { UsageSums } from './cost-split.ts';

/** What a store asks the item that it belongs to. */
export interface StoreOwner extends UsageSums {
  /** The codes of all members. */
  getUserCodes(): Code[];
}

export interface ItemStoreConfig {
  data?: readonly object[];
  itemObject?: StoreOwner;
}

/**
 * An item's records of one kind, in order, as the last synchronisation brought them. Each load makes new lists, so
 * what was handed out before stays as it is.
 */
export class ItemStore<R extends DataRecord> implements Iterable<R> {
  readonly itemObject?: StoreOwner;
  /** The records that were loaded, without derived ones and with those that others stand for. */
  rawData: readonly R[] = [];
  protected records: readonly R[] = [];
  private firstByField = new Map<string, Map<string, R>>();

  protected constructor(
    readonly model: RecordType<R>,
    readonly sorters: readonly Sorter[],
    { itemObject }: ItemStoreConfig,
  ) {
    this.itemObject = itemObject;
  }

  get items(): readonly R[] {
    return this.records;
  }

  [Symbol.iterator](): Iterator<R> {
    return this.items[Symbol.iterator]();
  }

  /** The records as they stand now. */
  clone(): Collection<R> {
    const snapshot = new Collection<R>();
    snapshot.addAll(this.items);
    return snapshot;
  }

  /** Puts these records, or plain objects, in place of all others. */
  updateData(rows: readonly object[]): void {
    const records = rows.map((row) => (row instanceof DataRecord ? (row as R) : new this.model(row)));
    this.rawData = sortBy(records, this.sorters);
    this.records = this.complete(this.rawData);
    this.firstByField.clear();
  }

  /** What the store holds when these records are loaded, in its order. */
  protected complete(records: readonly R[]): readonly R[] {
    return records;
  }

  /** The first record with a code, or another lasting value, in one of its fields. */
  getBy(name: keyof R['data'] & string, value: unknown): R | undefined {
    let records = this.firstByField.get(name);
    if (!records) {
      records = new Map(this.records.map((record) => [String(record.data[name]), record] as const).reverse());
      this.firstByField.set(name, records);
    }
    return records.get(String(value));
  }
}
