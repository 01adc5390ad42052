import { type Code, sameCode } from '../base/code.ts';
import type { Note, NotesNode } from '../core/protocol.ts';
import { readServerTime } from '../core/server-time.ts';
import { getNoteSorter, NoteDetailsModel, toCommentData } from './note.ts';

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
    this.objectNotes = (node?.objectNotes ?? []).map((note) => makeNote(note, itemCode));
    this.deleted = former.filter(({ data }) => !this.get(data.noteCode));
  }

  get(noteCode: Code): NoteDetailsModel | undefined {
    return this.objectNotes.find(({ data }) => sameCode(data.noteCode, noteCode));
  }
}

function makeNote({ noteChat, ...note }: Note, itemCode?: Code): NoteDetailsModel {
  const comments = noteChat?.objectNotes ?? [];
  const sorter = getNoteSorter(note.sticky, readServerTime(note.createTime), comments);
  return new NoteDetailsModel({ ...note, itemCode, sorter, chats: comments.map(toCommentData) });
}
