import './list.css';
import './select-box.css';
import './standard-row.css';
import type { ComponentEvents } from '../base/component.ts';
import { Container } from '../base/container.ts';
import { DelayedTask } from '../base/delayed-task.ts';
import { type GestureEvent, makeTappable } from '../base/gestures.ts';
import { type Markup, type MarkupValue, markup, setContent } from '../base/markup.ts';
import type { AnyRecord } from '../base/record.ts';
import type { Store } from '../base/store.ts';
import { ListRows, type RowGroup } from './list-rows.ts';
import { type SelectionConfig, type SelectionEvents, SelectionModel } from './selection-model.ts';

export interface RecordViewEvents<R extends AnyRecord = AnyRecord>
  extends ComponentEvents,
    Omit<SelectionEvents<R>, 'beforeselect'> {
  /** A veto ends the tap here. */
  beforeitemtap: [view: RecordView<R>, index: number, row: HTMLElement, event: GestureEvent];
  /** From the view at a tap, then from its selection model. */
  beforeselect: [source: RecordView<R> | SelectionModel<R>, record: R, event?: GestureEvent];
  /** The index is the record's place in the store. With a name, a button of the row was tapped. */
  itemtap: [view: RecordView<R>, index: number, row: HTMLElement, event: GestureEvent, button?: string];
  containertap: [view: RecordView<R>, event: GestureEvent];
  /** All rows have been drawn anew, or rows were added. */
  refresh: [view: RecordView<R>];
}

const SELECTION_EVENTS = ['beforeselect', 'beforedeselect', 'select', 'deselect', 'selectionchange'] as const;
const NOT_SELECTABLE = '.ux-standard-list-not-selectable';
/** Lets the eye see what was tapped before the screen changes. */
const TAP_DELAY = 50;

/** Shows the records of a store, one row each, and tells which row was tapped. */
export class RecordView<R extends AnyRecord = AnyRecord> extends Container {
  declare readonly Events: RecordViewEvents<R>;
  store!: Store<R>;
  /** The content of a row. */
  itemTpl!: (data: R['data'], record: R) => Markup;
  itemCls = '';
  /** Markup stands as it is, a text below the mark for an empty list. */
  emptyText: MarkupValue = '';
  /** The empty text waits until the store has been filled once. */
  deferEmptyText = true;

  /** Each tap adds a row to the selection or takes it out. */
  simpleSelect = false;
  multiSelect = false;
  singleSelect = false;
  allowDeselect = false;
  disableSelection = false;
  selModel: SelectionConfig = {};
  selectedItemCls = 'selected';
  lockedItemCls = 'x-item-locked';
  pressedCls = 'x-item-pressed';
  /** Milliseconds before a touched row looks pressed; true is 100. */
  pressedDelay: number | boolean = true;
  /** Of a list with more rows, only those near the visible part are drawn. */
  drawAllUpTo = Number.POSITIVE_INFINITY;

  protected rows!: ListRows;
  /** The records as they are shown: group by group. */
  private shown: readonly R[] = [];
  private groups: readonly RowGroup[] = [];
  private places?: Map<R, number>;
  private selection?: SelectionModel<R>;
  private pressed?: HTMLElement;
  private readonly pressing = new DelayedTask();
  private emptyEl?: HTMLElement;
  private activeRecord?: R;

  protected override initComponent(): void {
    super.initComponent();
    const parent = this.createItemsEl();
    const el = document.createElement('div');
    el.className = 'x-list-rows';
    el.setAttribute('role', 'grid');
    if (this.ariaLabel) el.ariaLabel = this.ariaLabel;
    if (this.canSelect() && (this.simpleSelect || this.multiSelect)) el.ariaMultiSelectable = 'true';
    parent.append(el);
    this.rows = new ListRows(el, {
      drawRow: (index, group) => this.drawRow(index, group),
      onDraw: (rows) => this.onRowsDrawn(rows),
      onMove: (distance) => this.onRowsMoved(distance),
      headerCls: this.getHeaderCls(),
      drawAllUpTo: this.drawAllUpTo,
    });
    this.listenToTaps(parent);
    this.listenToKeys(el);
    this.own(() => this.pressing.cancel());
    this.bindStore(this.store);
    this.updateRows(0);
  }

  /** The element that holds the rows. */
  protected createItemsEl(): HTMLElement {
    return this.el;
  }

  protected getHeaderCls(): string {
    return '';
  }

  private bindStore(store: Store<R>): void {
    this.listenTo(store, 'datachanged', () => this.onDataChanged());
    this.listenTo(store, 'update', (_store, record) => this.redrawRecord(record as R));
  }

  private onDataChanged(): void {
    this.deferEmptyText = false;
    const before = this.shown;
    this.selection?.clearSelections((record) => !this.store.has(record));
    const isLonger = this.store.getCount() > before.length && before.length > 0;
    this.updateRows(isLonger ? before.length : 0);
  }

  // ------------------------------------------------------------------------------------------------------ rows

  /** Draws everything anew. */
  refresh(): void {
    this.updateRows(0);
  }

  /** Reads the store again. Rows that `kept` counts stay as they are if they are still the same ones. */
  private updateRows(kept: number): void {
    const { shown, groups } = this;
    this.readStore();
    const isKept =
      kept > 0 &&
      shown.every((record, index) => record === this.shown[index]) &&
      groups.every(({ heading, start }, index) => isSameHeading({ heading, start }, this.groups[index]));
    this.places = undefined;
    this.beforeRefresh();
    this.rows.el.setAttribute('aria-rowcount', String(this.shown.length));
    this.rows.reset(this.shown.length, this.groups, isKept ? kept : 0);
    this.showEmptyText(this.shown.length === 0 && !this.deferEmptyText);
    this.showRows();
    this.afterRefresh();
    this.fireEvent('refresh', this);
  }

  private readStore(): void {
    if (!this.isGrouped()) {
      this.shown = this.store.records;
      this.groups = [];
      return;
    }
    const groups = this.store.getGroups();
    this.shown = groups.flatMap(({ children }) => children);
    let start = 0;
    this.groups = groups.map(({ id, name, children }) => {
      const group = { id: id ?? toGroupId(String(name)), heading: name, start, end: start + children.length };
      start = group.end;
      return group;
    });
  }

  protected isGrouped(): boolean {
    return false;
  }

  protected beforeRefresh(): void {}

  protected afterRefresh(): void {}

  /** Sees to it that the rows stand which can be seen. */
  protected showRows(): void {
    this.rows.show(0, 0);
  }

  protected onRowsMoved(_distance: number): void {}

  private showEmptyText(visible: boolean): void {
    this.emptyEl?.remove();
    this.emptyEl = undefined;
    if (!visible || !this.emptyText) return;
    this.emptyEl = document.createElement('div');
    this.emptyEl.className = typeof this.emptyText === 'string' ? 'emptyTextInList' : '';
    setContent(this.emptyEl, this.emptyText);
    this.rows.el.after(this.emptyEl);
  }

  private drawRow(index: number, group?: RowGroup): Markup {
    const record = this.shown[index] as R;
    this.prepareRecord(record);
    const classes = [this.itemCls, this.isSelected(record) && this.selectedItemCls];
    if (this.selection?.isItemLocked(record)) classes.push(this.lockedItemCls);
    if ((index - (group?.start ?? 0)) % 2 === 0) classes.push('odd');
    if (index === (group?.end ?? this.shown.length) - 1) classes.push('noBorder');
    const cls = classes.filter(Boolean).join(' ');
    const selected = this.canSelect() && markup` aria-selected="${String(this.isSelected(record))}"`;
    return markup`<div class="x-list-item ${cls}" role="row" tabindex="-1" aria-rowindex="${index + 1}"${selected}><div class="x-list-item-body" role="gridcell">${this.itemTpl(record.data, record)}</div></div>`;
  }

  protected prepareRecord(_record: R): void {}

  protected onRowsDrawn(rows: readonly HTMLElement[]): void {
    for (const row of rows) {
      for (const button of row.getElementsByClassName('ux-list-button')) makeTappable(button as HTMLElement);
    }
  }

  private redrawRecord(record: R): void {
    this.rows.redrawRow(this.getPlace(record));
  }

  private getPlace(record: R): number {
    this.places ??= new Map(this.shown.map((entry, index) => [entry, index]));
    return this.places.get(record) ?? -1;
  }

  /** The row of a record, or of a place in the store. */
  getNode(target: R | number): HTMLElement | undefined {
    const record = typeof target === 'number' ? this.store.getAt(target) : target;
    return record && this.rows.getRow(this.getPlace(record));
  }

  /** The record of a row, or of any element in it. */
  getRecord(element: Element): R | undefined {
    return this.shown[Number(element.closest('.x-list-item')?.getAttribute('aria-rowindex')) - 1];
  }

  // ------------------------------------------------------------------------------------------------- selection

  getSelectionModel(): SelectionModel<R> {
    if (!this.selection) {
      const mode = this.simpleSelect ? 'SIMPLE' : this.multiSelect ? 'MULTI' : 'SINGLE';
      const { allowDeselect } = this;
      this.selection = new SelectionModel<R>(this, { mode, allowDeselect, ...this.selModel });
      this.selection.setLocked(this.disableSelection);
      for (const name of SELECTION_EVENTS) {
        this.selection.addListener(name, (...args: unknown[]) => this.fireEvent(name, ...args));
      }
    }
    return this.selection;
  }

  getSelectedRecords(): R[] {
    return this.selection?.getSelectedRecords() ?? [];
  }

  getSelectionCount(): number {
    return this.selection?.getCount() ?? 0;
  }

  lock(records: R | readonly R[], keepExisting = false, suppressEvents = false): void {
    this.getSelectionModel().lock(records, keepExisting, suppressEvents);
  }

  unlock(records: R | readonly R[] | number, suppressEvents = false): void {
    const locked = typeof records === 'number' ? this.store.getAt(records) : records;
    if (locked) this.getSelectionModel().unlock(locked, suppressEvents);
  }

  onItemLock(record: R): void {
    this.findNode(record)?.classList.add(this.lockedItemCls);
  }

  onItemUnlock(record: R): void {
    this.findNode(record)?.classList.remove(this.lockedItemCls);
  }

  /** The selection model says something else of a record than before. */
  onItemChange(record: R): void {
    const row = this.findNode(record);
    if (row) this.markSelected(row, record);
  }

  private findNode(record: R): HTMLElement | undefined {
    return this.rows.findRow(this.getPlace(record));
  }

  private markSelected(row: HTMLElement, record?: R): void {
    const isSelected = record !== undefined && this.isSelected(record);
    if (this.selectedItemCls) row.classList.toggle(this.selectedItemCls, isSelected);
    row.setAttribute('aria-selected', String(isSelected));
  }

  private isSelected(record: R): boolean {
    return this.selection?.isSelected(record) ?? false;
  }

  /** Whether a tap on a row selects it. */
  protected selectsByTap(): boolean {
    return false;
  }

  private canSelect(): boolean {
    return this.selectsByTap() && !this.disableSelection;
  }

  // ------------------------------------------------------------------------------------------------------ taps

  private listenToTaps(el: HTMLElement): void {
    this.listen(el, 'tapstart', (event) => this.onTapStart(event));
    this.listen(el, 'tapcancel', () => this.release());
    this.listen(el, 'fingerup', () => this.release());
    this.listen(el, 'singletap', (event) => this.onTap(event));
  }

  /** The button of a row at or around an element. */
  getListButton(element: Element): HTMLElement | undefined {
    return element.closest<HTMLElement>('.ux-list-button') ?? undefined;
  }

  private getRow(element: Element): HTMLElement | undefined {
    const row = element.closest<HTMLElement>('.x-list-item');
    return row && this.rows.el.contains(row) ? row : undefined;
  }

  private onTapStart({ target }: GestureEvent): void {
    this.release();
    const button = this.getListButton(target as Element);
    if (button) {
      this.press(button, 'hit');
      return;
    }
    const row = this.getRow(target as Element);
    if (!row || isNotSelectable(row) || !this.canPress()) return;
    const delay = this.pressedDelay === true ? 100 : Number(this.pressedDelay);
    if (delay) this.pressing.delay(delay, () => this.press(row, this.pressedCls));
    else this.press(row, this.pressedCls);
  }

  protected canPress(): boolean {
    return true;
  }

  private press(el: HTMLElement, cls: string): void {
    this.pressed = el;
    if (cls) el.classList.add(cls);
  }

  /** Nothing looks pressed any more; what is selected still does, also where both looks are the same. */
  protected release(): void {
    this.pressing.cancel();
    const { pressed } = this;
    this.pressed = undefined;
    if (!pressed) return;
    pressed.classList.remove('hit');
    if (this.pressedCls) pressed.classList.remove(this.pressedCls);
    const record = this.getRecord(pressed);
    if (record && this.isSelected(record)) pressed.classList.add(this.selectedItemCls);
  }

  private onTap(event: GestureEvent): void {
    const target = event.target as Element;
    // A link in a text is followed.
    if (target.closest('a[href]')) return;
    const button = this.getListButton(target);
    const name = button?.getAttribute('name') ?? undefined;
    event.preventDefault();
    this.release();
    if (this.interceptTap(event, button, name)) {
      event.stopPropagation();
      return;
    }
    const row = this.getRow(target);
    const record = row && this.getRecord(row);
    if (!record) {
      this.later(TAP_DELAY, () => this.fireEvent('containertap', this, event));
      return;
    }
    const index = this.store.indexOf(record);
    if (!this.fireEvent('beforeitemtap', this, index, row, event)) return;
    if (!this.fireEvent('beforeselect', this, record, event)) return;
    const isSelectable = !isNotSelectable(row);
    if (isSelectable && !name && this.selectsByTap()) this.getSelectionModel().toggle(record);
    this.later(TAP_DELAY, () => {
      // The list may have changed since; what was tapped is the record.
      const node = this.getNode(record);
      if (!node || !this.onItemTap(node, event)) return;
      if (name) this.onButtonTap(record, name, event);
      else if (isSelectable) this.fireEvent('itemtap', this, this.store.indexOf(record), node, event);
    });
  }

  /** Whether the tap had another meaning than a row. */
  protected interceptTap(_event: GestureEvent, button?: HTMLElement, name?: string): boolean {
    return button !== undefined && name === undefined;
  }

  /** Answers whether the tap is to be reported. */
  protected onItemTap(_row: HTMLElement, _event: GestureEvent): boolean {
    return true;
  }

  protected onButtonTap(record: R, name: string, event: GestureEvent): void {
    this.fireEvent('itemtap', this, this.store.indexOf(record), this.getNode(record), event, name);
  }

  // ------------------------------------------------------------------------------------------------------ keys

  /** Tab reaches the list as a whole; within it the arrows go from row to row. */
  private listenToKeys(el: HTMLElement): void {
    el.tabIndex = 0;
    this.listen(el, 'focusin', ({ target }) => {
      if (target === el) {
        this.focusRow(this.activeRecord ? Math.max(0, this.getPlace(this.activeRecord)) : this.getFirstVisible());
        return;
      }
      el.tabIndex = -1;
      this.activeRecord = this.getRecord(target as Element);
    });
    this.listen(el, 'focusout', ({ relatedTarget }) => {
      if (!el.contains(relatedTarget as Node | null)) el.tabIndex = 0;
    });
    this.listen(el, 'keydown', (event) => this.onKeyDown(event));
  }

  protected getFirstVisible(): number {
    return 0;
  }

  protected onKeyDown(event: KeyboardEvent): void {
    const row = event.target as Element;
    if (!row.matches('.x-list-item') || event.altKey || event.ctrlKey || event.metaKey) return;
    const index = Number(row.getAttribute('aria-rowindex')) - 1;
    const last = this.shown.length - 1;
    const next = { ArrowUp: index - 1, ArrowDown: index + 1, Home: 0, End: last }[event.key];
    if (next === undefined || next < 0 || next > last) return;
    event.preventDefault();
    this.focusRow(next);
  }

  private focusRow(index: number): void {
    const row = this.rows.getRow(index);
    if (!row) return;
    this.revealRow(row);
    row.focus({ preventScroll: true });
  }

  protected revealRow(row: HTMLElement): void {
    row.scrollIntoView({ block: 'nearest' });
  }
}

function isNotSelectable(row: HTMLElement): boolean {
  return row.matches(NOT_SELECTABLE) || row.querySelector(NOT_SELECTABLE) !== null;
}

function toGroupId(heading: string): string {
  return heading.toLowerCase().replaceAll(' ', '-');
}

type Heading = Pick<RowGroup, 'heading' | 'start'>;

function isSameHeading(first: Heading, second: Heading | undefined): boolean {
  return String(first.heading) === String(second?.heading) && first.start === second?.start;
}
