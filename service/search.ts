import type { Answer } from '../src/core/protocol.ts';
import { MOST_LETTERS } from '../src/core/text-lengths.ts';
import type { UserCall } from './calls.ts';
import type { Params } from './params.ts';

/**
 * What one kind of search finds, a page at a time: a file in searches/, named for the `mode` that the client asks for.
 */
export interface Search {
  mode: string;
  /** Only for who looks after the service. */
  isForSuperUsers?: true;
  pageSize: number | ((call: UserCall) => number);
  /**
   * The rows after the first `skip`, `limit` at most, always in the same order. `call` has the parameters of the first
   * page, also when a later one is asked for. Nothing stands for what is gone since then.
   */
  find: (call: UserCall, skip: number, limit: number) => (object | undefined)[];
  /** What later pages go by, whatever happens after the first one: it is kept with the parameters. */
  begin?: (call: UserCall) => Record<string, unknown>;
  /** What stands beside the first page. */
  tell?: (call: UserCall) => Partial<Answer> & Record<string, unknown>;
}

/**
 * Pages of what changes its place meanwhile, such as what was used last: the order is that of the first page.
 * `describe` gets the codes of a page and may answer in any order.
 */
export function inFoundOrder<Row extends object>(
  findCodes: (call: UserCall) => number[],
  describe: (call: UserCall, codes: number[]) => Row[],
  codeOf: (row: Row) => unknown,
): Pick<Search, 'begin' | 'find'> {
  return {
    begin: (call) => ({ order: JSON.stringify(findCodes(call)) }),
    find: (call, skip, limit) => {
      const codes = (call.params.json('order') as number[]).slice(skip, skip + limit);
      const rows = new Map(describe(call, codes).map((row) => [Number(codeOf(row)), row]));
      return codes.map((code) => rows.get(code));
    },
  };
}

/** Codes that a search is limited to, as JSON; null: all. */
export function readCodes({ params }: UserCall, name: string): string | null {
  const codes = params.json(name);
  return Array.isArray(codes) ? JSON.stringify(codes.map(Number).filter(Number.isSafeInteger)) : null;
}

/** What is searched for, as text to compare names with. It is cut first: one text with many accents takes seconds. */
export function readSearched(params: Params): string {
  return toComparable(params.text('s').trim().slice(0, MOST_LETTERS.userName));
}

/** Accents and capitals make no difference. */
export function toComparable(text: string): string {
  return text
    .normalize('NFD')
    .replace(/\p{Mark}/gu, '')
    .toLowerCase();
}
