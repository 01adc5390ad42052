import type { Code } from '../base/code.ts';
import type { MarkupValue } from '../base/markup.ts';
import type { MemberEntry } from '../core/protocol.ts';
import { text } from '../core/texts.ts';
import { getUrl } from '../core/urls.ts';
import type { Item } from '../model/item.ts';

/** A banner that tells of what another member did, and what a tap on it opens. */
export interface InAppNote {
  message: { title: MarkupValue; msg: MarkupValue; pic?: string };
  config: {
    msgType: 'newItemMessage' | 'newMessage' | 'newItem';
    /** Of the item, or of the other user. */
    code: Code;
    itemMessageType?: 'itemNoteChat';
    itemMessageCode?: Code;
  };
}

export function makeInvitationNote(item: Item): InAppNote {
  const picture = item.getDisplayPic()?.reference.getSource(false);
  return {
    message: {
      title: text('item.invitation.inAppNotification.subject', [item.name]),
      msg: text('item.invitation.inAppNotification.message', [item.getItemOwner()?.name]),
      pic: toPictureUrl('item', picture),
    },
    config: { msgType: 'newItem', code: item.itemCode as Code },
  };
}

/** Somebody wants to join an item that the user administers. */
export function makeJoinRequestNote(item: Item, member: MemberEntry): InAppNote {
  return {
    message: {
      title: text('item.user.added.inAppNotification.subject', [item.name]),
      msg: text('item.user.added.inAppNotification.message', [member.name]),
      pic: toPictureUrl('user', member.picture),
    },
    config: { msgType: 'newItem', code: item.itemCode as Code },
  };
}

export function toPictureUrl(kind: 'item' | 'user', file?: string | null): string | undefined {
  return file ? getUrl(`kvi/${kind}/small/${encodeURIComponent(file)}`) : undefined;
}
