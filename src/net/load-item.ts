import type { Code } from '../base/code.ts';
import { dispatch } from '../base/registry.ts';
import type { ItemAnswer } from '../core/protocol.ts';
import type { Item } from '../model/item.ts';
import { createPreviewedItem } from '../model/previewed-item.ts';
import type { Wait } from './request.ts';

/** Asks the service for an item that isn't in the tree. Without one, the callback gets nothing. */
export function loadItem(itemCode: Code, callback: (item?: Item) => void, wait?: Wait): void {
  dispatch({
    controller: 'controllerApp',
    action: 'send',
    url: 'itemData',
    params: { action: 'getItem', itemCode },
    wait,
    callbackFunction: (answer) => {
      const { success, itemData } = answer as ItemAnswer;
      callback(success && itemData ? createPreviewedItem(itemData) : undefined);
    },
  });
}
