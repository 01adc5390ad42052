import { alert } from './alert.ts';
import { App } from './app.ts';
import { text } from './texts.ts';

/** Nobody has said that what the user asked for can't be. Without a connection he has been told already. */
export function tellUnanswered(): void {
  if (!App.config.hasConnection) return;
  alert({ title: text('unanswered.title'), msg: text('unanswered.msg'), ui: 'decline' });
}
