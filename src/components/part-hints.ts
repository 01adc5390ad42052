import type { Component } from '../base/component.ts';
import { dispatch } from '../base/registry.ts';
import type { InstructionMessage, MessageTarget } from '../core/instruction-message.ts';
import { textMarkup } from '../core/texts.ts';

/**
 * Text keys, and the part of the screen that is meant: a component, or a selector of what may be there. The device
 * remembers by the text, or by a key of its own, that the user has seen it.
 */
type PartHint = [title: string, message: string, part?: string | Component, key?: string];

/** Explains a screen about an item's records, each part once on this device. */
export function explainParts({ el }: Component, hints: PartHint[]): void {
  const find = (part: string): MessageTarget => ({ fn: () => el.querySelector<HTMLElement>(part), highlight: 'box' });
  const messages = hints.map(([title, message, part, key = message]): InstructionMessage => {
    return {
      instructionKey: key,
      title: { text: textMarkup(title) },
      text: textMarkup(message),
      showByEl: typeof part === 'string' ? find(part) : part,
    };
  });
  const defaults = { highlight: 'mask', ui: 'confirm' } as const;
  dispatch({ controller: 'controllerInstructions', action: 'showMessages', defaults, messages });
}
