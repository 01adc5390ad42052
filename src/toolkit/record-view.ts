import { DelayedTask } from '../base/delayed-task.ts';
import type { GestureEvent } from '../base/gestures.ts';
import { isShortcut } from '../base/keyboard-taps.ts';
import type { AnyRecord } from '../base/record.ts';
import { registered } from '../base/registry.ts';
import { type SelectionConfig, type SelectionEvents, SelectionModel } from './selection-model.ts';
import { StoreView, type StoreViewEvents } from './store-view.ts';

export interface RecordViewEvents<R extends AnyRecord = AnyRecord>
  extends StoreViewEvents<R>,
    Omit<SelectionEvents<R>, 'beforeselect'> {
  /** A veto ends the tap here. */
  beforeitemtap: [view: RecordView<R>, index: number, row: HTMLElement, event: GestureEvent];
  /** From the view at a tap, then from its selection model. */
  beforeselect: [source: RecordView<R> | SelectionModel<R>, record: R, event?: GestureEvent];
  /** The index is the record's place in the store. With a name, a button of the row was tapped. */
  itemtap: [view: RecordView<R>, index: number, row: HTMLElement, event: GestureEvent, button?: string];
  containertap: [view: RecordView<R>, event: GestureEvent];
}

const SELECTION_EVENTS = ['beforeselect', 'beforedeselect', 'select', 'deselect', 'selectionchange'] as const;
const NOT_SELECTABLE = '.ux-standard-list-not-selectable';
/** Lets the eye see what was tapped before the screen changes. */
const TAP_DELAY = 50;

/** Rows that can be tapped, selected and reached by keyboard. */
export class RecordView<R extends AnyRecord = AnyRecord> extends StoreView<R> {
  declare readonly Events: RecordViewEvents<R>;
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
  /** By what a record is found again whose screen makes its records anew whenever something has happened. */
  codeOf?: (data: R['data']) => unknown;

  private selection?: SelectionModel<R>;
  private pressed?: HTMLElement;
  private readonly pressing = new DelayedTask();
  /** A finger lies on a row: what it is about to tap stays there. */
  private isHeld = false;
  private isOutdated = false;
  private activeRecord?: R;
  /** The place of the row that has the focus while the rows are drawn anew. */
  private focusedIndex = -1;

  protected override initComponent(): void {
    super.initComponent();
    const { el } = this.rows;
    if (this.canSelect() && (this.simpleSelect || this.multiSelect)) el.ariaMultiSelectable = 'true';
    this.listenToTaps(el.parentElement as HTMLElement);
    this.listenToKeys(el);
    this.own(() => this.pressing.cancel());
  }

  protected override onDataChanged(): void {
    this.isOutdated = this.isHeld;
    if (this.isHeld) return;
    this.deselectLost();
    super.onDataChanged();
  }

  private deselectLost(): void {
    this.selection?.clearSelections((record) => !this.store.has(record));
  }

  protected override onRecordChanged(record: R): void {
    if (this.isHeld) this.isOutdated = true;
    else super.onRecordChanged(record);
  }

  private letGo(): void {
    this.isHeld = false;
    if (!this.isOutdated) return;
    this.isOutdated = false;
    this.deselectLost();
    // Not only new rows: those that stay may look different.
    this.refresh();
  }

  private findAgain(record: R): R | undefined {
    const { store, codeOf } = this;
    if (store.indexOf(record) >= 0 || !codeOf) return record;
    const code = codeOf(record.data);
    return store.records.find(({ data }) => codeOf(data) === code);
  }

  /** The record of a row that was touched, as the store has it by now. */
  protected takeRecord(row: HTMLElement): R | undefined {
    const touched = this.getRecord(row);
    this.letGo();
    const record = touched && this.findAgain(touched);
    return record && this.store.indexOf(record) < 0 && row.isConnected ? this.getRecord(row) : record;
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

  protected override describeRecord(record: R): { cls: string; selected?: boolean } {
    const selected = this.isSelected(record);
    const marks = [selected && this.selectedItemCls, this.selection?.isItemLocked(record) && this.lockedItemCls];
    return { cls: marks.filter(Boolean).join(' '), selected: this.canSelect() ? selected : undefined };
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
    this.listen(el, 'tapcancel', () => {
      this.release();
      this.letGo();
    });
    this.listen(el, 'fingerup', () => {
      this.release();
      // The tap comes first.
      this.later(0, () => this.letGo());
    });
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
    this.isHeld = this.getRow(target as Element) !== undefined;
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
    const touched = this.getRow(target);
    const record = touched && this.takeRecord(touched);
    const row = record && this.getNode(record);
    if (!row) {
      this.later(TAP_DELAY, () => this.fireEvent('containertap', this, event));
      return;
    }
    const index = this.store.indexOf(record);
    if (!this.fireEvent('beforeitemtap', this, index, row, event)) return;
    if (!this.fireEvent('beforeselect', this, record, event)) return;
    const isSelectable = !isNotSelectable(row);
    if (isSelectable && !name && this.selectsByTap()) this.getSelectionModel().toggle(record);
    const viewport = registered('viewport');
    const shown = viewport?.getActiveView();
    const screen = shown?.el.contains(this.el) ? shown : undefined;
    this.later(TAP_DELAY, () => {
      // Another tap has led away meanwhile: the way back would stop at a screen that nobody has seen.
      if (screen && viewport?.getActiveView() !== screen) return;
      // The list may have changed since; what was tapped is the record.
      const tapped = this.findAgain(record);
      const node = tapped && this.getNode(tapped);
      if (!node || !this.onItemTap(node, event)) return;
      if (name) this.onButtonTap(tapped, name, event);
      else if (isSelectable) this.fireEvent('itemtap', this, this.store.indexOf(tapped), node, event);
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

  /** What "more" offers may be chosen long after the tap. */
  protected onButtonTap(tapped: R, name: string, event: GestureEvent): void {
    const record = this.findAgain(tapped);
    if (record) this.fireEvent('itemtap', this, this.store.indexOf(record), this.getNode(record), event, name);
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

  protected isInView(_row: HTMLElement): boolean {
    return true;
  }

  protected onKeyDown(event: KeyboardEvent): void {
    const row = event.target as HTMLElement;
    if (!row.matches('.x-list-item') || isShortcut(event)) return;
    const index = indexOfRow(row);
    const last = this.shown.length - 1;
    let next = { ArrowUp: index - 1, ArrowDown: index + 1, Home: 0, End: last }[event.key];
    if (next === undefined || next < 0 || next > last) return;
    event.preventDefault();
    // Whoever has turned the page goes on from there.
    if (event.key.startsWith('Arrow') && !this.isInView(row)) next = this.getFirstVisible();
    this.focusRow(next);
  }

  protected override beforeRefresh(): void {
    super.beforeRefresh();
    const { activeElement, body } = document;
    const row = activeElement && this.getRow(activeElement);
    if (row) this.focusedIndex = indexOfRow(row);
    else if (activeElement !== body) this.focusedIndex = -1;
  }

  /** The focus stays on its row, or in its place when the row is gone. */
  protected override afterRefresh(): void {
    super.afterRefresh();
    const { focusedIndex, activeRecord, rows, shown } = this;
    // A list is emptied before other rows come.
    if (shown.length === 0) return;
    this.focusedIndex = -1;
    if (focusedIndex < 0 || rows.el.contains(document.activeElement)) return;
    const place = activeRecord ? this.getPlace(activeRecord) : -1;
    rows.getRow(place < 0 ? Math.min(focusedIndex, shown.length - 1) : place)?.focus({ preventScroll: true });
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

function indexOfRow(row: HTMLElement): number {
  return Number(row.getAttribute('aria-rowindex')) - 1;
}

function isNotSelectable(row: HTMLElement): boolean {
  return row.matches(NOT_SELECTABLE) || row.querySelector(NOT_SELECTABLE) !== null;
}
