import './note-thread.css';
import { type Code, sameCode } from '../../base/code.ts';
import { Component } from '../../base/component.ts';
import { type MarkupValue, markup } from '../../base/markup.ts';
import { dispatch, lookup } from '../../base/registry.ts';
import { registerView } from '../../base/views.ts';
import { prepareTextForPrinting, text } from '../../core/texts.ts';
import type { NoteDetailsModel } from '../../model/note.ts';
import type { OptionSheetButton } from '../../shell/option-sheet.ts';
import { createBarButton } from '../../toolkit/bar-button.ts';
import { Toolbar } from '../../toolkit/title-toolbar.ts';
import { ViewMessages } from '../message-board.ts';

declare module '../../base/views.ts' {
  interface Views {
    viewItemNotesDetails: NoteThread;
  }
}

interface ThreadConfig {
  content: NoteDetailsModel;
  topEl: { title: string; info: string; img?: string };
  /** What the writer can do with the note. */
  optionSheet?: OptionSheetButton[];
}

/** A note, and below it what members say to it: a conversation like any other. */
export class NoteThread extends ViewMessages {
  declare viewConfig: ThreadConfig & ViewMessages['viewConfig'];

  protected override initComponent(): void {
    this.renewContent();
    super.initComponent();
    this.addCls('kv-kind-notes');
    const { topEl, optionSheet } = this.viewConfig;
    this.insertDocked(1, createHead(topEl));
    const toolbar = this.dockedItems.find((item) => item instanceof Toolbar);
    if (optionSheet) {
      toolbar?.addItems(createBarButton('buttonSettings.png', text('settings'), () => showOptions(optionSheet)));
    }
    const tree = lookup('TreeStore');
    // A note that was changed may have new comments as well.
    for (const event of ['AppStoreItemNoteDetailsChanged', 'AppStoreItemNotesChanged'] as const) {
      this.listenTo(tree, event, (notes) => this.onNoteDetailsChange(notes));
    }
    this.listenTo(tree, 'AppStoreItemRemoved', (item) => {
      if (!sameCode(item.itemCode, this.viewConfig.content.data.itemCode)) return;
      dispatch({ controller: 'controllerApp', action: 'itemRemoved', item });
    });
  }

  override getItemCode(): Code | null | undefined {
    return this.viewConfig.content.data.itemCode;
  }

  /** The way back brings the note as it was when the user left. */
  private renewContent(): void {
    const { content, topEl } = this.viewConfig;
    const { itemCode, noteCode } = content.data;
    const note = lookup('TreeStore').getItem(itemCode)?.getNote(noteCode);
    if (!note || note === content) return;
    const { title, info } = note.data;
    this.viewConfig.content = Object.assign(note, { tempMessage: content.tempMessage });
    this.viewConfig.topEl = { ...topEl, title, info };
  }

  /** Every synchronisation makes the note anew. */
  private onNoteDetailsChange(notes: readonly NoteDetailsModel[]): void {
    const { content } = this.viewConfig;
    const { itemCode, noteCode } = content.data;
    const changed = notes.find(({ data }) => sameCode(data.itemCode, itemCode) && sameCode(data.noteCode, noteCode));
    if (!changed) return;
    this.addNewMessages(changed.getNewMessages(content.getOldestMessage()));
    this.viewConfig.content = Object.assign(changed, { tempMessage: content.tempMessage });
  }
}

function showOptions(elements: OptionSheetButton[]): void {
  dispatch({ controller: 'controllerViews', action: 'showOptionSheet', config: { elements, cancel: true } });
}

function createHead({ title, info, img }: ThreadConfig['topEl']): Component {
  const print = (written: string): MarkupValue => prepareTextForPrinting(written, { lineBreaks: true });
  return Component.create({
    dock: 'top',
    cls: 'noteHead',
    html: markup`${img && markup`<img src="${img}" alt="">`}<div><div class="noteTitle">${print(title)}</div>${
      info && markup`<div class="noteInfo" tabindex="0">${print(info)}</div>`
    }</div>`,
  });
}

registerView('viewItemNotesDetails', NoteThread);
