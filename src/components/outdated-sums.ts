import { alert } from '../core/alert.ts';
import { text } from '../core/texts.ts';
import type { Item } from '../model/item.ts';
import type { FloatingPanel } from '../toolkit/floating-panel.ts';

/** What balances follow from. */
const NEWS = ['UpdatedCosts', 'UpdatedMovements', 'UpdatedBookings'] as const;

/** Nobody settles what he hasn't seen: with any news of it, the panel closes and says so. Answers how to end that. */
export function closeWhenOutdated(panel: FloatingPanel, item: Item, title: string): () => void {
  const releases = NEWS.map((name) =>
    panel.listenTo(item, name, () => {
      stop();
      panel.hide(true);
      alert({ title, msg: text('item.cost.transer.change') });
    }),
  );
  const stop = (): void => {
    for (const release of releases) release();
  };
  return stop;
}
