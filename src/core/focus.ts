import { App } from './app.ts';
import { logDebug } from './log.ts';

const TEXT_FIELDS =
  'textarea, input:not([type=button], [type=checkbox], [type=radio], [type=submit], [type=reset], [type=range], [type=file], [type=color], [type=image])';

/**
 * Takes the focus from a text field, which closes the keyboard, and stops the event that did it. Answers the
 * milliseconds to wait before going on.
 */
export function removeFocus(event?: Event): number {
  const field = document.activeElement;
  if (!(field instanceof HTMLElement) || !field.matches(TEXT_FIELDS)) return 0;
  logDebug('removeFocus: the focus leaves a field');
  field.blur();
  event?.stopPropagation();
  event?.preventDefault();
  return 10;
}

/** Says that a message stands before everything else, or no longer. */
export function setMessagesDisplayed(displayed: boolean): void {
  if (displayed) removeFocus();
  App.config.view.messagesDisplayed = displayed;
}

export function getMessagesDisplayed(): boolean {
  return App.config.view.messagesDisplayed;
}
