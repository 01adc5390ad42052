/*
 * Queues messages and shows them one at a time in the shared messageBox. showMessages fills the
 * queue and starts showNext; from then on the box's hide event fetches the next message. The
 * release field doubles as the sign that a run is under way. A button press reaches answer, which
 * opens the changelog, sends a reply or calls returnFn.
 */
import { cleanMarkup, type MarkupValue } from '../base/markup.ts';
import { messageBox } from '../base/message-box.ts';
import { dispatch, lookup, register, registered } from '../base/registry.ts';
import { openView } from '../base/views.ts';
import { logError, logInfo } from '../core/log.ts';
import type { ServerMessage } from '../core/protocol.ts';
import { text } from '../core/texts.ts';

type BoxConfig = NonNullable<ServerMessage['config']> & {
  /** Of our own code: hears the id of the button. */
  returnFn?: (buttonId: string) => void;
};

export interface BoxMessage {
  /** Of the service as markup to be cleaned, of our own code as `Markup` or plain text. */
  title: MarkupValue;
  msg: MarkupValue;
  config?: BoxConfig;
}

declare module '../base/registry.ts' {
  interface Controllers {
    controllerMessages: ServerMessageBoxes;
  }
}

const NEW_VERSION = 1;

/** Messages that wait for an answer, one after the other, in a box over everything. */
export class ServerMessageBoxes {
  messages: BoxMessage[] = [];
  private release?: () => void;

  showMessages({ messages }: { messages: BoxMessage | BoxMessage[] }): void {
    this.messages.push(...[messages].flat());
    // A run under way picks up the new messages itself; starting a second one would replace the
    // box on display.
    if (this.release || this.messages.length === 0) return;
    // If the box is on display again when hide arrives, the queue waits for the next hide.
    this.release = messageBox.addListener('hide', () => messageBox.isShown || this.showNext());
    this.showNext();
  }

  /** Hints and questions that are on display come first. */
  private showNext(): void {
    const queue = registered('controllerInstructions');
    if (queue?.messageIsShowing) {
      // The message is still queued here, so nothing is lost while waiting for idle.
      queue.addListener('idle', () => this.showNext(), { single: true });
      return;
    }
    const message = this.messages.shift();
    if (!message) {
      this.release?.();
      this.release = undefined;
      return;
    }
    try {
      const { title, msg, config } = message;
      messageBox.show({
        title: clean(title),
        msg: clean(msg),
        buttons: getButtons(config),
        fn: (id) => answer(id, config),
      });
    } catch (error) {
      // Clearing release lets the next showMessages call start again, with whatever is still
      // queued.
      logError('Cannot display message', String(error));
      this.release?.();
      this.release = undefined;
    }
  }
}

function clean(content: MarkupValue): MarkupValue {
  return typeof content === 'string' ? cleanMarkup(content) : content;
}

function getButtons(config?: BoxConfig) {
  if (config?.msgType === NEW_VERSION) {
    return [
      { text: 'OK', itemId: 'cancel' },
      { text: text('show', undefined, 'Show'), itemId: 'ok' },
    ];
  }
  return config?.buttons?.map((button) => ({ ...button, text: text(button.text) }));
}

function answer(buttonId: string, config?: BoxConfig): void {
  if (!config || buttonId === 'cancel') return;
  const { msgType, returnCall, returnFn } = config;
  if (msgType === NEW_VERSION) {
    // The history is rebuilt with panelAbout as its one entry, and the changelog opens without a
    // history step of its own.
    const history = lookup('StoreViewHistory');
    history.clearHistory();
    history.add({ view: 'panelAbout' });
    openView('panelChangelog', {}, { history: false });
  } else if (returnCall) {
    dispatch({
      controller: 'controllerApp',
      action: 'send',
      url: returnCall.address,
      commonUrl: true,
      backgroundRequest: true,
      params: { key: returnCall.key },
      callbackFunction: () => logInfo('Message answered'),
    });
  } else {
    // Reached only without a returnCall, and never for cancel.
    returnFn?.(buttonId);
  }
}

register('controllerMessages', new ServerMessageBoxes());
