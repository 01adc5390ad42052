import { alert } from '../core/alert.ts';
import { App } from '../core/app.ts';
import { text } from '../core/texts.ts';

/** The tree comes with the log-in: on a slow line a large one takes its time. */
export const LOG_IN_TIMEOUT = 300_000;

/** Nobody has said that what the user typed is wrong. Without a connection he has been told already. */
export function tellUnanswered(): void {
  if (!App.config.hasConnection) return;
  alert({ title: text('login.unanswered.title'), msg: text('login.unanswered.msg'), ui: 'decline' });
}
