import { lookup } from '../base/registry.ts';
import type { Item } from '../model/item.ts';
import { Messages } from '../model/messages.ts';

/** Every item has a chat, also before anybody has written there. */
export function getItemChat(item: Item): Messages {
  const { itemCode, name: itemName, info } = item;
  const chat = lookup('TreeStore').messagesList.getMessages(itemCode) ?? new Messages({ itemCode, itemName });
  return Object.assign(chat, { itemPicture: getPictureName(item), itemName, info });
}

/** The user's chat with the item's owner, which may still be empty. */
export function getOwnerChat(item: Item): Messages | undefined {
  const owner = item.getItemOwner();
  if (!owner) return undefined;
  const { userCode: toUserCode, name: toUserName, picture: toUserPicture } = owner;
  const known = lookup('TreeStore').messagesList.getMessages(0, toUserCode);
  const itemPicture = getPictureName(item);
  return (
    known ?? new Messages({ itemCode: 0, itemName: item.name, itemPicture, toUserCode, toUserName, toUserPicture })
  );
}

function getPictureName(item: Item): string | undefined {
  return item.getDisplayPic()?.reference.getSource(false);
}
