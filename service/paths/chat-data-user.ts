import { type Answer, EVERYBODY, type MessageAnswer } from '../../src/core/protocol.ts';
import { MOST_LETTERS } from '../../src/core/text-lengths.ts';
import { isReserved } from '../acquaintances.ts';
import { addOnce } from '../additions.ts';
import { Refused, type UserCall } from '../calls.ts';
import { confirmChatPicture, keepChatPicture } from '../chat/chat-picture.ts';
import { mayWriteTo } from '../chat/partners.ts';
import { channelOf, getOwnMessage, postMessage, readMessages } from '../chat/post.ts';
import { noteAdded } from '../events.ts';
import { readTitle } from '../items/input.ts';
import { memberItem } from '../items/item.ts';
import { userPath } from '../path.ts';
import { keepPreview } from '../preview-account.ts';
import { toMessage } from '../refusals.ts';

/** What people write to each other. */
export default userPath('chatDataUser', { insert, pullUnReadMessages });

/** Sends a text or a picture. The client knows its message by a temporary key until it has this answer. */
async function insert(call: UserCall): Promise<MessageAnswer> {
  const { params, user, service, sync } = call;
  const { db } = service;
  const { itemCode, otherCode } = partnersOf(call);
  keepPreview(user);
  refuseStranger(call, itemCode, otherCode);
  const picture = await keepChatPicture(call);
  const text = picture ? '' : readTitle(params.text('message'), MOST_LETTERS.message);

  const tempKey = params.value('tempKey')?.slice(0, 40);
  const insertId = tempKey && `${channelOf(itemCode, user.userCode, otherCode)} ${tempKey}`;
  const chatCode = addOnce(db, user.userCode, insertId, () => {
    noteAdded(db, 'chat', user.userCode);
    const message = { text, object: picture, tempKey };
    return postMessage(db, { itemCode, fromUserCode: user.userCode, toUserCode: otherCode, ...message });
  });
  if (tempKey) {
    sync.tempKey = { messagesObjectKey: `${itemCode}||${otherCode}`, oldKey: tempKey, newKey: chatCode };
  }
  const { object } = getOwnMessage(db, user.userCode, chatCode) ?? {};
  return { success: true, chatCode, ...confirmChatPicture(call, picture, object) };
}

/** An open conversation asks for news all the time: what has come by now is read. */
function pullUnReadMessages(call: UserCall): Answer {
  const { itemCode, otherCode } = partnersOf(call);
  readMessages(call.service.db, itemCode, call.user.userCode, otherCode);
  return { success: true };
}

function partnersOf({ params }: UserCall): { itemCode: number; otherCode: number } {
  return { itemCode: params.number('itemCode') ?? 0, otherCode: params.number('chatUserCode') || EVERYBODY };
}

/** Where members are hidden from each other, nobody writes to all of them. The people of the sample item don't read. */
function refuseStranger({ user, langCode, service: { db } }: UserCall, itemCode: number, otherCode: number): void {
  if (isReserved(otherCode)) {
    throw new Refused({ serverMessages: [toMessage(langCode, 'app.demo.save.title', 'app.demo.save.msg')] });
  }
  const isAllowed =
    otherCode === EVERYBODY
      ? !memberItem(db, itemCode, user).isAnonymized
      : mayWriteTo(db, user.userCode, itemCode, otherCode);
  if (!isAllowed) throw new Refused();
}
