import type { Code } from '../base/code.ts';
import type { MarkupValue } from '../base/markup.ts';
import { lookup, register } from '../base/registry.ts';
import { type ChatEvent, readChatEvent } from '../model/chat-event.ts';
import type { Item } from '../model/item.ts';
import { summarizeEvent } from './event-summary.ts';

declare module '../base/registry.ts' {
  interface Controllers {
    ItemChatHelper: typeof ItemChatHelper;
  }
}

/** Something that happened in an item, ready to be shown. */
export interface ChatItem {
  event: ChatEvent;
  fromUserCode?: Code | null;
  itemObject: Item;
  /** In one line; nothing where there are no words for it. */
  toMarkup(): MarkupValue;
}

/** The item that an event tells of: usually that of the conversation, but a request can be made in any. */
export function findEventItem(event: ChatEvent, item?: Item): Item | undefined {
  return event.kind === 'payOffRequest' ? lookup('TreeStore').getItem(event.itemCode) : item;
}

export const ItemChatHelper = {
  /** Nothing for an object that this client doesn't know or can't read. */
  getChatItem(object: unknown, fromUserCode: Code | null | undefined, itemCode: Code): ChatItem | undefined {
    const event = readChatEvent(object);
    const itemObject = event && findEventItem(event, lookup('TreeStore').getItem(itemCode));
    return itemObject && { event, fromUserCode, itemObject, toMarkup: () => summarizeEvent(event, itemObject) };
  },
};

register('ItemChatHelper', ItemChatHelper);
