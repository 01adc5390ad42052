import type { Component } from '../base/component.ts';
import type { ActiveElement, RowPlace } from '../base/panel-lifecycle.ts';
import { StillMap } from '../components/map/still-map.ts';
import type { UserChatModel } from '../model/list-records.ts';
import { Position } from '../model/location.ts';
import { List } from '../toolkit/list.ts';
import type { BoardStore } from './board-store.ts';

/** The rows of a conversation. */
export class BoardList extends List<UserChatModel> {
  declare store: BoardStore;
  private readonly maps = new Set<Component>();
  private isGrowing = false;
  /** Where the list stood while it had this height. */
  private place = { top: 0, height: 0 };

  protected override initComponent(): void {
    super.initComponent();
    this.listen(this.itemsEl, 'focusin', ({ target }) => {
      const button = target as HTMLElement;
      if (button.matches('.ux-list-button:focus-visible')) this.revealRow(button);
    });
    const { container } = this.scroller;
    this.scroller.addListener('scroll', () => {
      if (container.clientHeight === this.place.height) this.place.top = this.scroller.getOffset().y;
    });
    const observer = new ResizeObserver(() => this.keepInView());
    observer.observe(container);
    this.own(() => observer.disconnect());
  }

  /** When the keyboard opens or the message grows, the same messages stay above it. */
  private keepInView(): void {
    const { scroller } = this;
    const { clientHeight: height } = scroller.container;
    const { top, height: before } = this.place;
    if (height === 0 || height === before) return;
    if (before > 0) scroller.scrollTo({ y: top + before - height });
    this.place = { top: scroller.getOffset().y, height };
  }

  scrollToEnd(animated: boolean): void {
    const { scroller } = this;
    scroller.updateBoundary();
    // The field may just have become lower: the end is wanted, not what was in view before.
    const { clientHeight } = scroller.container;
    this.place.height = clientHeight;
    const { range, position } = scroller.getAxis('vertical');
    if (animated && (this.shown.length <= this.drawAllUpTo || range - position < clientHeight)) {
      scroller.scrollTo({ y: range }, true);
      return;
    }
    // Rows that are drawn only on the way may be higher than expected.
    let end = -1;
    while (end !== scroller.getAxis('vertical').range) {
      end = scroller.getAxis('vertical').range;
      scroller.scrollTo({ y: end });
      scroller.updateBoundary();
    }
  }

  /** The first one that can be seen. The line above what is new is none. */
  getFirstMessage(): UserChatModel | undefined {
    return this.shown.slice(this.getFirstVisible()).find(({ data }) => data.chatCode);
  }

  getRowPlace(record: UserChatModel): RowPlace {
    const index = this.getPlace(record);
    return { index, top: this.getRowTop(index) };
  }

  /** What is above a message may be other rows by now: the line above what was new has gone. */
  override returnTo(element: ActiveElement): number {
    const { activeId, firstRow } = element;
    const record = activeId ? this.store.findRow(activeId) : undefined;
    const place = record && firstRow && { ...firstRow, index: this.getPlace(record) };
    return super.returnTo(place ? { ...element, firstRow: place } : element);
  }

  /** Loads rows that come above the others. What is in view stays there. */
  addAbove(load: () => void): void {
    const { scroller } = this;
    const row = this.getFirstMessage();
    const before = row && this.getBottom(row);
    this.isGrowing = true;
    try {
      load();
    } finally {
      this.isGrowing = false;
    }
    const same = row && this.store.findRow(row.data.chatCode);
    if (before === undefined || !same) {
      this.showRows();
      return;
    }
    // The rows around it are drawn only there, and are higher or lower than expected.
    for (let step = 0; step < 2; step++) {
      const distance = (this.getBottom(same) ?? before) - before;
      scroller.updateBoundary();
      scroller.setOffset({ x: 0, y: scroller.offset.y - distance });
      this.showRows();
    }
  }

  /** While rows come above the others, those at the old position aren't the ones that will be seen. */
  protected override showRows(): void {
    if (!this.isGrowing) super.showRows();
  }

  /** From the upper edge of what can be seen. */
  private getBottom(record: UserChatModel): number | undefined {
    const row = this.getNode(record);
    return row && this.scroller.getNodeInfo(row).offsetEnd - this.scroller.getOffset().y;
  }

  protected override onRowsDrawn(rows: readonly HTMLElement[]): void {
    super.onRowsDrawn(rows);
    for (const map of this.maps) if (!map.el.isConnected) this.endMap(map);
    for (const row of rows) {
      for (const el of row.querySelectorAll<HTMLElement>('.cardMap')) this.drawMap(el);
    }
  }

  private drawMap(el: HTMLElement): void {
    const { lat, lng } = el.dataset;
    const map = StillMap.create({ location: new Position(Number(lat), Number(lng)) });
    this.maps.add(map);
    map.render(el);
  }

  private endMap(map: Component): void {
    this.maps.delete(map);
    map.destroy();
  }

  protected override onDestroy(): void {
    for (const map of [...this.maps]) this.endMap(map);
    super.onDestroy();
  }
}
