import type { Code } from '../base/code.ts';
import { List } from '../toolkit/list.ts';
import { ListPagingPlugin } from '../toolkit/list-paging.ts';
import type { ItemScreen } from './item-screen.ts';
import { MemberFilter, type MemberRecord } from './member-filter.ts';

const PAGE_SIZE = 25;

/** The records of one member in a balance period, below the buttons that choose among them. */
export class MemberList<R extends MemberRecord> extends List<R> {
  declare store: MemberFilter<R>['store'];
  override cls = 'ux-list ux-standard-list';
  override grouped = true;
  override deferEmptyText = false;
  override plugins = [new ListPagingPlugin({ autoPaging: true, showItems: PAGE_SIZE })];
  screen!: ItemScreen & { viewConfig: { data: { userCode: Code }; fromPeriod?: Date } };
  concerns!: MemberFilter<R>['concerns'];
  memory!: string;
  /** Shows the record that was tapped. */
  open!: (record: R) => void;
  filter!: MemberFilter<R>;

  protected override initComponent(): void {
    const { store, concerns, memory } = this;
    const { userCode } = this.screen.viewConfig.data;
    this.filter = MemberFilter.create<MemberFilter<R>>({ userCode, store, concerns, memory });
    this.topElement = [this.filter, this.topElement].flat();
    super.initComponent();
    this.listenTo(this as List<R>, 'itemtap', (_list, index) => this.openRecord(index));
  }

  /** Reads the records. Answers whether there are any. */
  fill(): boolean {
    return this.filter.fill(this.screen.getItem(), this.screen.viewConfig);
  }

  /** The way back leads to the record, on whatever page it stands. */
  private openRecord(index: number): void {
    const record = this.store.getAt(index);
    if (!record) return;
    this.screen.setActiveElement(index, '', this.scroller);
    Object.assign(this.screen.viewConfig.activeElement ?? {}, { activePage: this.store.activePage });
    this.open(record);
  }
}
