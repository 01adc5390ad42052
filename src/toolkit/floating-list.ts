import './select-box.css';
import type { AnyRecord } from '../base/record.ts';
import { FloatingPanel } from './floating-panel.ts';
import { List } from './list.ts';

/** What a list in a panel is made with, and what it calls. */
export type ListOptions<R extends AnyRecord = AnyRecord> = Partial<
  Pick<
    List<R>,
    'store' | 'itemTpl' | 'multiSelect' | 'simpleSelect' | 'selectedItemCls' | 'grouped' | 'cls' | 'topElement'
  >
> & {
  onListTap?: (panel: FloatingList, record: R) => void;
  /** false keeps the row as it is. */
  onBeforeSelect?: (panel: FloatingList, record: R) => boolean;
  onListReady?: (panel: FloatingList) => void;
};

/** A panel with rows to choose from. */
export class FloatingList extends FloatingPanel {
  listOptions: ListOptions = {};
  /** On a phone the panel takes the whole page. */
  fullScreen = false;
  list!: List;

  protected override initComponent(): void {
    const { onListTap, onBeforeSelect, onListReady, cls = '', ...options } = this.listOptions;
    this.list = List.create({
      ...options,
      cls: `simpleList highLightListItem ux-list ux-standard-list ux-standard-list-small ${cls}`,
    });
    this.list.addListener('itemtap', (_list, index) => {
      const record = this.list.store.getAt(index);
      if (record) onListTap?.(this, record);
    });
    this.list.addListener('beforeselect', (_source, record) => onBeforeSelect?.(this, record));
    this.list.addListener('refresh', () => onListReady?.(this));
    this.items = [this.list];
    this.layout = 'fit';
    this.addCls('floatingList', this.fullScreen ? 'ux-floating-overlay-fullscreen' : '');
    super.initComponent();
  }

  getSelectedRecords(): readonly AnyRecord[] {
    return this.list.getSelectionModel().getSelectedRecords();
  }
}
