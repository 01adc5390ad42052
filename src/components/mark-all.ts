import './member-filter.css';
import { Container } from '../base/container.ts';
import { text } from '../core/texts.ts';
import { getImageUrl } from '../core/urls.ts';
import type { List } from '../toolkit/list.ts';
import { ItemIcon } from './item-icon.ts';

const PICTURES = {
  people: { all: 'button_all.png', none: 'button_foreign.png' },
  items: { all: 'Button_items.png', none: 'Button_items_empty.png' },
};

/** Two buttons above a list in which several rows are marked: all of them, and none. Each shows when that is so. */
export class MarkAll extends Container {
  override cls = 'memberFilter';
  /** What the rows stand for. */
  kind: keyof typeof PICTURES = 'people';
  private list?: List;
  private readonly buttons = {} as Record<'all' | 'none', ItemIcon>;

  protected override initComponent(): void {
    super.initComponent();
    for (const choice of ['all', 'none'] as const) {
      this.buttons[choice] = ItemIcon.create({
        cls: 'memberChoice',
        text: text(choice),
        size: { width: 72, height: 76 },
        mask: getImageUrl(PICTURES[this.kind][choice]),
        clickFunction: () => (choice === 'all' ? this.markAll() : this.markNone()),
      });
    }
    this.add(this.buttons.all, this.buttons.none);
  }

  /** The buttons are made first: they are among what stands above the list's rows. */
  follow(list: List): void {
    this.list = list;
    this.listenTo(list, 'selectionchange', () => this.update());
    this.listenTo(list, 'refresh', () => this.update());
    this.update();
  }

  /** Rows that can't be marked refuse only one by one. */
  markAll(): void {
    for (const record of this.list?.store.records ?? []) this.list?.getSelectionModel().doSelect(record, true);
  }

  markNone(): void {
    this.list?.getSelectionModel().deselectAll();
  }

  /** For marks that were changed without events. */
  update(): void {
    if (!this.list) return;
    const markable = this.list.store.records.filter(({ data }) => data.selectable !== false);
    const marked = this.list.getSelectionCount();
    this.press('all', marked > 0 && marked >= markable.length);
    this.press('none', marked === 0);
  }

  private press(choice: 'all' | 'none', isSo: boolean): void {
    const { el } = this.buttons[choice];
    el.classList.toggle('selected', isSo);
    el.ariaPressed = String(isSo);
  }
}
