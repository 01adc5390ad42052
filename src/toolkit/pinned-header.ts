import { setContent } from '../base/markup.ts';
import type { ListRows, RowGroup } from './list-rows.ts';

/** The heading of the group at the upper edge of a list stays there, until the next one pushes it away. */
export class PinnedHeader {
  /** Carries the class of the group, as the group itself does for its own heading. */
  readonly el = document.createElement('div');
  private readonly header = document.createElement('div');
  private group?: RowGroup;
  private height = 0;
  private push = 0;

  constructor(
    private readonly rows: ListRows,
    private readonly centered: boolean,
    /** The group's own heading is hidden meanwhile. */
    private readonly replaces: boolean,
  ) {
    this.header.className = `x-list-header x-list-header-swap${centered ? ' centeredHeader' : ''}`;
    this.el.append(this.header);
    this.el.setAttribute('aria-hidden', 'true');
    this.el.className = 'x-list-pinned';
    this.el.hidden = true;
  }

  /** `position` is that of the list's upper edge within the rows. */
  update(position: number): void {
    const { current, next } = this.rows.headersAt(position);
    this.setActiveGroup(position > 0 ? current : undefined);
    const distance = next && this.group ? next.top - position : Number.POSITIVE_INFINITY;
    const push = Math.max(0, this.height - distance);
    if (push === this.push) return;
    this.push = push;
    this.header.style.transform = push ? `translateY(${-push}px)` : '';
  }

  private setActiveGroup(group?: RowGroup): void {
    if (group === this.group) return;
    this.group = group;
    this.el.hidden = !group;
    if (this.replaces) this.rows.hideHeader(group);
    if (!group) return;
    this.el.className = `x-list-pinned x-group-${group.id}`;
    const label = document.createElement('span');
    setContent(label, group.heading);
    this.header.replaceChildren(label);
    this.header.classList.toggle('x-header-empty', String(group.heading) === '');
    this.height = this.header.offsetHeight;
  }

  /** The rows are other ones: their heading is read again. */
  reset(): void {
    this.setActiveGroup();
  }

  /** Headings in the middle show only while the list moves. */
  fade(visible: boolean): void {
    if (this.centered) this.header.classList.toggle('x-header-faded', !visible);
  }
}
