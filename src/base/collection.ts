/** The order of a list: by one value of its entries, then by the next. */
export interface Sorter {
  property: string;
  direction?: 'ASC' | 'DESC';
}

type ReadValue<T> = (entry: T, property: string) => unknown;

/** An ordered set of entries with one entry for each key. Entries may be taken out while it is walked through. */
export class Collection<T> implements Iterable<T> {
  private entries = new Map<unknown, T>();
  private list?: readonly T[];

  /** Without `keyOf` an entry is its own key. */
  constructor(private keyOf: (entry: T) => unknown = (entry) => entry) {}

  get size(): number {
    return this.entries.size;
  }

  /** The entries in order. The list is a snapshot: later changes leave it as it is. */
  get items(): readonly T[] {
    this.list ??= [...this.entries.values()];
    return this.list;
  }

  [Symbol.iterator](): Iterator<T> {
    return this.entries.values();
  }

  /** An entry with a key that is there already takes the other one's place. */
  add(...entries: T[]): void {
    this.addAll(entries);
  }

  addAll(entries: Iterable<T>): void {
    for (const entry of entries) this.entries.set(this.keyOf(entry), entry);
    this.list = undefined;
  }

  remove(entry: T): boolean {
    return this.removeKey(this.keyOf(entry));
  }

  removeKey(key: unknown): boolean {
    this.list = undefined;
    return this.entries.delete(key);
  }

  clear(): void {
    this.entries.clear();
    this.list = undefined;
  }

  get(key: unknown): T | undefined {
    return this.entries.get(key);
  }

  has(entry: T): boolean {
    return this.entries.has(this.keyOf(entry));
  }

  find(test: (entry: T) => boolean): T | undefined {
    for (const entry of this) if (test(entry)) return entry;
    return undefined;
  }

  filter(test: (entry: T) => boolean): T[] {
    return this.items.filter(test);
  }

  /** Stops when the function answers false. */
  each(fn: (entry: T, index: number) => unknown): void {
    let index = 0;
    for (const entry of this) if (fn(entry, index++) === false) return;
  }

  sort(sorters: readonly Sorter[]): void {
    const sorted = sortBy(this.items, sorters);
    this.clear();
    this.addAll(sorted);
  }

  /** The same entries under the same keys; later changes of either leave the other as it is. */
  clone(): Collection<T> {
    const clone = new Collection<T>(this.keyOf);
    clone.addAll(this);
    return clone;
  }
}

/** A sorted copy. Entries that compare equal keep their order; those without a value come first. */
export function sortBy<T>(entries: readonly T[], sorters: readonly Sorter[], read: ReadValue<T> = readValue): T[] {
  if (sorters.length === 0) return [...entries];
  const signs = sorters.map(({ direction }) => (direction === 'DESC' ? -1 : 1));
  const rows = entries.map((entry) => ({
    entry,
    values: sorters.map(({ property }) => comparable(read(entry, property))),
  }));
  rows.sort((first, second) => {
    for (let index = 0; index < signs.length; index++) {
      const order = compare(first.values[index], second.values[index]);
      if (order !== 0) return order * signs[index]!;
    }
    return 0;
  });
  return rows.map(({ entry }) => entry);
}

/** Records are sorted by their data. */
function readValue(entry: unknown, property: string): unknown {
  const { data } = entry as { data?: unknown };
  return ((data ?? entry) as Record<string, unknown>)[property];
}

function comparable(value: unknown): unknown {
  return value instanceof Date ? value.getTime() : value;
}

function compare(first: unknown, second: unknown): number {
  const isFirstMissing = first === undefined || first === null;
  const isSecondMissing = second === undefined || second === null;
  if (isFirstMissing || isSecondMissing) return Number(isSecondMissing) - Number(isFirstMissing);
  if ((first as number) < (second as number)) return -1;
  return (first as number) > (second as number) ? 1 : 0;
}
