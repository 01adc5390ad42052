import { lookup } from '../base/registry.ts';
import type { Item } from '../model/item.ts';
import { Messages } from '../model/messages.ts';

/** Every item has a chat, also before anybody has written there. */
export function getItemChat(item: Item): Messages {
  const { itemCode, name: itemName } = item;
  const chat = lookup('TreeStore').messagesList.getMessages(itemCode) ?? new Messages({ itemCode, itemName });
  return Object.assign(chat, { itemPicture: item.getDisplayPic()?.reference.getSource(false), itemName });
}
