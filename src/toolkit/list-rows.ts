import { Markup, markup, setContent } from '../base/markup.ts';

/** A run of rows under one heading. */
export interface RowGroup {
  id: string;
  heading: string | Markup;
  /** Its first row, and the one after its last. */
  start: number;
  end: number;
}

/** Where a heading stands, in pixels from the top of the rows. */
export interface HeaderPosition {
  group: RowGroup;
  top: number;
}

export interface RowsOptions {
  /** The markup of one row: an element with the class "x-list-item". */
  drawRow(index: number, group?: RowGroup): Markup;
  /** Rows have been put into the page. */
  onDraw(rows: readonly HTMLElement[]): void;
  /** What can be seen has moved down by so many pixels, since rows above it are higher than they seemed. */
  onMove(distance: number): void;
  headerCls: string;
  /** Up to so many rows, all of them are drawn. Then every position is exact, however high the rows are. */
  drawAllUpTo: number;
}

/** Some rows in a row. */
interface Block {
  start: number;
  end: number;
  /** Measured while it is drawn, estimated before. */
  height: number;
  /** Only while it is drawn. */
  el?: HTMLElement;
  content?: Markup;
  rows: HTMLElement[];
  headers: HTMLElement[];
  /** From the top of the block. */
  headerTops: number[];
}

/**
 * Few rows, so that drawing the next ones fits into a frame. An even number, so that rows of two colours alternate
 * across blocks.
 */
const BLOCK_SIZE = 4;

/**
 * The rows of a list in the page. They stand in blocks; of a long list only the blocks near the visible part are
 * drawn, and room is left for the others.
 */
export class ListRows {
  private blocks: Block[] = [];
  private groups: readonly RowGroup[] = [];
  private count = 0;
  /** Learned from the first rows that were drawn. */
  private rowHeight = 0;
  headerHeight = 0;
  /** Top of each block; unknown after anything has changed a height. */
  private tops?: number[];
  /** The first block that can be seen. */
  private anchor = -1;
  /** Its heading is shown elsewhere. */
  private hiddenHeader?: RowGroup;
  /** Stays although it is far from what can be seen. */
  private wanted?: Block;

  constructor(
    readonly el: HTMLElement,
    private readonly options: RowsOptions,
  ) {}

  /**
   * Rows and groups are other ones; the first `kept` rows may stay as they are. Elements of the others stay where they
   * would look the same, so that the user doesn't lose what he is about to tap.
   */
  reset(count: number, groups: readonly RowGroup[] = [], kept = 0): void {
    const keptBlocks = Math.max(0, Math.floor(Math.min(kept, this.count - 1) / BLOCK_SIZE));
    const before = this.blocks.splice(keptBlocks);
    const expected = new Map(before.map(({ start, end }) => [start, this.estimateHeight(start, end)]));
    this.count = count;
    this.groups = groups;
    for (let start = keptBlocks * BLOCK_SIZE; start < count; start += BLOCK_SIZE) {
      const end = Math.min(count, start + BLOCK_SIZE);
      const old = before.shift();
      const content = old?.el && this.markupOf(start, end);
      if (old && content && content.html === old.content?.html) {
        this.blocks.push(old);
        continue;
      }
      old?.el?.remove();
      const estimate = this.estimateHeight(start, end);
      // Mostly the rows are the same ones as before, so what was measured is nearer to the truth.
      const height = old && estimate === expected.get(start) ? old.height : estimate;
      this.blocks.push({ start, end, height, content, rows: [], headers: [], headerTops: [] });
    }
    for (const { el } of before) el?.remove();
    this.anchor = -1;
    this.leaveRoom();
    this.forgetPositions();
  }

  private estimateHeight(start: number, end: number): number {
    const headers = this.groupIndexAt(end - 1) - this.groupIndexAt(start - 1);
    return (end - start) * this.rowHeight + headers * this.headerHeight;
  }

  private groupIndexAt(row: number): number {
    return lastUpTo(this.groups, row, ({ start }) => start);
  }

  /** Puts the blocks that aren't drawn into the distance between the others. */
  private leaveRoom(): void {
    let room = 0;
    for (const { el, height } of this.blocks) {
      if (!el) {
        room += height;
        continue;
      }
      el.style.marginTop = room ? `${room}px` : '';
      room = 0;
    }
    this.el.style.paddingBottom = room ? `${room}px` : '';
  }

  /** Something has another height: positions are measured when they are needed next. */
  forgetPositions(): void {
    this.tops = undefined;
  }

  private measure(): number[] {
    if (this.tops) return this.tops;
    let top = 0;
    this.tops = this.blocks.map((block) => {
      const { el } = block;
      if (el) {
        block.height = el.getBoundingClientRect().height || block.height;
        block.headerTops = block.headers.map(({ offsetTop }) => offsetTop);
      }
      top += block.height;
      return top - block.height;
    });
    return this.tops;
  }

  /** The block at a position; before the first and after the last one it is the nearest. */
  private blockAt(position: number): number {
    return Math.max(0, lastUpTo(this.measure(), position));
  }

  /** Sees to it that there are rows between two positions, and some before and after them. */
  show(top: number, bottom: number): void {
    if (this.blocks.length === 0) return;
    if (this.count <= this.options.drawAllUpTo) {
      this.draw(this.blocks);
    } else {
      if (!this.rowHeight) this.draw(this.blocks.slice(0, 1));
      const reserve = (bottom - top) / 2;
      let first = 0;
      let last = 0;
      // Rows that are lower than expected leave room for more of them.
      do {
        first = this.blockAt(top - reserve);
        last = this.blockAt(bottom + reserve);
      } while (this.draw(this.blocks.slice(first, last + 1)));
      this.clearBeyond(first - 1, last + 1);
    }
    this.anchor = this.blockAt(top);
  }

  private clearBeyond(first: number, last: number): void {
    const isCleared = (block: Block): boolean =>
      block !== this.wanted && block.el !== undefined && !block.el.contains(document.activeElement);
    const cleared = this.blocks.filter((block, index) => (index < first || index > last) && isCleared(block));
    if (cleared.length === 0) return;
    // What is measured stays true: room is left for what goes.
    this.measure();
    for (const block of cleared) {
      block.el?.remove();
      Object.assign(block, { el: undefined, content: undefined, rows: [], headers: [], headerTops: [] });
    }
    this.leaveRoom();
  }

  /** Answers whether there was anything to draw. */
  private draw(blocks: Block[]): boolean {
    const missing = blocks.filter(({ el }) => !el);
    if (missing.length === 0) return false;
    this.keepInPlace(() => {
      for (const block of missing) this.fill(block);
      this.leaveRoom();
      if (!this.rowHeight) this.learnHeights();
    });
    return true;
  }

  private fill(block: Block): void {
    const el = document.createElement('div');
    el.className = 'x-list-block';
    block.content ??= this.markupOf(block.start, block.end);
    setContent(el, block.content);
    const next = this.blocks.find(({ start, el: other }) => other && start > block.start);
    this.el.insertBefore(el, next?.el ?? null);
    block.el = el;
    block.rows = [...el.querySelectorAll<HTMLElement>('.x-list-item')];
    block.headers = [...el.querySelectorAll<HTMLElement>('.x-list-header')];
    this.markHiddenHeader(true);
    this.options.onDraw(block.rows);
  }

  /** Reads how high rows are, at first and when the list has another width. */
  learnHeights(): void {
    const { el, rows, headers } = this.blocks.find((block) => block.el) ?? {};
    if (!el || !rows || !headers) return;
    const headerHeight = headers[0]?.offsetHeight ?? 0;
    const height = el.getBoundingClientRect().height - headers.length * headerHeight;
    if (height <= 0) return;
    this.rowHeight = height / rows.length;
    this.headerHeight = headerHeight || this.headerHeight;
    for (const block of this.blocks) if (!block.el) block.height = this.estimateHeight(block.start, block.end);
    this.leaveRoom();
    this.forgetPositions();
  }

  /** Changes rows; where that moves what can be seen, the list hears of it. */
  private keepInPlace(change: () => void): void {
    const { anchor } = this;
    const before = anchor < 0 ? undefined : this.measure()[anchor];
    change();
    this.forgetPositions();
    if (before === undefined) return;
    const distance = this.measure()[anchor]! - before;
    if (Math.abs(distance) >= 1) this.options.onMove(distance);
  }

  private markupOf(start: number, end: number): Markup {
    if (this.groups.length === 0) return this.drawRows(start, end);
    const groups = this.groups.slice(this.groupIndexAt(start), this.groupIndexAt(end - 1) + 1);
    return markup`${groups.map((group) => this.drawGroup(group, start, end))}`;
  }

  /** The part of a group that lies in a block; only the first part has the heading. */
  private drawGroup(group: RowGroup, start: number, end: number): Markup {
    const rows = this.drawRows(Math.max(start, group.start), Math.min(end, group.end), group);
    const header = group.start >= start && this.drawHeader(group);
    return markup`<div class="x-list-group x-group-${group.id}" role="rowgroup">${header}<div class="x-list-group-items" role="presentation">${rows}</div></div>`;
  }

  private drawHeader({ heading }: RowGroup): Markup {
    const { headerCls } = this.options;
    const empty = String(heading) === '' && 'x-header-empty';
    return markup`<div class="x-list-header ${headerCls} ${empty}"><span>${heading}</span></div>`;
  }

  private drawRows(start: number, end: number, group?: RowGroup): Markup {
    let html = '';
    for (let index = start; index < end; index++) html += this.options.drawRow(index, group).html;
    return new Markup(html);
  }

  /** The element of a row, if there is one at the moment. */
  findRow(index: number): HTMLElement | undefined {
    const block = this.blocks[Math.floor(index / BLOCK_SIZE)];
    return block?.rows[index - block.start];
  }

  /** The element of a row, which is drawn if it isn't yet. */
  getRow(index: number): HTMLElement | undefined {
    const block = this.blocks[Math.floor(index / BLOCK_SIZE)];
    this.wanted = block;
    if (block) this.draw([block]);
    this.wanted = undefined;
    return this.findRow(index);
  }

  /** Draws a row anew, and no other. */
  redrawRow(index: number): void {
    const block = this.blocks[Math.floor(index / BLOCK_SIZE)];
    const old = this.findRow(index);
    if (block) block.content = undefined;
    if (!block || !old) return;
    const template = document.createElement('div');
    setContent(template, this.options.drawRow(index, this.groups[this.groupIndexAt(index)]));
    const row = template.firstElementChild as HTMLElement;
    const hadFocus = old.contains(document.activeElement);
    block.rows[index - block.start] = row;
    this.keepInPlace(() => {
      old.replaceWith(row);
      this.options.onDraw([row]);
    });
    if (hadFocus) row.focus({ preventScroll: true });
  }

  /** The group that the rows at a position belong to, and the heading that comes next. */
  headersAt(position: number): { current?: RowGroup; next?: HeaderPosition } {
    if (this.groups.length === 0) return {};
    if (position < 0) return { next: this.findHeader(0) };
    const index = this.blockAt(position);
    const { start, headerTops } = this.blocks[index]!;
    const passed = lastUpTo(headerTops, position - this.measure()[index]!) + 1;
    const current = this.groupIndexAt(start - 1) + passed;
    return { current: this.groups[current], next: this.findHeader(current + 1) };
  }

  /** The group's own heading makes room for one that is shown in its place. */
  hideHeader(group?: RowGroup): void {
    this.markHiddenHeader(false);
    this.hiddenHeader = group;
    this.markHiddenHeader(true);
  }

  private markHiddenHeader(hidden: boolean): void {
    if (!this.hiddenHeader) return;
    const { start } = this.hiddenHeader;
    const block = this.blocks[Math.floor(start / BLOCK_SIZE)];
    block?.headers[this.headerIndex(block, this.groupIndexAt(start))]?.classList.toggle('x-header-pinned', hidden);
  }

  /** A group's place among the headings of the block in which it begins. */
  private headerIndex(block: Block, group: number): number {
    return group - this.groupIndexAt(block.start - 1) - 1;
  }

  private findHeader(index: number): HeaderPosition | undefined {
    const group = this.groups[index];
    if (!group) return undefined;
    const blockIndex = Math.floor(group.start / BLOCK_SIZE);
    const block = this.blocks[blockIndex]!;
    const top = this.measure()[blockIndex]!;
    const headerTop = block.headerTops[this.headerIndex(block, index)];
    return headerTop === undefined ? undefined : { group, top: top + headerTop };
  }

  /** Where a row stands, or will stand as far as one can tell. */
  topOf(index: number): number {
    const place = Math.floor(index / BLOCK_SIZE);
    const block = this.blocks[place];
    if (!block) return 0;
    return this.measure()[place]! + (this.findRow(index)?.offsetTop ?? (index - block.start) * this.rowHeight);
  }

  /** The first row that isn't above a position. */
  rowAt(position: number): number {
    if (this.blocks.length === 0) return 0;
    const index = this.blockAt(position);
    const { start, end, rows } = this.blocks[index]!;
    const top = position - this.measure()[index]!;
    const place = rows.findIndex(({ offsetTop }) => offsetTop >= top);
    return place < 0 ? end : start + place;
  }
}

/** Index of the last entry of a rising list that isn't above the limit; -1 when all are. */
function lastUpTo<T>(list: readonly T[], limit: number, read: (entry: T) => number = Number): number {
  let from = 0;
  let to = list.length;
  while (from < to) {
    const middle = (from + to) >> 1;
    if (read(list[middle]!) <= limit) from = middle + 1;
    else to = middle;
  }
  return from - 1;
}
