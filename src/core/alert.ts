import type { Component } from '../base/component.ts';
import { DelayedTask } from '../base/delayed-task.ts';
import type { MarkupValue } from '../base/markup.ts';
import { dispatch } from '../base/registry.ts';
import type { InstructionMessage, MessageStyle, MessageTarget } from './instruction-message.ts';
import { text } from './texts.ts';

export type Answer = 'yes' | 'no';

export interface AlertOptions {
  /** Strings are shown as text. */
  title?: MarkupValue;
  msg?: MarkupValue;
  ui?: MessageStyle;
  /** To hide the message by. */
  id?: string;
  /** Pushes waiting messages aside and survives a change of the screen. */
  force?: boolean;
  showByEl?: MessageTarget;
  onCreateCallback?: (panel: Component) => void;
  /** Makes the message a question. It is closed when the answer comes. */
  returnFunction?: { fn: (answer: Answer, panel?: Component) => void; textYes?: MarkupValue; clsYes?: string };
}

/** Tells the user something, or asks with `returnFunction`. Works before the texts are there. */
export function alert(options: AlertOptions): void {
  const { title, msg, ui, id, force, onCreateCallback, returnFunction } = options;
  const message: InstructionMessage = {
    title: { text: title, ui },
    messageId: id,
    text: msg,
    hideOnMaskTap: false,
    force,
    onCreateCallback,
  };
  if (options.showByEl) message.showByEl = options.showByEl;
  if (returnFunction) {
    const { fn, textYes, clsYes } = returnFunction;
    message.buttonConfig = [
      { text: textYes ?? text('yes', undefined, 'Yes'), cls: clsYes, callback: (panel) => fn('yes', panel) },
      { text: text('no', undefined, 'No'), callback: (panel) => fn('no', panel) },
    ];
  }
  dispatch({
    controller: 'controllerInstructions',
    action: 'showMessages',
    messages: [message],
    defaults: { highlight: 'box', ui: 'confirm', ignoreDisabled: true },
  });
}

/** For questions that somebody waits for: he gets one answer, and false when the question is closed without any. */
export function takeAnswer<A = boolean>(callback: (answer: A | false) => void) {
  let isAnswered = false;
  const answer = (given: A | false): void => {
    if (isAnswered) return;
    isAnswered = true;
    callback(given);
  };
  const onCreateCallback = (panel: Component): void => {
    // A button closes the question before it answers.
    panel.addListener('destroy', () => new DelayedTask(() => answer(false)).delay(0));
  };
  return { answer, onCreateCallback };
}
