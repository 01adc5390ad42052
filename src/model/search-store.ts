import type { AnyRecord } from '../base/record.ts';
import { dispatch } from '../base/registry.ts';
import { Store } from '../base/store.ts';
import { createInsertId } from '../core/helpers.ts';
import { text } from '../core/texts.ts';

/** Each is a search of its own in the service. */
export type SearchMode = 'item' | 'wish' | 'user' | 'userActivity' | 'userActivityDetails' | 'itemActivity' | 'linking';

interface SearchPage {
  searchResults?: object[];
  hasMore?: boolean;
}

/** Results of a search that the service hands out page by page. */
export class SearchStore<R extends AnyRecord = AnyRecord> extends Store<R> {
  /** What was searched for; empty for what is near, and missing until the first search. */
  activeSearchValue?: string;
  mode: SearchMode = 'item';
  /** Whether the answer says if there is more. */
  takesMore = true;
  /** The same until the page has come: it isn't skipped when its answer was lost. */
  private pageId = createInsertId();

  /** Asks for the next page of the last search of this kind. */
  override nextPage(): Promise<void> {
    const searched = this.activeSearchValue;
    return new Promise((resolve) => {
      const refused = dispatch({
        controller: 'controllerApp',
        action: 'send',
        url: 'search',
        params: { action: 'nextPage', mode: this.mode, pageId: this.pageId },
        callbackFunction: ({ success, object }) => {
          // Another search may have begun meanwhile.
          if (success && searched === this.activeSearchValue) this.addPage(object as SearchPage | undefined);
          resolve();
        },
      });
      // A request that is refused at once gets no answer.
      if (refused !== undefined) resolve();
    });
  }

  private addPage(page?: SearchPage): void {
    if (this.takesMore) this.hasMore = Boolean(page?.hasMore);
    this.addRows(page?.searchResults ?? []);
  }

  override loadRecords(rows: readonly (R | object)[], append = false): void {
    this.pageId = createInsertId();
    super.loadRecords(rows, append);
  }

  /** Whoever searches next begins anew. */
  override removeAll(silent = false): void {
    this.activeSearchValue = undefined;
    this.hasMore = false;
    super.removeAll(silent);
  }

  /** Takes a later page; lists that show more than the service tells prepare its rows here. */
  protected addRows(rows: object[]): void {
    this.add(...rows);
  }
}

/** Over all rows: what was searched for, or that they are near. */
export function getSearchHeading(searched: string | undefined, around: string): string {
  return searched ? text('search.resultText', [searched]) : text(around);
}
