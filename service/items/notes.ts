/*
 * Keeps the notes of an item and the comments on them. Those who write are checked first, and a
 * refusal is thrown before anything is stored. Then a single `db.change` writes the row, marks the
 * item's list of notes as changed and posts a card about it, all with the same revision. A note
 * carries two revisions, one for itself and one for its comments, so that a new comment doesn't
 * count as a change of the note.
 */
import { MOST_LETTERS } from '../../src/core/text-lengths.ts';
import { Refused } from '../calls.ts';
import { ADDED, CHANGED, DELETED, noteCard, noteCommentCard } from '../chat/cards.ts';
import { postEvent } from '../chat/post.ts';
import { type Database, seconds } from '../database.ts';
import { noteAdded } from '../events.ts';
import { isChanged, readFlag, readText, readTitle, withStored } from './input.ts';
import { type Membership, noteChange } from './item.ts';
import type { CommentRow, NoteRow } from './lists.ts';

/**
 * Values as they arrive, of any type. `readNote` turns them into what is stored.
 */
export interface NoteForm {
  title: unknown;
  info: unknown;
  sticky: unknown;
  changedFields?: unknown;
}

/** Adds a note and answers its code. */
export function addNote(db: Database, membership: Membership, form: NoteForm): number {
  const { item, settings, member, isAdmin } = membership;
  // An administrator gets past `hasNotesAll`, but not past `mayWrite`: with `hasNotes` at 0 he is
  // refused too.
  if (!(isAdmin || settings.hasNotesAll) || !mayWrite(membership)) throw new Refused();
  const note = readNote(form);
  const { itemCode } = item;
  return db.change((rev) => {
    const times = { createTime: seconds(), modifyTime: seconds(), rev, commentsRev: 0 };
    noteAdded(db, 'notes', member.userCode);
    const noteCode = db.insert('notes', { itemCode, userCode: member.userCode, ...note, ...times });
    noteChange(db, itemCode, rev, 'notes');
    postEvent(db, itemCode, member.userCode, noteCard(ADDED, noteCode, note));
    return noteCode;
  });
}

export function changeNote(db: Database, membership: Membership, noteCode: number, form: NoteForm): void {
  const former = findOwnNote(db, membership, noteCode);
  const { itemCode, userCode, title, info, sticky } = former;
  const note = readNote(withStored(form, { title, info, sticky }));
  // Sending the same title, text and flag again ends here, with no new `modifyTime`, revision or
  // card.
  if (!isChanged(former, note)) return;
  db.change((rev) => {
    db.update('notes', { noteCode }, { ...note, modifyTime: seconds(), rev });
    noteChange(db, itemCode, rev, 'notes');
    postEvent(db, itemCode, userCode, noteCard(CHANGED, noteCode, note, former));
  });
}

/** Deletes a note. One that is gone already is deleted. */
export function removeNote(db: Database, membership: Membership, noteCode: number): void {
  // Has to come before `findOwnNote`, which refuses a missing note just like somebody else's.
  // Without it, deleting twice would fail the second time.
  if (!getNote(db, membership.item.itemCode, noteCode)) return;
  const note = findOwnNote(db, membership, noteCode);
  const { itemCode, userCode } = note;
  db.change((rev) => {
    db.run('DELETE FROM notes WHERE noteCode = ?', noteCode);
    noteChange(db, itemCode, rev, 'notes');
    // The row is gone by now, so the card is made from the copy read before.
    postEvent(db, itemCode, userCode, noteCard(DELETED, noteCode, note));
  });
}

export function getNote(db: Database, itemCode: number, noteCode: number): NoteRow | undefined {
  // Asks for both codes, so a note of another item isn't found, even if its code is right.
  return db.get<NoteRow>('SELECT * FROM notes WHERE noteCode = ? AND itemCode = ?', noteCode, itemCode);
}

/** Adds a comment, a text or a picture, and answers its code. */
export function addComment(
  db: Database,
  membership: Membership,
  noteCode: number,
  { text, chatObject, tempKey = null }: { text: string; chatObject: string | null; tempKey?: string | null },
): number {
  const { item, member } = membership;
  const { itemCode } = item;
  const note = getNote(db, itemCode, noteCode);
  if (!note || !mayComment(db, membership, noteCode)) throw new Refused();
  return db.change((rev) => {
    const comment = { noteCode, fromUserCode: member.userCode, text, chatObject, tempKey, createTime: seconds() };
    noteAdded(db, 'notesChat', member.userCode);
    const chatCode = db.insert('noteComments', comment);
    // Only `commentsRev` moves. The note's own `rev` and `modifyTime` stay as they were.
    db.run('UPDATE notes SET commentsRev = ? WHERE noteCode = ?', rev, noteCode);
    noteChange(db, itemCode, rev, 'notes');
    postEvent(db, itemCode, member.userCode, noteCommentCard(noteCode, note.title, text, chatObject));
    return chatCode;
  });
}

/**
 * Doesn't ask for `hasNotesAll`: where only administrators may add notes, other members can still
 * comment on them.
 */
export function mayComment(db: Database, membership: Membership, noteCode: number): boolean {
  return mayWrite(membership) && getNote(db, membership.item.itemCode, noteCode) !== undefined;
}

/** A comment that the user has written himself. */
export function getOwnComment(db: Database, userCode: number, itemNoteChatCode: number): CommentRow | undefined {
  const sql = 'SELECT * FROM noteComments WHERE itemNoteChatCode = ? AND fromUserCode = ?';
  return db.get<CommentRow>(sql, itemNoteChatCode, userCode);
}

/** Notes are read by everybody, so members who are hidden from each other write none. */
function mayWrite({ settings, isAnonymized }: Membership): boolean {
  return settings.hasNotes === 1 && !isAnonymized;
}

function findOwnNote(db: Database, { item, member }: Membership, noteCode: number): NoteRow {
  const note = getNote(db, item.itemCode, noteCode);
  // A missing note gives undefined, which equals no user's code, so one comparison refuses both
  // cases. Administrators are no exception here, unlike with trips.
  if (note?.userCode !== member.userCode) throw new Refused();
  return note;
}

function readNote({ title, info, sticky }: NoteForm) {
  return {
    title: readTitle(title, MOST_LETTERS.noteTitle),
    info: readText(info, MOST_LETTERS.noteInfo),
    sticky: readFlag(sticky),
  };
}
