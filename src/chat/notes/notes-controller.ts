/*
 * Sends what is done to notes and opens the screens for it; other code reaches it through the
 * registry as controllerNotes. Requests go to itemNotesData with the action insert, update, delete
 * or comment, through TreeStore.synchronize or, for pictures, through uploadPicture. Whether a
 * note still exists is asked of TreeStore, so a note deleted by somebody else meanwhile is noticed
 * when it is opened or when sending fails. Answers to comments find their place by the temporary
 * key they were sent with.
 */
import { type Anim, slideLeft } from '../../base/animation.ts';
import { type Code, sameCode } from '../../base/code.ts';
import type { ActiveElement } from '../../base/panel-lifecycle.ts';
import { dispatch, lookup, register } from '../../base/registry.ts';
import { openView, type ViewConfigOf } from '../../base/views.ts';
import { uploadPicture } from '../../components/pictures/file-upload.ts';
import { sendEntry, sentFromHere } from '../../components/send-entry.ts';
import { alert } from '../../core/alert.ts';
import { App } from '../../core/app.ts';
import { checkDemo } from '../../core/demo-guard.ts';
import type { NoteAnswer } from '../../core/protocol.ts';
import { text, writeLabel } from '../../core/texts.ts';
import type { ImageClass } from '../../model/image.ts';
import type { Item } from '../../model/item.ts';
import type { NoteDetailsModel } from '../../model/note.ts';
import { type ClientAnswer, NOT_SENT } from '../../net/request.ts';
import type { HistoryEntry } from '../../shell/view-request.ts';
import { type Board, findBoard } from '../conversation.ts';

declare module '../../base/registry.ts' {
  interface Controllers {
    controllerNotes: NotesController;
  }
}

interface SaveOptions {
  data: NoteDetailsModel;
  /** Of a note that is there already. */
  changedFields?: readonly string[];
  /** The form. */
  view: { readonly insertId: string };
  callback: (answer: ClientAnswer & NoteAnswer) => void;
}

interface ShowNoteOptions {
  /** Its code. */
  note: Code;
  itemCode: Code | null | undefined;
  activeElement?: ActiveElement;
  anim?: Anim;
  history?: HistoryEntry;
  /** Whoever comes back to a note that somebody has deleted meanwhile goes on to where he was before. */
  isWayBack?: boolean;
}

/** So many comments are drawn before the screen comes in. */
const DRAWN_AT_ONCE = 20;

/** The one way by which notes are written, changed, deleted and talked about. */
class NotesController {
  /**
   * Passes no activeNote, which makes the form start with a new note.
   */
  newForm({ item }: { item: Item }): void {
    showForm({ itemObject: item, disabled: false });
  }

  save({ data: note, changedFields, view, callback }: SaveOptions): void {
    const { itemCode, title, info, sticky, noteCode } = note.data;
    // The callback is called even when nothing is sent, so the form gets an answer and is not left
    // waiting.
    if (checkDemo(false, itemCode)) {
      callback(NOT_SENT);
      return;
    }
    const { myUserCode, serverTimeDiff } = App.config;
    const isNew = note.isNew();
    // A new note goes out as 'insert' with noteCode -1 and no changedFields. A changed one goes
    // out as 'update' with its own code, and a list holding only title becomes the text ["title"].
    // The sticky mark travels as 1 or 0.
    lookup('TreeStore').synchronize({
      url: 'itemNotesData',
      params: {
        action: isNew ? 'insert' : 'update',
        title,
        info,
        sticky: sticky ? 1 : 0,
        itemCode,
        userCode: myUserCode,
        serverTimeDiff,
        noteCode: isNew ? -1 : noteCode,
        insertId: view.insertId,
        changedFields: isNew ? undefined : JSON.stringify(changedFields),
      },
      callbackFunction: callback,
    });
  }

  remove({ note }: { note: NoteDetailsModel }): void {
    if (checkDemo()) return;
    const { itemCode, noteCode } = note.data;
    // The item may be gone from the tree by now; the label is then written with an empty name.
    const name = lookup('TreeStore').getItem(itemCode)?.name ?? '';
    const form = sentFromHere(writeLabel(name, text('item.notes.note.delete')));
    const params = { action: 'delete', itemCode, noteCode };
    sendEntry({
      send: (callbackFunction) =>
        lookup('TreeStore').synchronize({ url: 'itemNotesData', wait: true, params, callbackFunction }),
      isDeletion: true,
      // True once the tree no longer has the note, so a deletion that somebody else has done first
      // can be told from one that failed.
      isGone: () => explain(note) !== undefined,
      form,
      onEnd: (isDone) => {
        // After a failure the user stays with the note, and if he has left already, going back
        // would take him away from another screen.
        if (!isDone || form.isLeft) return;
        const history = lookup('StoreViewHistory');
        // Clears the active element before going back, since it may point to the note that has
        // just been deleted, and hands over the item as the tree has it now.
        history.applyToViewConfig({ itemObject: lookup('TreeStore').getItem(itemCode), activeElement: undefined });
        history.goBack();
      },
    });
  }

  /** Shows a note with what members say to it. */
  showNote({ note: noteCode, itemCode, activeElement, anim = slideLeft, history, isWayBack }: ShowNoteOptions): void {
    const item = lookup('TreeStore').getItem(itemCode);
    const note = item?.getNote(noteCode);
    if (!item || !note) {
      // On the way back a missing note is skipped silently if the history has somewhere to go. If
      // goBack yields nothing, or the note was opened directly, the alert tells that there is no
      // data.
      if (isWayBack && lookup('StoreViewHistory').goBack()) return;
      alert({ title: text('item.news.noDataFound.title'), msg: text('item.news.noDataFound.msg') });
      return;
    }
    const { title, userCode } = note.data;
    // Comments can be written only if three things hold: the status is not 1, the item is not
    // anonymised and hasNotes is on. With status 1 the note can still be read, but chatable is
    // false.
    const viewConfig = {
      content: note,
      toolbar: { title: item.name, bottomTitle: title },
      chatable: Number(item.status) !== 1 && !item.isAnonymized() && item.isOn('hasNotes'),
      activeElement,
      onSendMessage: (board: Board, message: string, key: string) => this.sendMessage(board, message, key),
      onSendPicture: (board: Board, picture: ImageClass, key: string) => this.sendPicture(board, picture, key),
      explainFailure: () => explain(note),
      optionSheet: sameCode(userCode, App.config.myUserCode) ? this.getOptions(note) : undefined,
    };
    // With 20 comments showRendered is true, with 21 it is false. Animation and history are passed
    // as false if the caller gives none; leaving anim undefined, however, means slideLeft.
    openView('viewItemNotesDetails', viewConfig, {
      showRendered: note.getMessagesCount() <= DRAWN_AT_ONCE,
      anim: anim ?? false,
      history: history ?? false,
      config: { id: false },
    });
  }

  /** Whoever has written a note can change it. */
  private getOptions(note: NoteDetailsModel) {
    return [
      { text: text('item.notes.note.change'), handler: () => this.onNoteChange(note) },
      { text: text('item.notes.note.delete'), ui: 'decline', handler: () => this.onNoteDelete(note) },
    ];
  }

  onNoteChange(note: NoteDetailsModel): void {
    const { itemCode, noteCode, userCode } = note.data;
    const itemObject = lookup('TreeStore').getItem(itemCode);
    // Stops both when the item is gone from the tree and when it may not be changed.
    if (!itemObject?.changeable()) return;
    // This entry is added before the form opens, so leaving the form leads through showNote again
    // and draws the note afresh. isWayBack covers the case that the note was deleted while the
    // form was open.
    const way = { controller: 'controllerNotes', action: 'showNote', note: noteCode, itemCode, isWayBack: true };
    lookup('StoreViewHistory').add(way);
    // Anyone but the writer gets the form disabled, that is, for reading only.
    showForm({ itemObject, activeNote: note, disabled: !sameCode(userCode, App.config.myUserCode) });
  }

  /**
   * Only asks; nothing is deleted until the first button calls remove. The second button has no
   * callback, and a tap beside the message does not close it.
   */
  onNoteDelete(note: NoteDetailsModel): void {
    dispatch({
      controller: 'controllerInstructions',
      action: 'showMessages',
      defaults: { highlight: 'box', ui: 'decline' },
      messages: {
        title: { text: text('item.notes.note.delete') },
        text: text('item.notes.note.delete.text'),
        hideOnMaskTap: false,
        buttonConfig: [
          { text: text('yes.delete'), cls: 'alertText', callback: () => this.remove({ note }) },
          { text: text('no.thanks') },
        ],
      },
    });
  }

  sendMessage(board: Board, message: string, tempKey: string): void {
    lookup('TreeStore').synchronize({
      url: 'itemNotesData',
      blockRequests: true,
      params: { ...describeComment(board, tempKey), message: message.trim(), userCode: App.config.myUserCode },
      // The board is looked up when the answer arrives and not when the comment is sent, because
      // the thread may have been closed or opened again in between. The key tells which waiting
      // comment the answer belongs to.
      callbackFunction: (answer) => findBoard(board).afterSubmitMessage(answer, tempKey),
    });
  }

  sendPicture(board: Board, picture: ImageClass, tempKey: string): void {
    uploadPicture(picture, {
      url: 'itemNotesData',
      paramsToSend: describeComment(board, tempKey),
      fileUploadOptions: { setDisplayPic: false, alertOnError: false },
      // success is written after the spread, so it overrides a field of that name in the answer.
      // The upload raises no alert of its own; the board is told of the failure instead.
      callback: (success, answer) => findBoard(board).afterSubmitPicture({ ...answer, success }, tempKey),
    });
  }
}

function showForm(viewConfig: ViewConfigOf<'panelItemNoteForm'>): void {
  openView('panelItemNoteForm', viewConfig, { history: false });
}

/** The key keeps a comment whose answer was lost from being added twice. */
function describeComment({ messagesObject }: Board, tempKey: string) {
  // Read at the moment of sending from the board's current note. The cast holds because these
  // senders are handed to note threads, whose messagesObject is a note.
  const { itemCode, noteCode } = (messagesObject as NoteDetailsModel).data;
  return { action: 'comment', itemCode, noteCode, tempKey };
}

/** The refusal has brought the news that somebody has deleted the note meanwhile. */
function explain(note: NoteDetailsModel): string | undefined {
  const { itemCode, noteCode } = note.data;
  // A new note counts as there, although the tree cannot know it yet. The result is a text only if
  // the note is missing, which lets remove use it as a yes or no and the thread as an explanation.
  const isThere = note.isNew() || lookup('TreeStore').getItem(itemCode)?.getNote(noteCode);
  return isThere ? undefined : text('item.news.noDataFound.msg');
}

register('controllerNotes', new NotesController());
