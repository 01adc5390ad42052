/*
 * Lists the notes of one item, each with its last comment, and offers a button for a new one. The
 * rows come from the shared store Notes, which refreshList fills from the item. Changes in the
 * tree, a change of the item and the ticking of the minutes all end in refreshList. Tapping a row
 * or the button hands over to controllerNotes, with the history prepared so that the way back
 * leads here.
 */
import type { Button } from '../../base/button.ts';
import { sameCode } from '../../base/code.ts';
import { type Markup, type MarkupValue, markup } from '../../base/markup.ts';
import { dispatch, lookup } from '../../base/registry.ts';
import { registerView } from '../../base/views.ts';
import { ItemScreen } from '../../components/item-screen.ts';
import { drawPersonPicture } from '../../components/member-row.ts';
import { App } from '../../core/app.ts';
import { getSimpleTime } from '../../core/dates.ts';
import { prepareTextForPrinting, text, writeHeading } from '../../core/texts.ts';
import { getImageUrl } from '../../core/urls.ts';
import { sendEventTracking } from '../../core/usage.ts';
import type { Item } from '../../model/item.ts';
import type { NoteData, NoteDetailsModel } from '../../model/note.ts';
import { createBarButton } from '../../toolkit/bar-button.ts';
import { List } from '../../toolkit/list.ts';
import { Notes } from './notes-store.ts';

declare module '../../base/views.ts' {
  interface Views {
    panelItemNotes: ViewItemNotes;
  }
}

/** What members have written down about an item, and the last word on each. */
export class ViewItemNotes extends ItemScreen {
  override cls = 'kv-kind-notes';
  override layout = 'fit' as const;
  declare list: List<NoteDetailsModel>;
  private addButton!: Button;

  protected override initComponent(): void {
    super.initComponent();
    // Made first, because onItemChanged sets its visibility and both the title bar and the empty
    // list are given this same button.
    this.addButton = createBarButton('buttonPlus.png', text('item.notes.form.add.title'), () => this.onAddAction());
    // Sets the visibility for the start; refreshList, which it also calls, simply returns while
    // there is no list.
    this.onItemChanged();
    this.addTitleBar(text('item.button.notes'), this.addButton);
    this.listenToTree();
    sendEventTracking({ page: 'itemNotes' });
  }

  private listenToTree(): void {
    const tree = lookup('TreeStore');
    for (const event of ['AppStoreItemNotesChanged', 'AppStoreItemNoteDetailsChanged'] as const) {
      // The events may concern other items; one note of this item among them is enough to load the
      // list again.
      this.listenTo(tree, event, (notes) => {
        if (notes.some(({ data }) => this.isAbout(data))) this.refreshList();
      });
    }
  }

  protected override onItemChanged(): void {
    // The rights may change while the screen is open, so the button is judged anew each time the
    // item changes.
    this.addButton.setVisible(mayAdd(this.getItem()), false);
    this.refreshList();
  }

  override initComponentContent(): void {
    this.list = List.create<List<NoteDetailsModel>>({
      store: Notes,
      grouped: true,
      cls: 'ux-list ux-standard-list',
      emptyText: text('app.messages.empty.list'),
      emptyAction: this.addButton,
      deferEmptyText: false,
      itemTpl: (data) => drawRow(data),
    });
    this.list.addListener('itemtap', (_list, index) => this.onItemTapAction(index));
    this.add(this.list);
    // Earlier calls returned because the list was missing, and the shared store may still hold the
    // notes of another item, so it is filled here.
    this.refreshList();
    super.initComponentContent();
  }

  refreshList(): void {
    // Events can arrive before the list is made or after the screen is gone; loading then would
    // put notes into a store that another screen may be using.
    if (this.isGone || !this.list) return;
    const item = this.getItem();
    // The store gets an array of its own, so sorting there cannot reorder the item's notes. With
    // hasNotes off the list is emptied even if the item still holds some.
    Notes.loadRecords(item.isOn('hasNotes') ? [...item.notes.objectNotes] : []);
  }

  override onMinutesTicker(): void {
    // The times in the rows are worked out when a row is drawn, so they have to be drawn again to
    // stay right.
    this.refreshList();
  }

  override onViewActivated(): void {
    super.onViewActivated();
    // The instruction points at the button, so it makes no sense for someone who cannot see it.
    if (this.addButton.hidden) return;
    dispatch({
      controller: 'controllerInstructions',
      action: 'showMessages',
      defaults: { highlight: 'mask', ui: 'confirm' },
      messages: {
        title: { text: text('item.notes.form.add.title') },
        text: text('app.demo.ViewItemNotes.addButton'),
        showByEl: this.addButton,
        instructionKey: 'viewItemNotes1',
      },
    });
  }

  private onItemTapAction(index: number): void {
    // The index counts in the sorted store and not in the item's own array. If no note stands
    // there any more, the tap does nothing.
    const note = Notes.getAt(index)?.data.noteCode;
    if (!note) return;
    // Has to come before getHistory below, so that the entry knows which note was tapped. byId
    // then names the field by which that code is to be found, the same one the form uses after
    // saving.
    this.setActiveElement(note, '', this.list.scroller);
    Object.assign(this.viewConfig.activeElement ?? {}, { byId: 'noteCode' });
    const { itemCode } = this.getItem();
    dispatch({ controller: 'controllerNotes', action: 'showNote', note, itemCode, history: this.getHistory() });
  }

  private onAddAction(): void {
    const item = this.getItem();
    if (!item.changeable()) return;
    // The list is put into the history before the form opens, so that leaving the form can lead
    // back to it.
    lookup('StoreViewHistory').add(this.getHistory());
    dispatch({ controller: 'controllerNotes', action: 'newForm', item });
  }
}

/** Members who are hidden from each other write no notes. */
function mayAdd(item: Item): boolean {
  // An admin value other than 0 is enough alone. With admin 0, hasNotesAll must be on and
  // isAnonymized off: if both are on, the result is false.
  return item.admin !== 0 || (item.isOn('hasNotesAll') && !item.isOn('isAnonymized'));
}

function drawRow({ title, info, userCode, createTime, chats }: NoteData): Markup {
  // The last comment, if there is one, supplies writer, time and text; otherwise they come from
  // the note. A note by Anna that Ben commented on last shows Ben's picture and words under the
  // note's own title.
  const comment = chats?.at(-1);
  const writer = lookup('TreeStore').getUser(comment?.fromUserCode ?? userCode);
  const picture = writer?.getPicture() ?? getImageUrl('individual.png');
  const time = comment?.createTime ?? createTime;
  const said = comment ? writeComment(comment) : prepareTextForPrinting(info, { links: false });
  // The user's own words stand without a name before them. If no writer is found, the name is left
  // out too.
  const isOwn = sameCode(writer?.userCode, App.config.myUserCode);
  return markup`<div class="ux-standard-list-item-wrapper">
    ${drawPersonPicture(picture)}
    <div class="ux-standard-list-content">
      <div class="ux-standard-list-line"><div class="ux-standard-list-title">${title}</div>
        <div class="ux-standard-list-time">${time && getSimpleTime(time)}</div></div>
      <div class="ux-standard-list-line"><div class="ux-standard-list-text">${
        writer && !isOwn && markup`<b>${writeHeading(writer.name || text('somebody'))}</b> `
      }${said}</div></div>
    </div><div class="option_narrow"></div></div>`;
}

/** What a comment says in a line: a picture has no words. */
function writeComment({ object, text: written }: { object?: string; text?: string }): MarkupValue {
  // Only the beginning of object is compared, so longer values that start this way count as
  // pictures as well. Without an object the written text is used.
  return object?.startsWith('chatPicture')
    ? text('item.chat.picture')
    : prepareTextForPrinting(written, { links: false });
}

registerView('panelItemNotes', ViewItemNotes);
