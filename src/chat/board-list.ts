import type { Component } from '../base/component.ts';
import { StillMap } from '../components/map/still-map.ts';
import type { UserChatModel } from '../model/list-records.ts';
import { Position } from '../model/location.ts';
import { List } from '../toolkit/list.ts';

/** The rows of a conversation. They differ so much in height that all of them are drawn. */
export class BoardList extends List<UserChatModel> {
  override drawAllUpTo = Number.POSITIVE_INFINITY;
  private readonly maps = new Set<Component>();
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
    this.place.height = scroller.container.clientHeight;
    scroller.scrollTo({ y: scroller.getAxis('vertical').range }, animated);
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
