import { lookup } from '../base/registry.ts';
import type { Messages } from './messages.ts';
import type { NoteDetailsModel } from './note.ts';

/** Messages and comments that are on their way or couldn't be sent. */
export function countUnsentMessages(): number {
  return getConversations().reduce((sum, conversation) => sum + conversation.getUnsent().length, 0);
}

/** What the user has written in conversations and nobody has got, half-written words included. */
export function getUnsentWords(): { to: string; words: string }[] {
  return getConversations().flatMap((conversation) =>
    [...conversation.getUnsent().map((message) => message.text), conversation.tempMessage]
      .map((words) => words?.trim())
      .flatMap((words) => (words ? { to: conversation.getName(), words } : [])),
  );
}

function getConversations(): (Messages | NoteDetailsModel)[] {
  const { messagesList, itemList } = lookup('TreeStore');
  return [...Object.values(messagesList.messages), ...itemList.flatMap(({ notes }) => notes.objectNotes)];
}
