import { cleanMarkup, markup } from '../base/markup.ts';
import { alert } from '../core/alert.ts';
import { tellFailure } from '../core/failures.ts';
import type { PeopleAnswer } from '../core/protocol.ts';
import { type ClientAnswer, isAnswered } from '../net/request.ts';

/**
 * Says why some of the chosen people couldn't be added, though others may have been, or that nobody knows. What the
 * service refuses altogether it explains itself.
 */
export function tellRefused(title: string, answer: PeopleAnswer & ClientAnswer): void {
  if (!isAnswered(answer)) tellFailure(answer);
  if (!answer.errors?.length) return;
  const lines = answer.errors.map(({ message }) => markup`${cleanMarkup(message)}<br>`);
  alert({ title, msg: markup`${lines}`, ui: 'decline' });
}
