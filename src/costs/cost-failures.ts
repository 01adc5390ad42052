import { alert, tellNotSaved } from '../core/alert.ts';
import { logError } from '../core/log.ts';
import { text } from '../core/texts.ts';
import type { ClientAnswer } from '../net/request.ts';

const LOCKED = 1;

/** The service hasn't taken an entry. */
export function tellFailure(answer: ClientAnswer): void {
  if (answer.error?.errorCode === LOCKED) {
    alert({ title: text('item.is.locked'), msg: text('item.locked.alert.text'), ui: 'decline' });
    return;
  }
  logError('Saving item costs failed: ', answer);
  tellNotKept();
}

/** Neither the service nor the device has it. */
export function tellNotKept(): void {
  tellNotSaved(text('item.costs.save.failed.msg'));
}
