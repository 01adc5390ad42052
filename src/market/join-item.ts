/*
 * Opens the preview of an item with one extra button that sends a request to join it. The button's
 * callback gets the panel it sits in, sends the request through the tree store and settles both
 * when the answer comes.
 */
import type { Code } from '../base/code.ts';
import { lookup } from '../base/registry.ts';
import { type ItemPreviewOptions, showItemPreview } from '../components/item-preview/show-item-preview.ts';
import { alert } from '../core/alert.ts';
import { tellFailure } from '../core/failures.ts';
import type { MessageButton } from '../core/instruction-message.ts';
import { text } from '../core/texts.ts';
import type { Item } from '../model/item.ts';
import { isAnswered } from '../net/request.ts';
import type { FloatingPanel } from '../toolkit/floating-panel.ts';

/** Shows something that a stranger offers, with a button that asks to join. By its code, it is fetched first. */
export function showItemToJoin(item: Item | Code, options: ItemPreviewOptions = {}): void {
  // The options come last, so a caller's own value for abuse or createButtons replaces the one
  // given here.
  showItemPreview(item, { abuse: true, createButtons: (found) => [createJoinButton(found)], ...options });
}

function createJoinButton(item: Item): MessageButton {
  return {
    name: 'SHARE',
    text: text('request.share2'),
    ui: 'confirm',
    callback: (panel) => askToJoin(item, panel as FloatingPanel),
  };
}

function askToJoin({ itemCode, name }: Item, panel: FloatingPanel): void {
  const button = panel.getButton('SHARE');
  button?.setLoading(true);
  lookup('TreeStore').synchronize({
    url: 'itemUserData',
    params: { action: 'request', itemCode },
    callbackFunction: (answer) => {
      const { success } = answer;
      // The user may have closed the panel while the request was on its way. Its button is then
      // left alone, but the messages below still appear.
      if (!panel.isDestroyed) {
        button?.setLoading(false);
        if (success) button?.setText(text('request.pending')).setDisabled(true);
        panel.hide(true);
      }
      if (!isAnswered(answer)) tellFailure(answer);
      if (success) alert({ title: text('item.edit.newItem'), msg: text('item.request.pending.info.text', [name]) });
    },
  });
}
