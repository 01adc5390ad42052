import type { Config } from '../../base/component.ts';
import { markup } from '../../base/markup.ts';
import { DataRecord } from '../../base/record.ts';
import { Store } from '../../base/store.ts';
import type { SwipeButton } from '../../model/list-records.ts';
import { List } from '../list.ts';

/** For tests: rows with a name, and whatever else a test puts into them. */
export class Row extends DataRecord<{
  name: string;
  group?: string;
  selectable?: boolean;
  swipeConfig?: SwipeButton[];
  height?: number;
}> {}

export class RowStore extends Store<Row> {
  override model = Row;

  override getGroupString({ data }: Row): string {
    return data.group ?? '';
  }
}

export type RowList = List<Row>;

/** A list of rows that are 72 px high, in a page of 390 × 600. */
export function showList(rows: object[], config: Config<RowList> = {}): RowList {
  const store = RowStore.create();
  store.loadRecords(rows);
  const list = List.create<RowList>({
    store,
    width: 390,
    height: 600,
    cls: 'ux-list',
    itemTpl: ({ name }) => markup`<div class="ux-standard-list-item-wrapper">${name}</div>`,
    ...config,
  });
  list.render(document.body);
  return list;
}

export function createRows(count: number): { name: string }[] {
  return Array.from({ length: count }, (_, index) => ({ name: `Row ${index}` }));
}
