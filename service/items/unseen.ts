import { Refused, type UserCall } from '../calls.ts';
import { toMessage } from '../refusals.ts';
import type { ItemRow } from './item.ts';

/**
 * Nobody settles what he hasn't seen: the refusal brings what has changed since his last answer. `title` is the key of
 * what he wanted to do.
 */
export function refuseUnseen({ sync, langCode }: UserCall, item: ItemRow, title: string): void {
  const { costsRev, movementRev, sharesRev } = item;
  if (sync.since === 0 || Math.max(costsRev, movementRev, sharesRev) <= sync.since) return;
  throw new Refused({ serverMessages: [toMessage(langCode, title, 'item.cost.transer.change')] });
}
