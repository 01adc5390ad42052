import type { Code } from '../../base/code.ts';
import { DelayedTask } from '../../base/delayed-task.ts';
import { dispatch } from '../../base/registry.ts';
import type { MessageButton } from '../../core/instruction-message.ts';
import { text } from '../../core/texts.ts';
import { watchScreen } from '../../core/watch-screen.ts';
import type { Item } from '../../model/item.ts';
import { loadItem } from '../../net/load-item.ts';
import { ItemPreview } from './item-preview.ts';

export interface ItemPreviewOptions extends Partial<Pick<ItemPreview, 'abuse' | 'marker' | 'showUserCount'>> {
  /** Make what stands before the button that closes the preview; each decides whether it stays open. */
  createButtons?: (item: Item) => MessageButton[];
  closeText?: string;
  /** The service has answered, with the item or without it. */
  onLoad?: () => void;
}

/** What the caller shows meanwhile goes first. */
const SHOW_DELAY = 250;

/** Shows an item that the user doesn't have in a message. By its code, it is fetched first. */
export function showItemPreview(item: Item | Code, options: ItemPreviewOptions = {}): void {
  if (typeof item === 'object') {
    showMessage(item, options);
    return;
  }
  const isThere = watchScreen();
  loadItem(item, (itemObject) => {
    if (itemObject && isThere()) new DelayedTask(() => showMessage(itemObject, options)).delay(SHOW_DELAY);
    options.onLoad?.();
  });
}

function showMessage(itemObject: Item, options: ItemPreviewOptions): void {
  const { createButtons, closeText = text('cancel'), onLoad: _onLoad, ...preview } = options;
  const buttons = createButtons?.(itemObject) ?? [];
  dispatch({
    controller: 'controllerInstructions',
    action: 'showMessages',
    messages: {
      cls: 'itemPreviewMessage',
      items: [ItemPreview.create({ ...preview, itemObject })],
      autoHide: false,
      hideOnMaskTap: false,
      buttonConfig: [...buttons, { text: closeText, callback: (message) => message.hide(true) }],
    },
  });
}
