import type { MessageAnswer, NoteAnswer } from '../../src/core/protocol.ts';
import { addOnce, saveOnce } from '../additions.ts';
import { Refused, type UserCall } from '../calls.ts';
import { confirmChatPicture, keepChatPicture } from '../chat/chat-picture.ts';
import { readNumber, readTitle } from '../items/input.ts';
import { changeableItem, type Membership, memberItem, refuseLocked } from '../items/item.ts';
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
  return save(call, (membership, form) => addNote(call.service.db, membership, form));
}

function update(call: UserCall): NoteAnswer {
  const noteCode = readNumber(call.params.value('noteCode'));
  return save(call, (membership, form) => {
    changeNote(call.service.db, membership, noteCode, form);
    return noteCode;
  });
}

/** What comes again is answered as before, also when nothing can be changed any more. */
function save(call: UserCall, write: (membership: Membership, form: NoteForm) => number): NoteAnswer {
  const { params, user, service } = call;
  const { db } = service;
  const membership = memberItem(db, params.number('itemCode'), user);
  const form = readForm(call);
  const first = (): number => {
    refuseLocked(membership);
    return write(membership, form);
  };
  const firstId = saveOnce(db, user.userCode, params.value('insertId'), form, first, (code, news) => {
    refuseLocked(membership);
    if (getNote(db, membership.item.itemCode, code)) changeNote(db, membership, code, news);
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
  if (!mayComment(db, membership, noteCode)) throw new Refused();
  const chatObject = await keepChatPicture(call);
  const text = chatObject ? '' : readTitle(params.text('message'), 512);
  const insertId = params.value('insertId') ?? params.value('tempKey');
  const chatCode = addOnce(db, user.userCode, insertId && `note ${noteCode} ${insertId}`, () => {
    return addComment(db, membership, noteCode, { text, chatObject });
  });
  const stored = getOwnComment(db, user.userCode, chatCode)?.chatObject;
  return { success: true, chatCode, ...confirmChatPicture(call, chatObject, stored) };
}
