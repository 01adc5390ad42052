import './chosen-rows.css';
import { BasePanel } from '../base/panel.ts';
import { ItemIcon } from '../components/item-icon.ts';
import { getImageUrl } from '../core/urls.ts';

export interface Chosen {
  name: string;
  image?: string;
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

  private addIcon(key: K, { name, image }: Chosen): void {
    const icon = ItemIcon.create({
      cls: 'chosenRow',
      text: name,
      size: { width: 64, height: 68 },
      image,
      mask: image ? '' : getImageUrl('Button_3.png'),
      textOver: false,
      imageBorderRadius: 32,
      hasDeleteBadge: () => this.onRemove(key),
    });
    this.icons.set(key, icon);
    this.add(icon);
  }
}
