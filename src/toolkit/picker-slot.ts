import './picker-slot.css';
import { Component, type ComponentEvents } from '../base/component.ts';
import { pageBox } from '../base/dom.ts';
import { listenToFinger } from '../base/scroll-input.ts';
import type { Store } from '../base/store.ts';
import { Turnable } from './turnable.ts';

/** An entry is a value with its text, a text that is its own value, or an object that has both. */
export type SlotData = readonly (string | readonly [value: unknown, text: string] | object)[];

interface SlotEntry {
  value: unknown;
  text: string;
  cls?: string;
  /** The entry can't be used at the moment, and looks so. */
  extra?: boolean;
}

export interface SlotEvents extends ComponentEvents {
  /** The wheel has come to rest on an entry. */
  slotpick: [slot: Slot, value: unknown, node: HTMLElement | undefined];
}

/** A trackpad reports many small distances: so many pixels make a step. */
const WHEEL_STEP = 40;
/** Entries further away than this from the chosen one are never seen. */
const REACH = 4;

let count = 0;

/** A wheel of entries, one of them chosen: turned by finger, mouse wheel and keys, or by a tap on an entry. */
export class Slot extends Component {
  declare readonly Events: SlotEvents;
  override baseCls = 'x-picker-slot';
  override role = 'listbox';
  override flex = 1;
  readonly isSlot = true;
  name = '';
  override data: SlotData = [];
  /** Records in place of `data`. */
  store?: Store;
  displayField = 'text';
  valueField = 'value';
  align: 'left' | 'center' | 'right' = 'center';
  title = '';
  value: unknown = undefined;
  selectedIndex = 0;
  slotHeight = 43;
  /** Sizes of the chosen entry, of its neighbours and of those beyond. */
  scales = [1, 0.9, 0.9];

  scroller!: Turnable;
  protected entries: SlotEntry[] = [];
  /** Whether the entry below the chosen one has the next index or the one before. */
  protected readonly below: 1 | -1 = 1;
  private nodes: HTMLElement[] = [];
  private view = document.createElement('div');
  private drum = document.createElement('div');
  private wheeled = 0;
  private readonly number = count++;

  protected override initComponent(): void {
    if (!this.name) throw new Error('Each picker slot is required to have a name.');
    super.initComponent();
    this.addCls(`x-picker-${this.align}`);
    this.el.tabIndex = 0;
    this.el.style.setProperty('--slot-height', `${this.slotHeight}px`);
    this.view.className = 'x-picker-view';
    this.view.append(this.drum);
    this.el.append(this.view);
    this.setTitle(this.title);
    this.scroller = this.createScroller(this.drum);
    listenToFinger(this.scroller);
    this.listenToUser();
    this.fill();
    if (this.value !== undefined) this.setValue(this.value);
    this.enableBubble('slotpick');
  }

  protected createScroller(drum: HTMLElement): Turnable {
    return new Turnable(drum);
  }

  private setTitle(title: string): void {
    if (!title) return;
    const el = document.createElement('div');
    el.className = 'x-picker-slot-title';
    el.textContent = title;
    this.el.prepend(el);
    this.el.ariaLabel ??= title;
  }

  private listenToUser(): void {
    const { store } = this;
    if (store) this.listenTo(store, 'datachanged', () => this.fill());
    this.listenTo(this.scroller, 'scroll', () => this.draw());
    this.listenTo(this.scroller, 'scrollend', () => this.onScrollEnd());
    this.listen(this.view, 'tap', (event) => this.onTap(event.pageY));
    this.listen(this.el, 'wheel', (event) => this.onWheel(event), { passive: false });
    this.listen(this.el, 'keydown', (event) => void this.turnByKey(event));
  }

  /** Other entries. The chosen value stays, or the last entry when there is no such value any more. */
  setData(data: SlotData): void {
    this.rest();
    const value = this.getValue();
    this.data = data;
    this.fill();
    this.setValue(value);
  }

  private fill(): void {
    const rows = this.store ? this.store.records.map((record) => record.data) : this.data;
    this.entries = this.order(rows.map((row) => this.readEntry(row)));
    this.nodes = this.entries.map((entry, index) => this.createNode(entry, index));
    this.drum.replaceChildren(...this.nodes);
    this.scroller.setSnap(this.slotHeight, this.entries.length);
    this.setSelectedNode(Math.min(this.selectedIndex, this.entries.length - 1));
    this.draw();
  }

  protected order(entries: SlotEntry[]): SlotEntry[] {
    return entries;
  }

  private readEntry(row: SlotData[number]): SlotEntry {
    if (typeof row === 'string') return { value: row, text: row };
    if (Array.isArray(row)) return { value: row[0], text: String(row[1]) };
    const { cls, extra, ...fields } = row as Record<string, unknown>;
    const text = String(fields[this.displayField] ?? '');
    return { value: fields[this.valueField], text, cls: cls as string, extra: Boolean(extra) };
  }

  private createNode({ text, cls = '', extra }: SlotEntry, index: number): HTMLElement {
    const node = document.createElement('div');
    node.className = `ux-picker-item ${cls}`.trim();
    node.classList.toggle('x-picker-invalid', extra === true);
    node.id = `picker-slot-${this.number}-${index}`;
    node.role = 'option';
    node.textContent = text;
    return node;
  }

  // ------------------------------------------------------------------------------------------------ the selection

  getValue(): unknown {
    return this.entries[this.selectedIndex]?.value ?? null;
  }

  /** Chooses the first entry with this value; without one, nothing changes. */
  setValue(value: unknown, animate = false): void {
    const index = this.entries.findIndex((entry) => entry.value === value);
    if (index >= 0) this.setSelectedNode(index, animate);
  }

  getSelectedNode(): HTMLElement | undefined {
    return this.nodes[this.selectedIndex];
  }

  /** Chooses an entry by its index and turns the wheel to it. */
  setSelectedNode(index: number, animate = false): void {
    this.select(index);
    this.scroller.turnTo(this.scroller.offset.y - this.below * this.getWayTo(index) * this.slotHeight, animate);
  }

  private select(index: number): void {
    this.selectedIndex = Math.max(0, index);
    const { id = '' } = this.getSelectedNode() ?? {};
    this.el.setAttribute('aria-activedescendant', id);
    for (const node of this.nodes) node.ariaSelected = String(node.id === id);
  }

  private pick(index: number): void {
    this.select(index);
    this.fireEvent('slotpick', this, this.getValue(), this.getSelectedNode());
  }

  /** Stops a wheel that still turns: what stands at the line is chosen. */
  rest(): void {
    if (!this.scroller.isScrolling) return;
    this.scroller.endDrag(true);
    this.scroller.onDragStart();
  }

  /** The wheel has come to rest. */
  private onScrollEnd(): void {
    this.pick(this.toIndex(Math.round(this.getTurn())));
  }

  /** The entry after the chosen one; after the last comes the first. */
  next(): void {
    this.step(1);
  }

  prev(): void {
    this.step(-1);
  }

  private step(distance: number): void {
    const { length } = this.entries;
    const index = (this.selectedIndex + distance + length) % length;
    this.setSelectedNode(index);
    this.pick(index);
  }

  // ------------------------------------------------------------------------------------------------- the geometry

  /** The index that stands at the line, in fractions while the wheel turns. */
  protected getTurn(): number {
    return (-this.below * this.scroller.offset.y) / this.slotHeight;
  }

  /** How many entries there are from the line to an entry. */
  protected getWayTo(index: number): number {
    return index - this.getTurn();
  }

  protected toIndex(index: number): number {
    return Math.max(0, Math.min(this.entries.length - 1, index));
  }

  private draw(): void {
    for (const [index, node] of this.nodes.entries()) {
      const distance = this.below * this.getWayTo(index);
      const isNear = Math.abs(distance) < REACH;
      if (!isNear && node.hidden) continue;
      node.hidden = !isNear;
      node.classList.toggle('selected', Math.abs(distance) < 0.5);
      node.classList.toggle('far', Math.abs(distance) >= 1.5);
      node.style.transform = `translateY(${distance * this.slotHeight}px) scale(${this.getScale(Math.abs(distance))})`;
    }
  }

  /** Entries grow on their way to the line. */
  private getScale(distance: number): number {
    const inner = this.scales[Math.floor(distance)] ?? this.scales.at(-1) ?? 1;
    const outer = this.scales[Math.floor(distance) + 1] ?? inner;
    return inner + (outer - inner) * (distance % 1);
  }

  // ----------------------------------------------------------------------------------------------------- the user

  /** A tap on another entry turns it to the line. */
  private onTap(pageY: number): void {
    const { top, height } = pageBox(this.view);
    const distance = this.below * Math.round((pageY - top - height / 2) / this.slotHeight);
    const index = this.toIndex(this.selectedIndex + distance);
    this.setSelectedNode(index, true);
    this.pick(index);
  }

  private onWheel(event: WheelEvent): void {
    event.preventDefault();
    this.wheeled += event.deltaMode === WheelEvent.DOM_DELTA_PIXEL ? event.deltaY : event.deltaY * WHEEL_STEP;
    if (Math.abs(this.wheeled) < WHEEL_STEP) return;
    this.step(this.below * Math.sign(this.wheeled));
    this.wheeled = 0;
  }

  /** Answers whether it was a key of the wheel. */
  turnByKey(event: KeyboardEvent): boolean {
    const distance = { ArrowUp: -1, ArrowDown: 1 }[event.key];
    if (!distance) return false;
    event.preventDefault();
    this.step(this.below * distance);
    return true;
  }

  protected override onDestroy(): void {
    this.scroller.destroy();
    super.onDestroy();
  }
}
