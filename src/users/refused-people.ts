import { cleanMarkup, markup } from '../base/markup.ts';
import { alert } from '../core/alert.ts';
import type { PeopleAnswer } from '../core/protocol.ts';

/** Says why some of the chosen people couldn't be added; others may have been. */
export function tellRefused(title: string, { errors }: PeopleAnswer): void {
  if (!errors?.length) return;
  const lines = errors.map(({ message }) => markup`${cleanMarkup(message)}<br>`);
  alert({ title, msg: markup`${lines}`, ui: 'decline' });
}
