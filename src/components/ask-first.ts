import { dispatch } from '../base/registry.ts';
import { text } from '../core/texts.ts';

/** Asks before something is done that can't be taken back. */
export function askFirst(question: string, act: () => void): void {
  dispatch({
    controller: 'controllerInstructions',
    action: 'showMessages',
    messages: {
      title: { text: question, ui: 'decline' },
      text: '',
      hideOnMaskTap: false,
      buttonConfig: [{ text: text('yes'), ui: 'decline', callback: act }, { text: text('no') }],
    },
  });
}

/** Asks before an entry of a list goes for good. */
export function askToDeleteEntry(remove: () => void): void {
  askFirst(text('delete.entry'), remove);
}
