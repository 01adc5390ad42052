import { tellNotSaved } from '../core/alert.ts';
import { logError } from '../core/log.ts';
import { text } from '../core/texts.ts';
import { isRefusedAsLocked } from '../model/item-status.ts';
import type { ClientAnswer } from '../net/request.ts';

/** The service hasn't taken an entry. */
export function tellFailure(answer: ClientAnswer): void {
  if (isRefusedAsLocked(answer)) return;
  logError('Saving item costs failed: ', answer);
  tellNotKept();
}

/** Neither the service nor the device has it. */
export function tellNotKept(): void {
  tellNotSaved(text('item.costs.save.failed.msg'));
}
