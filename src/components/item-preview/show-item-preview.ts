import type { Code } from '../../base/code.ts';
import { DelayedTask } from '../../base/delayed-task.ts';
import { dispatch } from '../../base/registry.ts';
import type { MessageButton } from '../../core/instruction-message.ts';
import { text } from '../../core/texts.ts';
import type { Item } from '../../model/item.ts';
import { loadItem } from '../../net/load-item.ts';
import { ItemPreview } from './item-preview.ts';

export interface ItemPreviewOptions extends Partial<Pick<ItemPreview, 'abuse' | 'marker' | 'showUserCount'>> {
  /** Stand before the one that closes the preview; each decides whether it stays open. */
  buttonConfig?: MessageButton[];
  /** The service has answered, with the item or without it. */
  onLoad?: () => void;
}

/** What the caller shows meanwhile goes first. */
const SHOW_DELAY = 250;

/** Fetches an item that the user doesn't have, and shows it in a message. */
export function showItemPreview(itemCode: Code, { buttonConfig, onLoad, ...options }: ItemPreviewOptions = {}): void {
  loadItem(itemCode, (itemObject) => {
    if (itemObject) new DelayedTask(() => showMessage(itemObject, options, buttonConfig)).delay(SHOW_DELAY);
    onLoad?.();
  });
}

function showMessage(itemObject: Item, options: Partial<ItemPreview>, buttons: MessageButton[] = []): void {
  dispatch({
    controller: 'controllerInstructions',
    action: 'showMessages',
    messages: {
      cls: 'itemPreviewMessage',
      items: [ItemPreview.create({ ...options, itemObject })],
      autoHide: false,
      hideOnMaskTap: false,
      buttonConfig: [...buttons, { text: text('cancel'), callback: (message) => message.hide(true) }],
    },
  });
}
