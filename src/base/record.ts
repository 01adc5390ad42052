import { startData } from './record-shape.ts';

/** How a value of a record is read, whatever form the service or a form field gives it. */
export interface Field<T> {
  read: (value: unknown, record: AnyRecord) => T;
  /** Whether a change of this field counts as a change of the record. */
  persist: boolean;
  /** For a value that isn't given. */
  initial?: T;
  /** A reading of the record type's own runs after the others, so that it can look at their values. */
  own: boolean;
}

export type Fields = Record<string, Field<unknown>>;

/** The data that a list of fields describes: `type CostData = DataOf<typeof costFields> & { offlineId?: string }`. */
export type DataOf<F extends Fields> = { -readonly [K in keyof F]: F[K] extends Field<infer T> ? T : never };

/** What a record takes: any value for its members, since each field converts its own. */
export type RecordInput<D> = { [K in keyof D]?: unknown };

interface FieldOptions<T> {
  persist?: boolean;
  initial?: T;
}

function field<T>(read: (value: unknown) => T, { persist = true, initial }: FieldOptions<T> = {}): Field<T> {
  return { read, persist, initial, own: false };
}

export function wholeField(options?: FieldOptions<number>): Field<number> {
  return field((value) => Math.trunc(toNumber(value)), options);
}

export function numberField(options?: FieldOptions<number>): Field<number> {
  return field(toNumber, options);
}

export function textField(options?: FieldOptions<string>): Field<string> {
  return field((value) => String(value ?? ''), options);
}

/** The service sends digits as text: "0" is false, "1" is true. */
export function booleanField(options?: FieldOptions<boolean>): Field<boolean> {
  return field((value) => value === true || value === 'true' || Number(value) === 1, options);
}

type DateValue = Date | number | string | null | undefined;

/** `parse` gets what the service sent, or a date; it decides what stands for no date. */
export function dateField<T>(parse: (value: DateValue) => T, options?: FieldOptions<T>): Field<T> {
  return field((value) => parse(value as DateValue), options);
}

/** A value that isn't a list gives an empty one. */
export function listField<T>(options?: FieldOptions<T[]>): Field<T[]> {
  return field((value) => (Array.isArray(value) ? value : []), options);
}

/** A value that stays as it is. */
export function valueField<T>(options?: FieldOptions<T>): Field<T> {
  return field((value) => value as T, options);
}

/** A conversion of the record type's own; it may read the record's other values. */
export function ownField<T>(
  read: (value: unknown, record: AnyRecord) => T,
  { persist = true, initial }: FieldOptions<T> = {},
): Field<T> {
  return { read, persist, initial, own: true };
}

// biome-ignore lint/suspicious/noExplicitAny: a record with any data; an interface fits no index signature.
export type AnyRecord = DataRecord<any>;

export interface FailedCheck {
  field: string;
  message: string;
}

/** Hears of changes, as the stores that hold a record do. */
export interface RecordWatcher {
  onRecordChange(record: AnyRecord): void;
}

const NO_WATCHERS: readonly RecordWatcher[] = [];

/** A type of records: `Store` makes its records from one. */
export type RecordType<R extends AnyRecord = AnyRecord> = new (data?: object) => R;

/**
 * One entry of a list or a form: typed data, and marks for what was changed since it was made. Data without a field
 * are kept as they come.
 *
 *     const noteFields = { noteCode: wholeField(), title: textField() };
 *     class Note extends DataRecord<DataOf<typeof noteFields>> {
 *       static override readonly fields = noteFields;
 *     }
 *
 * A subclass has no fields of its own: what a record knows stands in `data`.
 */
export class DataRecord<D extends object = Record<string, unknown>> {
  static readonly fields: Fields = {};
  /** Fields that must not be empty, in the order in which `validate` reports them. */
  static readonly required: readonly string[] = [];

  readonly data: D;
  /** The changed fields, each with its value before the first change. */
  modified: Partial<D> = {};
  /** While set, nobody hears of changes. */
  editing = false;
  private uncheckedFields?: Set<string>;
  private watchers: readonly RecordWatcher[] = NO_WATCHERS;

  constructor(data: RecordInput<D> = {}) {
    this.data = this.readAll(data as Values) as D;
    this.initRecord();
  }

  /** Runs once, when the data stand. */
  protected initRecord(): void {}

  /** The data keep the order in which they were given; fields that weren't given follow. */
  private readAll(given: Values): Values {
    const { fields, ownFields } = layoutOf(this.constructor as typeof DataRecord);
    const data = startData(fields, given);
    for (const name in given) data[name] = this.readFirst(fields.get(name), given[name]);
    for (const [name, field] of fields) if (!(name in given)) data[name] = this.readFirst(field, undefined);
    if (ownFields.length > 0) {
      (this as { data: unknown }).data = data;
      for (const [name, field] of ownFields) data[name] = field.read(data[name], this);
    }
    return data;
  }

  private readFirst(field: Field<unknown> | undefined, value: unknown): unknown {
    if (!field) return value;
    const known = value === undefined ? field.initial : value;
    return field.own ? known : field.read(known, this);
  }

  get dirty(): boolean {
    for (const _ in this.modified) return true;
    return false;
  }

  get<K extends keyof D>(name: K): D[K] {
    return this.data[name];
  }

  set(name: keyof D & string, value: unknown): void;
  set(values: RecordInput<D>): void;
  set(target: string | RecordInput<D>, value?: unknown): void {
    if (typeof target === 'string') {
      this.setField(target, value);
      this.afterFieldSet(target);
    } else {
      const { fields } = layoutOf(this.constructor as typeof DataRecord);
      const entries = Object.entries(target);
      for (const [name, next] of entries) if (!fields.get(name)?.own) this.setField(name, next);
      for (const [name, next] of entries) if (fields.get(name)?.own) this.setField(name, next);
    }
    if (!this.editing) this.notifyWatchers();
  }

  /** Runs after one field was set by its name, not after several were set together. */
  protected afterFieldSet(_name: string): void {}

  private setField(name: string, value: unknown): void {
    const data = this.data as Values;
    const modified = this.modified as Values;
    const known = layoutOf(this.constructor as typeof DataRecord).fields.get(name);
    const before = data[name];
    let next = known ? known.read(value, this) : value;
    // Lists are compared as sets of values, and what has been compared is kept in order.
    if (Array.isArray(next) && Array.isArray(before) && next.length === before.length) next = [...next].sort();
    data[name] = next;
    if (!known?.persist || this.isEqual(next, before)) return;
    if (!(name in modified)) modified[name] = before;
    else if (this.isEqual(next, modified[name])) delete modified[name];
  }

  /** Lists are equal when they hold the same values in any order; a number equals its text. */
  isEqual(first: unknown, second: unknown): boolean {
    if (Array.isArray(first) && Array.isArray(second)) {
      if (first.length !== second.length) return false;
      const sorted = [...second].sort();
      return [...first].sort().every((value, index) => isSame(value, sorted[index]));
    }
    return !Array.isArray(first) && !Array.isArray(second) && isSame(first, second);
  }

  getChangedFields(): (keyof D & string)[] {
    return Object.keys(this.modified) as (keyof D & string)[];
  }

  /** What stands now counts as unchanged. */
  resetState(): void {
    this.modified = {};
  }

  /** The required fields that are empty. */
  validate(): FailedCheck[] {
    return (this.constructor as typeof DataRecord).required
      .filter((name) => !this.uncheckedFields?.has(name) && isEmpty((this.data as Values)[name]))
      .map((name) => ({ field: name, message: 'must be present' }));
  }

  /** Takes a field out of the checks of this record, or puts it back. */
  disableValidation(name: keyof D & string, disabled: boolean): void {
    this.uncheckedFields ??= new Set();
    if (disabled) this.uncheckedFields.add(name);
    else this.uncheckedFields.delete(name);
  }

  /** A record of the same type that can be changed without this one noticing, with other values where given. */
  copy(changes: RecordInput<D> = {}): this {
    const data: Values = { ...(this.data as Values), ...(changes as Values) };
    for (const name in data) {
      const value = data[name];
      if (Array.isArray(value)) data[name] = [...value];
    }
    return new (this.constructor as new (data: object) => this)(data);
  }

  watch(watcher: RecordWatcher): void {
    if (!this.watchers.includes(watcher)) this.watchers = [...this.watchers, watcher];
  }

  unwatch(watcher: RecordWatcher): void {
    this.watchers = this.watchers.filter((other) => other !== watcher);
  }

  /** Tells the stores that hold this record; after an edit under `editing`, the editor calls it. */
  notifyWatchers(): void {
    for (const watcher of this.watchers) watcher.onRecordChange(this);
  }
}

type Values = Record<string, unknown>;

interface FieldLayout {
  fields: Map<string, Field<unknown>>;
  ownFields: [name: string, field: Field<unknown>][];
}

const layouts = new WeakMap<object, FieldLayout>();

function layoutOf(type: typeof DataRecord): FieldLayout {
  let layout = layouts.get(type);
  if (!layout) {
    const fields = new Map(Object.entries(type.fields));
    layout = { fields, ownFields: [...fields].filter(([, field]) => field.own) };
    layouts.set(type, layout);
  }
  return layout;
}

/** Nothing is 0. A text that is no number gives NaN, which calculations can tell from a number. */
function toNumber(value: unknown): number {
  return typeof value === 'number' ? value : Number(value ?? 0);
}

function isEmpty(value: unknown): boolean {
  return value === undefined || value === null || value === '' || (Array.isArray(value) && value.length === 0);
}

function isSame(first: unknown, second: unknown): boolean {
  if (first instanceof Date && second instanceof Date) return first.getTime() === second.getTime();
  // biome-ignore lint/suspicious/noDoubleEquals: the service sends codes now as numbers, now as texts.
  return first == second;
}
