import { tellFailure } from '../core/failures.ts';
import { logError } from '../core/log.ts';
import type { SendingForm } from '../core/returned-text.ts';
import { text } from '../core/texts.ts';
import { watchScreen } from '../core/watch-screen.ts';
import { type ClientAnswer, isAnswered } from '../net/request.ts';
import type { Panel } from '../toolkit/panel.ts';

/** What is said of a failure. Texts are keys. */
export interface FailureTexts {
  /** Where a second try may help. */
  tryAgain?: string;
  /** Where somebody has deleted the record meanwhile. */
  gone?: string;
  /** How it begins in the log. */
  log?: string;
}

interface Entry<A extends ClientAnswer> extends FailureTexts {
  /** Has a controller ask the service. Runs again when the user wants another try. */
  send: (callback: (answer: A) => void) => void;
  isDeletion?: boolean;
  /** Whether somebody has deleted the record meanwhile. The refusal has brought the news. */
  isGone?: () => boolean;
  /** The user has read more about it than a failure could tell him. */
  isExplained?: (answer: A) => boolean;
}

/** Sends what somebody has entered or wants deleted. He hears once why it wasn't done. */
export function sendEntry<A extends ClientAnswer>(
  entry: Entry<A> & {
    /** Who has left it can send it again from the message. */
    form?: SendingForm;
    /** Runs before the user is told. */
    onEnd: (isDone: boolean, answer: A) => void;
  },
): void {
  const { send, isDeletion = false, isGone, isExplained, form, onEnd } = entry;
  const { tryAgain, gone = 'item.news.noDataFound.msg', log } = entry;
  send((answer) => {
    const wasGone = !answer.success && isGone?.() === true;
    // Whoever deletes what is gone by now, perhaps by his first try, has what he wanted.
    const isDone = answer.success || (wasGone && isDeletion);
    onEnd(isDone, answer);
    if (isDone) return;
    if (log && !answer.isTold) logError(log, answer);
    if (isExplained?.(answer)) return;
    tellFailure(answer, {
      reason: wasGone ? text(gone) : undefined,
      tryAgain: tryAgain && text(tryAgain),
      form,
      repeat: form && (() => sendEntry(entry)),
      isDeletion,
    });
  });
}

/** In a form's place, for what is tapped on other screens. `title` says what it was to whoever has gone on meanwhile. */
export function sentFromHere(title: string): SendingForm {
  const isThere = watchScreen();
  return {
    get isLeft() {
      return !isThere();
    },
    sentEntry: { title, typed: '' },
  };
}

export interface FormEntry<A extends ClientAnswer> extends Entry<A> {
  /** The one that was tapped. */
  button: { setLoading(on: boolean): unknown };
  /** What comes next for whoever is still there. */
  onDone: (answer: A) => void;
  onFailed?: () => void;
}

/** The same for a form: it can't be used until the answer comes, and is told what has become of it. */
export function sendForm<A extends ClientAnswer>(
  form: Panel,
  { button, onDone, onFailed, ...entry }: FormEntry<A>,
): void {
  form.showSaving(true, button, entry.isDeletion ? text('deleteEntry') : undefined);
  const onEnd = (isDone: boolean, answer: A): void => {
    if (!isAnswered(answer)) form.viewConfig.isPerhapsSaved = true;
    // A form may stay open: what is changed from now on is another change.
    if (isDone) Object.assign(form.viewConfig, { insertId: undefined, isPerhapsSaved: false });
    if (!form.isDestroyed) form.showSaving(false, button);
    // Who has left it is somewhere else, unless a promotion has come in its place: what follows is still to be done.
    if (form.isLeft && !answer.adObject) return;
    if (isDone) onDone(answer);
    else onFailed?.();
  };
  sendEntry({ ...entry, form, onEnd });
}
