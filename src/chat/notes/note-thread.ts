/*
 * Shows one note above the conversation about it, leaving the comments to ViewMessages.
 * messagesObject fetches the current note from TreeStore on each read, while viewConfig.content
 * keeps the one drawn last, for its codes and as a fallback. When the tree reports changed notes,
 * the thread looks for its own by code, draws title and head again and adds only the comments that
 * are new.
 */
import './note-thread.css';
import { type Code, sameCode } from '../../base/code.ts';
import { Component } from '../../base/component.ts';
import { type Markup, type MarkupValue, markup } from '../../base/markup.ts';
import { dispatch, lookup } from '../../base/registry.ts';
import { registerView } from '../../base/views.ts';
import { prepareTextForPrinting, text } from '../../core/texts.ts';
import { isOlder } from '../../model/message.ts';
import type { NoteDetailsModel } from '../../model/note.ts';
import type { OptionSheetButton } from '../../shell/option-sheet.ts';
import { createBarButton } from '../../toolkit/bar-button.ts';
import { ViewMessages } from '../message-board.ts';

declare module '../../base/views.ts' {
  interface Views {
    viewItemNotesDetails: NoteThread;
  }
}

interface ThreadConfig {
  content: NoteDetailsModel;
  /** What the writer can do with the note. */
  optionSheet?: OptionSheetButton[];
}

/** A note, and below it what members say to it: a conversation like any other. */
export class NoteThread extends ViewMessages {
  declare viewConfig: ThreadConfig & ViewMessages['viewConfig'];
  protected override readonly isNote = true;
  private readonly head = Component.create({ dock: 'top', cls: 'noteHead' });

  /** Every synchronisation makes the note anew. One that was deleted stays as it was. */
  override get messagesObject(): NoteDetailsModel {
    const { content } = this.viewConfig;
    // The codes stay the same when the note is made anew, so even outdated content is enough to
    // find the current one.
    const { itemCode, noteCode } = content.data;
    return lookup('TreeStore').getItem(itemCode)?.getNote(noteCode) ?? content;
  }

  override getItemCode(): Code | null | undefined {
    // Read from the content and not from the tree, so the code is still known after the item has
    // been removed there.
    return this.viewConfig.content.data.itemCode;
  }

  protected override initComponent(): void {
    super.initComponent();
    this.addCls('kv-kind-notes');
    this.insertDocked(1, this.head);
    this.showNote();
    const { optionSheet } = this.viewConfig;
    if (optionSheet) {
      // The button appears only if options were passed; NotesController passes them to the writer
      // of the note.
      this.toolbar.addItems(createBarButton('buttonSettings.png', text('settings'), () => showOptions(optionSheet)));
    }
    const tree = lookup('TreeStore');
    // A note that was changed may have new comments as well.
    for (const event of ['AppStoreItemNoteDetailsChanged', 'AppStoreItemNotesChanged'] as const) {
      this.listenTo(tree, event, (notes) => this.onNoteDetailsChange(notes));
    }
  }

  private showNote(): void {
    const note = this.messagesObject;
    // Remembers what was drawn, so the next change is measured against this note, and this one
    // stays on screen if the tree loses it.
    this.viewConfig.content = note;
    this.toolbar.setTitle({ top: this.viewConfig.toolbar?.title, bottom: note.data.title });
    this.head.setHTML(drawHead(note));
  }

  private onNoteDetailsChange(notes: readonly NoteDetailsModel[]): void {
    const { data } = this.viewConfig.content;
    // Compares codes, not objects, since a synchronisation brings new objects. The item's code
    // counts too, because the events also report notes of other items.
    const isChanged = notes.some(
      (note) => sameCode(note.data.itemCode, data.itemCode) && sameCode(note.data.noteCode, data.noteCode),
    );
    if (!isChanged) return;
    // Must be read before showNote puts the new note in place of the old content. Taken
    // afterwards, the mark would come from the new note, and comments that have just arrived could
    // be filtered out.
    const newest = this.viewConfig.content.getOldestMessage();
    this.showNote();
    this.addNewMessages(this.messagesObject.getMessages().filter(({ chatCode }) => isOlder(newest, chatCode)));
  }
}

function showOptions(elements: OptionSheetButton[]): void {
  dispatch({ controller: 'controllerViews', action: 'showOptionSheet', config: { elements, cancel: true } });
}

/**
 * Picture and text are optional: without a user or his picture no image is drawn, and an empty
 * info leaves out its block. Title and info keep their line breaks.
 */
function drawHead(note: NoteDetailsModel): Markup {
  const { title, info } = note.data;
  const picture = note.getUser()?.getPicture();
  const print = (written: string): MarkupValue => prepareTextForPrinting(written, { lineBreaks: true });
  return markup`${picture && markup`<img src="${picture}" alt="">`}<div><div class="noteTitle">${print(title)}</div>${
    info && markup`<div class="noteInfo" tabindex="0">${print(info)}</div>`
  }</div>`;
}

registerView('viewItemNotesDetails', NoteThread);
