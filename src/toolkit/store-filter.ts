import { Collection } from '../base/collection.ts';
import type { Component } from '../base/component.ts';
import { dispatch } from '../base/registry.ts';
import { text, writeLabel } from '../core/texts.ts';
import { CheckboxField, RadioField } from './checkbox.ts';
import { DoubleSlider } from './double-slider.ts';
import { FieldSet } from './field-set.ts';

type Row = object;

export interface FilterEntry<R extends Row = Row> {
  /** "range" and "time" keep what lies between `from` and `to`, "boolean" what has the field, "radio" everything. */
  type: 'range' | 'time' | 'boolean' | 'radio';
  /** Without one, the filter isn't in the dialog. */
  label?: string;
  field?: keyof R & string;
  value?: unknown;
  from?: number | Date;
  to?: number | Date;
  /** The end of a range: the largest value that there is. */
  max?: number;
  options?: { label: string; value: unknown }[];
  /** Decides in place of the type; false drops the row. */
  filter?: (row: R, entry: FilterEntry<R>, all: FilterConfig<R>) => boolean;
}

export type FilterConfig<R extends Row = Row> = Record<string, FilterEntry<R>>;

export interface StoreFilterOptions<R extends Row> {
  data: readonly R[];
  filterConfig: FilterConfig<R>;
  /** Other rows may pass now. */
  onChange?: () => void;
  /** Heading of the dialog's switches and ranges. */
  title?: string;
}

/** The rows of a list that pass a set of filters, which a dialog lets the user change. */
export class StoreFilter<R extends Row = Row> extends Collection<R> {
  private readonly data: readonly R[];
  readonly filterConfig: FilterConfig<R>;
  private readonly onChange?: () => void;
  private readonly title: string;

  constructor({ data, filterConfig, onChange, title = '' }: StoreFilterOptions<R>) {
    super();
    this.data = data;
    this.filterConfig = filterConfig;
    this.onChange = onChange;
    this.title = title;
    for (const entry of Object.values(filterConfig)) if (entry.type === 'range') this.findMaximum(entry);
    this.keep((row) => this.passes(row));
  }

  private findMaximum(entry: FilterEntry<R>): void {
    entry.max ??= 0;
    for (const row of this.data) {
      const value = Number(read(row, entry) || 0);
      if (value <= entry.max) continue;
      entry.max = value;
      entry.to = value;
    }
  }

  private keep(test: (row: R) => boolean): void {
    this.clear();
    this.addAll(this.data.filter(test));
  }

  private passes(row: R): boolean {
    return Object.values(this.filterConfig).every((entry) => {
      if (entry.filter) return entry.filter(row, entry, this.filterConfig) !== false;
      if (entry.type === 'radio') return true;
      const value = read(row, entry);
      if (entry.type === 'boolean') return !entry.value || Boolean(value);
      // A row without the field is neither below nor above.
      return !(Number(value) < Number(entry.from) || Number(value) > Number(entry.to));
    });
  }

  filterData(): void {
    this.keep((row) => this.passes(row));
    this.onChange?.();
  }

  applyFilter(name: string, settings: Partial<FilterEntry<R>>): void {
    Object.assign(this.filterConfig[name] ?? {}, settings);
    this.filterData();
  }

  /** Keeps the rows that pass this test, whatever the filters say. */
  filterExternal(test: (row: R) => boolean): void {
    this.keep(test);
    this.onChange?.();
  }

  showFilterOptions({ renderTo }: { renderTo?: HTMLElement } = {}): void {
    dispatch({
      controller: 'controllerInstructions',
      action: 'showMessages',
      defaults: { highlight: 'mask', ui: 'confirm' },
      messages: {
        title: { text: text('filter') },
        items: this.getFilterOptions(),
        buttonConfig: { name: 'OK', text: text('filter'), callback: () => this.filterData() },
        renderTo,
      },
    });
  }

  /** The dialog's fields. They change the filters; the rows are filtered by its button. */
  getFilterOptions(): Component[] {
    const entries = Object.entries(this.filterConfig).filter(([, { label }]) => label);
    const choices = entries
      .filter(([, { type }]) => type === 'radio')
      .map(([name, entry]) => createChoice(name, entry));
    const fields = entries.flatMap(([name, entry]) => {
      if (entry.type === 'boolean') return createSwitch(name, entry);
      return entry.type === 'range' ? createRange(name, entry) : [];
    });
    return [...choices, FieldSet.create({ title: this.title, items: fields })];
  }
}

function read<R extends Row>(row: R, { field }: FilterEntry<R>): unknown {
  return field && row[field];
}

function createChoice<R extends Row>(name: string, entry: FilterEntry<R>): FieldSet {
  const items = (entry.options ?? []).map(({ label, value }) =>
    RadioField.create({
      name,
      label,
      value,
      cls: 'listFormField',
      checked: value === entry.value,
      listeners: {
        check() {
          entry.value = value;
        },
      },
    }),
  );
  return FieldSet.create({ title: entry.label, items });
}

function createSwitch<R extends Row>(name: string, entry: FilterEntry<R>): CheckboxField {
  return CheckboxField.create({
    name,
    label: entry.label,
    cls: 'listFormField',
    checked: Boolean(entry.value),
    listeners: {
      change(_field, checked) {
        entry.value = checked;
      },
    },
  });
}

function createRange<R extends Row>(name: string, entry: FilterEntry<R>): DoubleSlider {
  const { label, max = 0, from = 0, to = max } = entry;
  const describe = (start: unknown, end: unknown): string => writeLabel(label ?? '', `${start}–${end}`);
  return DoubleSlider.create({
    name,
    label: describe(from, to),
    maxValue: max,
    value: [Number(from), Number(to)],
    listeners: {
      dragend(slider, _thumb, [start, end]) {
        entry.from = start;
        entry.to = end;
        slider.setLabel(describe(start, end));
      },
    },
  });
}
