import { type MarkupValue, markup } from '../base/markup.ts';
import { dispatch } from '../base/registry.ts';
import { device } from './device/device.ts';
import type { MessageStyle } from './instruction-message.ts';
import { text } from './texts.ts';

/** What was sent from a form, for whoever has left it when he hears that it wasn't saved. */
export interface SentEntry {
  /** Of the form: whose record it is, and what he was doing with it. */
  title: string;
  /** What stood in its fields, a line for each. */
  typed: string;
}

/** A form, as far as an answer needs it that comes after it was left. */
export interface SendingForm {
  readonly isLeft: boolean;
  readonly sentEntry?: SentEntry;
}

interface TypedMessage {
  title: string;
  msg: MarkupValue;
  typed?: string;
  ui?: MessageStyle;
  force?: boolean;
}

/** Tells why the screen is gone, or why what was sent from it isn't saved. What was typed there can be copied. */
export function tellWithTyped({ title, msg, typed = '', ui = 'confirm', force }: TypedMessage): void {
  const copy = { text: text('copy'), callback: () => void device.copyText(typed).catch(() => {}) };
  dispatch({
    controller: 'controllerInstructions',
    action: 'showMessages',
    defaults: { highlight: 'box', ui },
    messages: {
      title: { text: title, ui },
      text: withTyped(msg, typed),
      force,
      hideOnMaskTap: false,
      buttonConfig: typed ? [copy, { text: 'OK' }] : [],
    },
  });
}

/** A message that quotes what was typed. */
export function withTyped(msg: MarkupValue, typed = ''): MarkupValue {
  if (!typed) return msg;
  const lines = typed.split('\n').map((line, index) => markup`${index > 0 && markup`<br>`}${line}`);
  return markup`<p>${msg}</p><p><q>${lines}</q></p>`;
}
