/*
 * Gives an item a check list, either by picking one that the TreeStore knows or by opening the
 * editor screen. A picked list is sent with `synchronize`, and the answer goes on to the caller's
 * `onChangeItemFn`; the editor receives the same callback in its view config. The options travel
 * through these steps as they came, except that the button for a new list adds `force` to get past
 * the chooser.
 */
import { markup } from '../base/markup.ts';
import { DataRecord } from '../base/record.ts';
import { dispatch, lookup, register } from '../base/registry.ts';
import { Store } from '../base/store.ts';
import { openView } from '../base/views.ts';
import { tellFailure } from '../core/failures.ts';
import type { CheckList } from '../core/protocol.ts';
import { countText, text, writeLabel } from '../core/texts.ts';
import type { Item } from '../model/item.ts';
import type { ClientAnswer } from '../net/request.ts';
import type { CheckListWithItems } from '../net/tree.ts';
import type { HistoryEntry } from '../shell/view-request.ts';
import type { FloatingList } from '../toolkit/floating-list.ts';
import type { CheckListViewConfig } from './check-list-editor.ts';

interface CheckListOptions {
  item: Item;
  /** The item's own list, a copy. */
  checklist?: CheckList;
  /** The item may have another list now. */
  onChangeItemFn?: (answer: ClientAnswer) => void;
  /** Where the editor leads back to. */
  history?: HistoryEntry;
  /** A new list, although there are others. */
  force?: boolean;
}

/**
 * Counts characters, not names. It limits the finished line, in which the count takes up room,
 * too.
 */
const MOST_NAMES = 50;

/** Gives an item one of the lists that the user knows, or opens the editor for its own or for a new one. */
function showChecklists(options: CheckListOptions): void {
  const known = Object.values(lookup('TreeStore').getCheckLists(true));
  // With three known lists, an item without its own gets the chooser. With its own list, with
  // `force`, or when no list is known, the editor opens at once.
  if (!options.checklist && !options.force && known.length > 0) chooseCheckList(known, options);
  else showEditor(options);
}

function showEditor({ item, checklist, onChangeItemFn }: CheckListOptions): void {
  const viewConfig: CheckListViewConfig & { title: object } = {
    title: { top: item.name, bottom: text('checklist') },
    checklist,
    itemCode: item.itemCode!,
    onChangeItemFn,
  };
  // Both screens take the same view config, so the choice changes just the frame around the
  // editor.
  const view = lookup('viewport').tabletMode ? 'panelPopupCheckList' : 'panelSheetCheckList';
  openView(view, viewConfig, { config: { id: false } });
}

function chooseCheckList(known: CheckListWithItems[], options: CheckListOptions): void {
  const store = Store.create<Store<DataRecord<CheckListWithItems>>>({ model: DataRecord });
  store.loadRecords(known);
  dispatch({
    controller: 'controllerInstructions',
    action: 'showMessages',
    defaults: { highlight: 'box', ui: 'confirm' },
    messages: {
      title: { text: text('checklist') },
      text: text('checklist.select.text'),
      autoHide: false,
      hideOnMaskTap: false,
      list: {
        store,
        itemTpl: drawCheckList,
        onListTap: (panel: FloatingList, { data }: DataRecord<CheckListWithItems>) => choose(panel, data, options),
      },
      buttonConfig: [
        {
          text: text('checklist.new'),
          ui: 'confirm',
          // The chooser is hidden before the editor opens. Without `force`, the known lists would
          // still be there and the same chooser would come up again.
          callback: (panel) => {
            panel.hide(true);
            showChecklists({ ...options, force: true });
          },
        },
        { text: text('cancel'), callback: (panel) => void panel.hide(true) },
      ],
    },
  });
}

function choose(panel: FloatingList, { id }: CheckList, { item, onChangeItemFn }: CheckListOptions): void {
  // Of the list, just the id goes to the server, together with the code of the item that gets it.
  lookup('TreeStore').synchronize({
    url: 'itemData',
    params: { action: 'addchecklist', ic: item.itemCode, checklist: JSON.stringify({ id }) },
    wait: { target: panel },
    callbackFunction: (answer) => {
      // After a failure the panel stays open, so another list can be picked.
      if (answer.success) panel.hide(true);
      else tellFailure(answer);
      // Runs after a failure, too, so the callback has to look at `answer.success` itself.
      onChangeItemFn?.(answer);
    },
  });
}

function drawCheckList({ name, itemCount = 0, itemNames }: CheckListWithItems) {
  const count = countText(itemCount, 'app.friends.list.sharedItem', 'app.friends.list.sharedItems');
  // A text of 80 characters is cut to its first 50, followed by three dots. A list without items
  // shows the bare count, because there are no names to add.
  const info = itemCount > 0 ? `${writeLabel(count, itemNames).slice(0, MOST_NAMES)}...` : count;
  return markup`<div class="ux-standard-list-item-wrapper"><div class="ux-standard-list-content"><div class="ux-standard-list-line"><div class="ux-standard-list-title">${name}</div></div>
    <div class="ux-standard-list-line"><div class="ux-standard-list-text">${info}</div></div></div></div>`;
}

const checkLists = { showChecklists };

/**
 * Makes the name known to the typed registry. It has to be the same one that `register` gets
 * below.
 */
declare module '../base/registry.ts' {
  interface Controllers {
    controllerCheckLists: typeof checkLists;
  }
}

register('controllerCheckLists', checkLists);
