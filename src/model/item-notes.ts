/*
 * Turns the notes of a received node into models with their comments and a sorter. Each `set`
 * replaces the whole list, carries over what belongs to the user's unfinished writing, and works
 * out which notes have gone since the call before.
 */
import { type Code, sameCode } from '../base/code.ts';
import type { Note, NotesNode } from '../core/protocol.ts';
import { readServerTime } from '../core/server-time.ts';
import { getNoteSorter, type NoteData, NoteDetailsModel, toCommentData } from './note.ts';

/** An item's notes with their comments. */
export class ItemNotes {
  objectDirty = false;
  objectNotes: NoteDetailsModel[] = [];
  /** Those that the last change has taken away. */
  deleted: NoteDetailsModel[] = [];

  /** Without a node there are no notes. */
  set(node: NotesNode | null | undefined, itemCode?: Code): void {
    const former = this.objectNotes;
    this.objectDirty = node?.objectDirty ?? false;
    this.objectNotes = (node?.objectNotes ?? []).map((note) => {
      // What the user is writing about it stays.
      const { unsent, draft } = find(former, note.noteCode)?.data ?? {};
      // The two fields come last, so they win over the received note; for a new note both are
      // undefined.
      return makeNote({ ...note, unsent, draft }, itemCode);
    });
    // Needs the new list in place, since `get` searches it. With former notes 1 and 2 and received
    // notes 2 and 3, note 1 ends up here.
    this.deleted = former.filter(({ data }) => !this.get(data.noteCode));
  }

  get(noteCode: Code): NoteDetailsModel | undefined {
    return find(this.objectNotes, noteCode);
  }
}

function find(notes: readonly NoteDetailsModel[], noteCode: Code): NoteDetailsModel | undefined {
  return notes.find(({ data }) => sameCode(data.noteCode, noteCode));
}

function makeNote({ noteChat, ...note }: Note & Pick<NoteData, 'unsent' | 'draft'>, itemCode?: Code): NoteDetailsModel {
  const comments = noteChat?.objectNotes ?? [];
  const sorter = getNoteSorter(note.sticky, readServerTime(note.createTime), comments);
  return new NoteDetailsModel({ ...note, itemCode, sorter, chats: comments.map(toCommentData) });
}
