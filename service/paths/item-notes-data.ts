/*
 * Adds, changes and removes the notes of an item and takes comments on them, each call starting
 * from the caller's membership in that item. Insert and update run through the same save, where
 * the insert id links a repeated call to the note it was about. A comment has its own key for that
 * and is asynchronous, because its picture is kept before the comment is written.
 */
import type { MessageAnswer, NoteAnswer } from '../../src/core/protocol.ts';
import { MOST_LETTERS } from '../../src/core/text-lengths.ts';
import { addOnce, saveOnce } from '../additions.ts';
import { Refused, type UserCall } from '../calls.ts';
import { confirmChatPicture, keepChatPicture } from '../chat/chat-picture.ts';
import { readNumber, readTitle } from '../items/input.ts';
import { changeableItem, memberItem, refuseLocked } from '../items/item.ts';
import {
  addComment,
  addNote,
  changeNote,
  getNote,
  getOwnComment,
  mayComment,
  type NoteForm,
  removeNote,
} from '../items/notes.ts';
import { userPath } from '../path.ts';

/** Notes on items, and what members say to them. */
export default userPath('itemNotesData', { insert, update, delete: remove, comment });

function insert(call: UserCall): NoteAnswer {
  return save(call);
}

function update(call: UserCall): NoteAnswer {
  return save(call, readNumber(call.params.value('noteCode')));
}

/** What comes again is answered as before, also when the item is locked by now. */
function save(call: UserCall, noteCode?: number): NoteAnswer {
  const { params, user, service } = call;
  const { db } = service;
  const membership = memberItem(db, params.number('itemCode'), user);
  const insertId = params.value('insertId');
  const find = (code: number) => getNote(db, membership.item.itemCode, code);
  // A code passed in by saveOnce comes before the noteCode of an update, which is only the
  // default. An insert without either adds a note; one for which a code is known changes that note
  // instead of adding a second.
  const firstId = saveOnce(call, insertId, readForm(call), find, (form, code = noteCode) => {
    // The check belongs inside the callback: before saveOnce it would also refuse a repeat that
    // has nothing left to write.
    refuseLocked(membership);
    if (code === undefined) return addNote(db, membership, form);
    changeNote(db, membership, code, form);
    return code;
  });
  return { success: true, firstId };
}

function readForm({ params }: UserCall): NoteForm {
  return {
    title: params.text('title'),
    info: params.text('info'),
    sticky: params.value('sticky'),
    changedFields: params.value('changedFields'),
  };
}

function remove({ params, user, service: { db } }: UserCall): NoteAnswer {
  const membership = changeableItem(db, params.number('itemCode'), user);
  removeNote(db, membership, readNumber(params.value('noteCode')));
  return { success: true };
}

/** A text or a picture. It changes nothing in the item, so a locked one can be talked about. */
async function comment(call: UserCall): Promise<MessageAnswer> {
  const { params, user, service } = call;
  const { db } = service;
  const membership = memberItem(db, params.number('itemCode'), user);
  const noteCode = readNumber(params.value('noteCode'));
  // Stands before the picture is kept, so that a refused comment leaves none behind.
  if (!mayComment(db, membership, noteCode)) throw new Refused();
  const chatObject = await keepChatPicture(call);
  // With a picture the message isn't read at all, and the comment's text stays empty.
  const text = chatObject ? '' : readTitle(params.text('message'), MOST_LETTERS.message);
  const tempKey = params.value('tempKey')?.slice(0, 40);
  const insertId = params.value('insertId') ?? tempKey;
  // The key contains the note: id abc on note 7 becomes "note 7 abc", so the same id on note 8 is
  // another comment. Without insertId the shortened tempKey takes its place.
  const chatCode = addOnce(db, user.userCode, insertId && `note ${noteCode} ${insertId}`, () => {
    return addComment(db, membership, noteCode, { text, chatObject, tempKey });
  });
  // On a repeat the chatCode can be that of an earlier call, whose comment has its own picture. So
  // the stored one is read back and handed over beside the one from this call.
  const stored = getOwnComment(db, user.userCode, chatCode)?.chatObject;
  return { success: true, chatCode, ...confirmChatPicture(call, chatObject, stored) };
}
