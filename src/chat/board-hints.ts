/*
 * Collects the hints that fit the opened conversation, those for a note or the general one and
 * perhaps one for the picture button, and has them shown together.
 */
import type { Component } from '../base/component.ts';
import { dispatch } from '../base/registry.ts';
import { getDemoConfig } from '../core/hints.ts';
import type { InstructionMessage } from '../core/instruction-message.ts';
import { text } from '../core/texts.ts';
import type { Conversation } from './conversation.ts';

/**
 * Explains a conversation once: what it is for, and how to send a picture. `noteBar` is the title bar of a note's
 * comments.
 */
export function showBoardHints(
  conversation: Conversation,
  noteBar: HTMLElement | false,
  pictureButton: Component | false | undefined,
): void {
  // Whether these were seen before isn't asked here; they carry an `instructionKey` instead.
  const messages = noteBar ? getNoteHints(noteBar) : [];
  if (!noteBar && !conversation.isDirectChat() && !getDemoConfig('viewMessages')) {
    messages.push(createHint('viewMessages'));
  }
  if (pictureButton && !getDemoConfig('viewMessagesOptions', '2.0')) {
    messages.push({ ...createHint('viewMessages1'), showByEl: pictureButton });
  }
  // Nothing is dispatched when there is nothing to explain.
  if (messages.length === 0) return;
  const defaults = { highlight: 'mask', ui: 'confirm' } as const;
  dispatch({ controller: 'controllerInstructions', action: 'showMessages', messages, defaults });
}

/**
 * The name leads to both texts: `viewMessages` gives `app.demo.viewMessages.title` and
 * `app.demo.viewMessages.msg`.
 */
const createHint = (name: string): InstructionMessage => ({
  title: { text: text(`app.demo.${name}.title`) },
  text: text(`app.demo.${name}.msg`),
});

function getNoteHints(bar: HTMLElement): InstructionMessage[] {
  const thread = {
    title: { text: text('item.button.notes') },
    text: text('app.demo.ViewItemNotesChat.info'),
    instructionKey: 'viewItemNotesChat1',
  };
  const options = bar.querySelector<HTMLElement>('.toolbarRight .barIcon');
  // Without an icon on the right of the bar there is nothing to point at, so the hint about
  // changing the note is left out.
  if (!options) return [thread];
  const change = {
    title: { text: text('item.notes.note.change') },
    text: text('app.demo.ViewItemNotesChat.changeInfo'),
    instructionKey: 'viewItemNotesChat2',
  };
  return [thread, { ...change, showByEl: options }];
}
