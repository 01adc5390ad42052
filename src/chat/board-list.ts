import type { Component } from '../base/component.ts';
import { StillMap } from '../components/map/still-map.ts';
import type { UserChatModel } from '../model/list-records.ts';
import { Position } from '../model/location.ts';
import { List } from '../toolkit/list.ts';

/** The rows of a conversation. They differ so much in height that all of them are drawn. */
export class BoardList extends List<UserChatModel> {
  override drawAllUpTo = Number.POSITIVE_INFINITY;
  private readonly maps = new Set<Component>();

  protected override initComponent(): void {
    super.initComponent();
    this.listen(this.itemsEl, 'focusin', ({ target }) => {
      const button = target as HTMLElement;
      if (button.matches('.ux-list-button:focus-visible')) this.revealRow(button);
    });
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
