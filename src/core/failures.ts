import { registered } from '../base/registry.ts';
import { alert } from './alert.ts';
import { App } from './app.ts';
import { tellLostConnection } from './life-cycle.ts';
import { type Answer, LOCKED } from './protocol.ts';
import { type SendingForm, type SentEntry, tellWithTyped } from './returned-text.ts';
import { text } from './texts.ts';
import { askToTryAgain } from './unanswered.ts';

/*
 * What the user is told when something that he wanted wasn't done:
 *
 * - `tellFailure`: the usual way, after any answer without `success`. It finds out which of the others fits.
 * - `tellNotSaved`: it certainly wasn't saved, and the caller knows why.
 * - `tellUnanswered`: nobody has answered a question that changes nothing, such as a search.
 * - `askToTryAgain`: nobody has answered, and the form that could send it again is gone.
 * - `tellOffline`: the client has no connection, so it hasn't even asked.
 */

interface FailureOptions {
  /** What to say where a second try may help. */
  tryAgain?: string;
  /** What the client knows better. */
  reason?: string;
  /** The form that has sent it. Who has left it reads what it is about, and gets back what he had typed. */
  form?: SendingForm;
  /** For those who have no button any more to send it again: who has left the form, or had none. */
  repeat?: () => void;
  /** Something was to be deleted, not saved. */
  isDeletion?: boolean;
  /** false: what was carried out without an answer is taken back. All else is carried out once, however often it is sent. */
  isRepeatable?: boolean;
}

/**
 * Tells that something wasn't done, unless the user is told anyway: that he has no connection, that his log-in has ended,
 * or what the service itself says. Without an answer it may have been done all the same.
 */
export function tellFailure(
  answer: Omit<Answer, 'success'> & Failure,
  { tryAgain, reason, form, repeat, isDeletion, isRepeatable = true }: FailureOptions = {},
): void {
  const { code, error, message, serverMessages, hasFailed, isTold } = answer;
  const sent = form?.isLeft ? form.sentEntry : undefined;
  const isExplained = Boolean(message?.length || serverMessages?.length || isTold);
  if (code === 0 || (isExplained && !sent?.typed)) return;
  const isUnanswered = mayTryAgain(answer) && !hasFailed;
  const unsure = text(isDeletion ? 'unanswered.deletion.text' : 'item.tracking.record.stop.unanswered.text');
  if (repeat && form?.isLeft !== false && !reason && mayTryAgain(answer)) {
    const notSaved = hasFailed ? explainFailure(answer, tryAgain) : undefined;
    askToTryAgain((isWanted) => isWanted && repeat(), notSaved, sent, unsure);
  } else if (sent) {
    const why = error?.errorCode === LOCKED ? text('item.locked.alert.text') : explainFailure(answer, tryAgain);
    giveBack(sent, isExplained ? undefined : (reason ?? why));
  } else if (!App.config.hasConnection) tellLostConnection();
  else if (error?.errorCode === LOCKED) tellLocked();
  else if (isUnanswered && isRepeatable && !reason) tellUnsure(unsure);
  else {
    const isUnsaved = (tryAgain || reason) && !isDeletion;
    const title = text(isUnsaved ? 'general.missing.connection.title' : 'general.server.error.title');
    alert({ ui: 'decline', title, msg: reason ?? explainFailure(answer, tryAgain) });
  }
  // The tree finds out at once, so that the list behind a form shows what has become of it.
  if (isUnanswered && App.config.hasConnection) registered('TreeStore')?.rotate();
}

/** Without `why`, the user has just been told that. It has to be read first. */
function giveBack(sent: SentEntry, why?: string): void {
  const msg = why ?? text('general.missing.connection.title');
  tellWithTyped({ ...sent, msg, ui: 'decline', force: why !== undefined });
}

/** Whoever believes that it wasn't saved enters it anew. */
function tellUnsure(msg: string): void {
  alert({ title: text('unanswered.title'), msg, ui: 'decline' });
}

/** How far an answer tells why something wasn't done. */
export interface Failure {
  noAnswer?: boolean;
  responseInvalid?: boolean;
  /** The service itself has failed, or has too much to do. */
  hasFailed?: boolean;
  /** The user has just read why. */
  isTold?: boolean;
}

/** Whether a second try may help: the service hasn't refused it. */
export function mayTryAgain({ noAnswer, responseInvalid, hasFailed }: Failure): boolean {
  return Boolean(noAnswer || responseInvalid || hasFailed);
}

/** Why something wasn't done. */
export function explainFailure(failure: Failure, tryAgain = text('general.server.error.text')): string {
  return mayTryAgain(failure) ? tryAgain : text('general.refused.text');
}

/** What the user has changed isn't kept. */
export function tellNotSaved(reason = text('general.server.error.text')): void {
  alert({ title: text('general.missing.connection.title'), msg: reason, ui: 'decline' });
}

export function tellLocked(): void {
  alert({ ui: 'decline', title: text('item.is.locked'), msg: text('item.locked.alert.text') });
}
