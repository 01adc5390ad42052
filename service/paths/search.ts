/// <reference types="vite/client" />
import type { SearchAnswer } from '../../src/core/protocol.ts';
import { findAddition, rememberAddition } from '../additions.ts';
import { Refused, type UserCall } from '../calls.ts';
import { Params } from '../params.ts';
import { userPath } from '../path.ts';
import type { Search } from '../search.ts';

/**
 * Vite resolves these patterns at build time, so they have to be literals. A new search needs only
 * its file with a default export; test files are left out, as eager loading would run them here.
 */
const files = import.meta.glob<Search>(['../searches/*.ts', '!../searches/*.test.ts'], {
  eager: true,
  import: 'default',
});
/**
 * Modes have to be unique: of two searches with the same mode, the later one would replace the
 * other.
 */
const searches = new Map(Object.values(files).map((search) => [search.mode, search]));

/** As JSON: it is stored with every log-in. */
const LONGEST = 100_000;

interface LastSearch {
  params: string;
  shown: number;
}

/** The next page comes without what was searched for: the last search of each mode is kept with the log-in. */
export default userPath('search', (call: UserCall): SearchAnswer => {
  const { params, user, login, service } = call;
  const search = searches.get(params.text('mode'));
  if (!search || (search.isForSuperUsers && user.superUser !== 1)) throw new Refused();
  if (params.text('action') !== 'nextPage') {
    // Counts bytes, not letters, and before begin adds its own values.
    if (Buffer.byteLength(JSON.stringify(params)) > LONGEST) throw new Refused();
    // What begin returns overrides the client's values and is stored with them, so later pages
    // search with the same ones.
    return answerPage({ ...call, params: new Params({ ...params.toJSON(), ...search.begin?.(call) }) }, search, 0);
  }

  const sql = 'SELECT params, shown FROM searches WHERE loginCode = ? AND mode = ?';
  const last = service.db.get<LastSearch>(sql, login.loginCode, search.mode);
  if (!last) throw new Refused();
  // A page whose answer was lost is asked for again, under the same id.
  const pageId = params.value('pageId');
  // With 20 shown, page id p starts at 20 and the stored count becomes 40. If p comes again, the
  // remembered 20 is used, not 40, and the same page is searched for.
  const [shown = last.shown] = findAddition(service.db, user.userCode, pageId)?.codes ?? [];
  rememberAddition(service.db, user.userCode, pageId, [shown]);
  return answerPage({ ...call, params: new Params(JSON.parse(last.params)) }, search, shown);
});

function answerPage(call: UserCall, search: Search, shown: number): SearchAnswer {
  const { params, login, service } = call;
  const pageSize = typeof search.pageSize === 'number' ? search.pageSize : search.pageSize(call);
  // One row more than fits tells whether there is another page: with a page size of 20, a 21st row
  // sets hasMore and is cut off.
  const rows = search.find(call, shown, pageSize + 1);
  const found = rows.slice(0, pageSize);
  const searchResults = found.filter((result) => result !== undefined);
  // Counts the undefined rows too: 20 rows with 2 of them undefined give 18 results but move shown
  // by 20. Counting results would make the next page start 2 rows too early.
  const row = [login.loginCode, search.mode, JSON.stringify(params), shown + found.length] as const;
  service.db.run('REPLACE INTO searches VALUES (?, ?, ?, ?)', ...row);
  const others = shown === 0 ? search.tell?.(call) : undefined;
  return { success: true, ...others, object: { searchResults, hasMore: rows.length > pageSize } };
}
