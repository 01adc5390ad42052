import type { Code } from '../../base/code.ts';
import type { AnyRecord } from '../../base/record.ts';
import { SearchStore } from '../../model/search-store.ts';

/** What the service tells of users, items and links, page by page. */
export class ActivityStore<R extends AnyRecord = AnyRecord> extends SearchStore<R> {
  /** The item whose users are in it; none after a search over all. */
  itemCode?: Code;
  /** Makes what is shown of the rows that come. */
  prepare: (rows: object[]) => object[] = (rows) => rows;

  /** Takes the first page of a new search. */
  loadFirstPage(rows: object[], hasMore: boolean): void {
    this.hasMore = hasMore;
    this.loadRecords(this.prepare(rows));
  }

  protected override addRows(rows: object[]): void {
    super.addRows(this.prepare(rows));
  }

  override removeAll(silent = false): void {
    this.itemCode = undefined;
    this.filters = [];
    super.removeAll(silent);
  }
}
