import './chosen-rows.css';
import type { Code } from '../base/code.ts';
import { BasePanel } from '../base/panel.ts';
import { ItemIcon } from '../components/item-icon.ts';
import { getFirstLetter } from '../core/helpers.ts';
import { getImageUrl } from '../core/urls.ts';

export interface Chosen {
  name: string;
  image?: string;
  itemCode?: Code;
}

/** What has been chosen so far, in that order; a cross takes it out again. */
export class ChosenRows<K> extends BasePanel {
  override cls = 'chosenRows';
  override scroll = 'horizontal' as const;
  override hidden = true;
  onRemove!: (key: K) => void;
  private readonly icons = new Map<K, ItemIcon>();

  /** Icons that are still needed stay as they are. */
  showRows(rows: ReadonlyMap<K, Chosen>): void {
    for (const [key, icon] of this.icons) {
      if (rows.has(key)) continue;
      this.icons.delete(key);
      this.remove(icon);
    }
    const added = [...rows].filter(([key]) => !this.icons.has(key));
    for (const [key, row] of added) this.addIcon(key, row);
    this.setVisible(this.icons.size > 0, false);
    this.scroller?.updateBoundary();
    if (added.length > 0) this.scroller?.scrollTo({ x: this.body.scrollWidth });
  }

  private addIcon(key: K, { name, image, itemCode }: Chosen): void {
    // Everybody has a picture. Items without one have their letter, groups a sign.
    const hasLetter = !image && itemCode !== undefined;
    const icon = ItemIcon.create({
      cls: 'chosenRow',
      text: name,
      size: { width: 64, height: 68 },
      image,
      mask: image || hasLetter ? '' : getImageUrl('Button_3.png'),
      textOver: hasLetter && getFirstLetter(name),
      imageBorderRadius: 32,
      hasDeleteBadge: () => this.onRemove(key),
    });
    this.icons.set(key, icon);
    this.add(icon);
  }
}
