/*
 * Saves an item from its form: first the entry itself, then its pictures, then a fresh load of the
 * tree that shows both. The last two steps are left out if an existing item was changed without
 * touching its pictures. A refusal ends in a message that may offer to send the same request
 * again, and an insert id kept per item object marks the repetition as the same one. While this
 * runs, the form's `isSaving` and its wait display are switched by `showWait` and `endWait`,
 * unless the user has left the form.
 */
import type { Code } from '../base/code.ts';
import { dispatch, lookup } from '../base/registry.ts';
import { type FileEntry, uploadPictures } from '../components/pictures/file-upload.ts';
import { setActiveItemCode } from '../core/active-item.ts';
import { checkDemo } from '../core/demo-guard.ts';
import { tellFailure } from '../core/failures.ts';
import { createInsertId } from '../core/helpers.ts';
import { logError } from '../core/log.ts';
import { FOR_ADMINISTRATORS, type ItemAnswer, MOTOR_HOURS } from '../core/protocol.ts';
import { text } from '../core/texts.ts';
import type { Item } from '../model/item.ts';
import { tellRemoved } from '../net/removed-items.ts';
import { isAnswered } from '../net/request.ts';
import type { ItemFormPage } from './item-form-page.ts';

export interface SaveRequest {
  view: ItemFormPage;
  item: Item;
  /** Only when the pictures have changed. */
  files?: { files?: readonly FileEntry[]; displayPicObj?: FileEntry };
}

export interface SavedItem {
  itemCode: Code;
  isNew: boolean;
  /** false: the item is saved, but not all of its pictures. */
  hasPictures: boolean;
}

/** What is sent again after a lost answer isn't carried out twice. */
const insertIds = new WeakMap<Item, string>();

/** The pictures of a changed item, as `saveItem` takes them. */
export function getChangedFiles({ viewConfig }: ItemFormPage): SaveRequest['files'] {
  const { itemObject, pictureChanged } = viewConfig;
  return pictureChanged ? { files: itemObject.getPictures(), displayPicObj: itemObject.getDisplayPic() } : undefined;
}

/** Sends an item and its pictures. Without an answer of its own the user has been told why nothing was saved. */
export function saveItem(request: SaveRequest, onSaved: (saved: SavedItem) => void): void {
  const { view, item, files } = request;
  // Judged by the item being saved, not by the one that is active, since a repetition may come
  // while the user looks at another item.
  if (checkDemo(false, item.itemCode ?? 0)) {
    view.saveButton?.setLoading(false);
    return;
  }
  const isNew = !item.itemCode;
  // True if one request isn't enough. The entry is then sent with `noSync`, and the tree is loaded
  // at the end.
  const withTree = isNew || files !== undefined;
  const params = createParams(item, files);
  // Taken before sending: if the store has the item now but no longer after the refusal, it was
  // removed meanwhile.
  const stored = lookup('TreeStore').getItem(item.itemCode);
  showWait(view, 'save.item');
  lookup('TreeStore').synchronize({
    url: 'itemData',
    params: { ...params, noSync: withTree },
    callbackFunction: async (answer) => {
      const { success, itemCode, error } = answer as ItemAnswer;
      if (!success || !itemCode) {
        logError('The item could not be saved', answer);
        // Together with pictures, the refusal has brought no news.
        if (stored && withTree && isAnswered(answer)) await loadTree();
        endWait(view);
        view.saveButton?.setLoading(false);
        if (stored && !lookup('TreeStore').getItem(item.itemCode)) tellRemoved(stored);
        else {
          const reason = error?.errorCode === FOR_ADMINISTRATORS ? text('item.admin.lost.text') : undefined;
          // Passes on the same request, and with it the same item object, under which the insert
          // id is found again.
          const repeat = (): void => saveItem(request, onSaved);
          tellFailure(answer, { reason, tryAgain: text('general.server.error.text'), form: view, repeat });
        }
        return;
      }
      // The next change of this object is another save and needs its own id. A new item keeps its
      // id, so sending it once more still counts as the same creation.
      if (!isNew) insertIds.delete(item);
      // Has to come before the tree, which would otherwise be loaded without the new pictures. If
      // the upload fails, the item still counts as saved.
      const hasPictures = !withTree || (await sendPictures(view, itemCode, files));
      if (withTree) await loadTree();
      // Comes after the loading of the tree, so that the store has had its chance to learn of the
      // new item. Whoever has left the form keeps the item he is in.
      if (isNew && !view.isLeft) setActiveItemCode(itemCode);
      endWait(view);
      onSaved({ itemCode, isNew, hasPictures });
    },
  });
}

/** A new item is sent whole; of one that is there, only what was changed. */
function createParams(item: Item, files: SaveRequest['files']): Record<string, unknown> {
  const { itemCode = -1 } = item;
  const { name, info, config: changes, admins, receivers } = item.getChanges();
  // The changes come last and win over the full settings of a new item.
  const config = { ...(itemCode === -1 ? item.config.getAllConfig() : {}), ...changes };
  const hasMotorHours = item.getConfig('valueMovementUnit') === MOTOR_HOURS;
  // Steps in only if the unit and the kind of item disagree about motor hours. A car counted in
  // miles agrees, since neither side says motor hours, and keeps its unit.
  if (hasMotorHours !== item.hasMotorHours()) config.valueMovementUnit = hasMotorHours ? 0 : MOTOR_HOURS;
  if (!insertIds.has(item)) insertIds.set(item, createInsertId());
  // Places without a picture don't count. With `files` given, 0 means that no picture is left,
  // while -1 below means that the pictures weren't touched.
  const pictures = files?.files?.filter(({ reference }) => reference && !reference.isEmpty()) ?? [];
  return {
    action: 'insert',
    data: 'itemEntry',
    itemCode,
    itemName: name,
    itemInfo: info,
    config: JSON.stringify(config),
    admins: admins && JSON.stringify(admins),
    receivers: receivers && JSON.stringify(receivers),
    hasPicture: files ? pictures.length : -1,
    insertId: insertIds.get(item),
  };
}

function sendPictures(view: ItemFormPage, itemCode: Code, filesToUpload: SaveRequest['files']): Promise<boolean> {
  showWait(view, 'uploading.picture');
  const pictureCount = filesToUpload?.files?.length ?? -1;
  return new Promise((resolve) =>
    uploadPictures({
      url: 'itemData',
      filesToUpload,
      paramsToSend: { itemCode, pictureCount },
      callback: (success) => resolve(success),
    }),
  );
}

/** The item comes with its pictures. */
function loadTree(): Promise<void> {
  // Resolves whatever the answer is, so a failed load doesn't keep the form waiting.
  return new Promise((resolve) =>
    lookup('TreeStore').synchronize({ url: 'treeData', callbackFunction: () => resolve() }),
  );
}

function showWait(view: ItemFormPage, key: string): void {
  // Without this a repetition sent after leaving would cover the screen the user is on now.
  if (view.isLeft) return;
  view.isSaving = true;
  view.rememberSent();
  dispatch({ controller: 'controllerApp', action: 'showWait', wait: { target: view, text: text(key) } });
}

function endWait(view: ItemFormPage): void {
  // Reset even if the view is destroyed; just the wait display needs a view that still exists.
  view.isSaving = false;
  if (!view.isDestroyed) dispatch({ controller: 'controllerApp', action: 'hideWait', target: view });
}
