import { dispatch } from '../base/registry.ts';
import { text } from '../core/texts.ts';

/** Asks before an entry of a list goes for good. */
export function askToDeleteEntry(remove: () => void): void {
  dispatch({
    controller: 'controllerInstructions',
    action: 'showMessages',
    messages: {
      title: { text: text('delete.entry'), ui: 'decline' },
      text: '',
      hideOnMaskTap: false,
      buttonConfig: [{ text: text('yes'), ui: 'decline', callback: remove }, { text: text('no') }],
    },
  });
}
