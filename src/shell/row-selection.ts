import type { Code } from '../base/code.ts';
import type { Component } from '../base/component.ts';
import { registerView } from '../base/views.ts';
import type { SearchFieldConfig } from '../toolkit/list-search.ts';
import {
  type SelectionOptions,
  type SelectionRecord,
  type SelectionRow,
  SelectionSheet,
  type SharedItem,
} from './selection-sheet.ts';

declare module '../base/views.ts' {
  interface Views {
    panelSheetSelection: ViewSheetSelection;
  }
}

type RowInput = Record<string, unknown>;

export interface RowSelectionOptions extends SelectionOptions {
  items?: readonly object[];
  /** Where a row takes a field from that it doesn't have: `{ title: 'symbol', id: 'value' }`. */
  mapping?: Partial<Record<keyof SelectionRow, string>>;
  /** The id of the row that is chosen at first. */
  selectedItem?: unknown;
  /** false: plain data are handed over, not records. */
  returnModel?: boolean;
  callback?(chosen: readonly object[], sheet: ViewSheetSelection): void;
  /** A row that chooses all others, with the picture of the item. */
  topElAll?: boolean;
  itemObject?: SharedItem;
  /** Scroll with the list. */
  topEls?: Component[];
  /** Stay above it. */
  topElsFixed?: Component[];
  hasSearchField?: boolean;
  searchFieldConfig?: SearchFieldConfig;
}

/** Chooses from any rows, such as currencies. */
export class ViewSheetSelection extends SelectionSheet {
  override viewConfig: RowSelectionOptions = {};

  protected override createRows(): SelectionRow[] {
    const { items = [], mapping = {} } = this.viewConfig;
    return items.map((item) => {
      const row: RowInput = { ...item };
      for (const [name, source] of Object.entries(mapping)) if (!(name in row)) row[name] = row[source];
      return row as unknown as SelectionRow;
    });
  }

  protected override getFirstChoice(): Code[] {
    const { selectedItem } = this.viewConfig;
    return typeof selectedItem === 'number' ? [selectedItem] : [];
  }

  protected override getListConfig(): ReturnType<SelectionSheet['getListConfig']> {
    const { topEls = [], topElsFixed = [], topElAll, itemObject, hasSearchField, searchFieldConfig } = this.viewConfig;
    return {
      topElement: topElAll ? [this.createAllRow(itemObject), ...topEls] : topEls,
      topElementFixed: topElsFixed,
      hasSearchField,
      searchFieldConfig: { searchBarFixed: false, indexLimit: 20, value: '', fireOnChange: true, ...searchFieldConfig },
    };
  }

  protected override handOver(chosen: SelectionRecord[]): void {
    const { callback, returnModel } = this.viewConfig;
    callback?.(returnModel === false ? chosen.map(({ data }) => data) : chosen, this);
  }

  protected override onDestroy(): void {
    super.onDestroy();
    for (const element of this.viewConfig.topElsFixed ?? []) element.destroy();
  }
}

registerView('panelSheetSelection', ViewSheetSelection);
