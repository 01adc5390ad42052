import type { Answer } from '../src/core/protocol.ts';
import type { UserCall } from './calls.ts';

/**
 * What one kind of search finds, a page at a time: a file in searches/, named for the `mode` that the client asks for.
 */
export interface Search {
  mode: string;
  /** Only for who looks after the service. */
  isForSuperUsers?: true;
  pageSize: number;
  /**
   * The rows after the first `skip`, `limit` at most, always in the same order. `call` has the parameters of the first
   * page, also when a later one is asked for.
   */
  find: (call: UserCall, skip: number, limit: number) => object[];
  /** What stands beside the first page. */
  tell?: (call: UserCall) => Partial<Answer> & Record<string, unknown>;
}

/** Accents and capitals make no difference. */
export function toComparable(text: string): string {
  return text
    .normalize('NFD')
    .replace(/\p{Mark}/gu, '')
    .toLowerCase();
}
