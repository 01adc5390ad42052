/*
 * Keeps two independent sets of records, the chosen ones and the locked ones, and reports changes
 * to the view and to listeners. Taps come in through `toggle`, which respects locked rows and then
 * uses the same `doSelect` and `doDeselect` as calls by code. Those ask for permission first, then
 * change the set, tell the view, and fire one `selectionchange` at the end. Suppressing events
 * silences the listeners but not the view.
 */
import { Observable } from '../base/observable.ts';
import type { AnyRecord } from '../base/record.ts';

/** One record at a time; or several, where each tap adds a record or takes it out. */
export type SelectionMode = 'SINGLE' | 'SIMPLE' | 'MULTI';

export interface SelectionEvents<R extends AnyRecord = AnyRecord> {
  /**
   * A listener refuses by making `fireEvent` answer false; one refused record stops the whole
   * call.
   */
  beforeselect: [model: SelectionModel<R>, record: R];
  beforedeselect: [model: SelectionModel<R>, record: R];
  select: [model: SelectionModel<R>, record: R];
  deselect: [model: SelectionModel<R>, record: R];
  /**
   * Carries the whole selection, not the difference. It also fires when locks change, with the
   * same records as before.
   */
  selectionchange: [model: SelectionModel<R>, records: R[]];
  itemlock: [model: SelectionModel<R>, record: R];
  itemunlock: [model: SelectionModel<R>, record: R];
}

export interface SelectionConfig {
  mode?: SelectionMode;
  /** A tap on the only chosen row takes it out. */
  allowDeselect?: boolean;
}

/** Shows what the model says of a record. */
interface SelectionView<R extends AnyRecord> {
  onItemChange(record: R): void;
  onItemLock(record: R): void;
  onItemUnlock(record: R): void;
}

/** Which rows of a view are chosen, and which ones the user can't choose. */
export class SelectionModel<R extends AnyRecord = AnyRecord> extends Observable<SelectionEvents<R>> {
  /**
   * The code here only tells `SINGLE` from the rest, so `SIMPLE` and `MULTI` act alike.
   */
  mode: SelectionMode;
  allowDeselect: boolean;
  /** Nothing can be selected or deselected. */
  locked = false;
  /**
   * The last record of the latest `doSelect` that went through. Once that record is dropped this
   * is undefined; it doesn't fall back to another chosen one.
   */
  lastSelected?: R;
  /** Rows whose selection taps don't change. */
  readonly lockedItems = new Set<R>();
  lastLocked?: R;
  /**
   * Records are compared by identity. One that is dropped and chosen again moves to the end.
   */
  private readonly selected = new Set<R>();

  constructor(
    private readonly view: SelectionView<R>,
    { mode = 'SINGLE', allowDeselect = false }: SelectionConfig = {},
  ) {
    super();
    this.mode = mode;
    this.allowDeselect = allowDeselect;
  }

  /**
   * Leaves the present selection as it is and fires nothing.
   */
  setLocked(locked: boolean): void {
    this.locked = locked;
  }

  isSelected(record: R): boolean {
    return this.selected.has(record);
  }

  /** In the order in which they were chosen. */
  getSelectedRecords(): R[] {
    return [...this.selected];
  }

  getCount(): number {
    return this.selected.size;
  }

  /** What a tap on a row does. */
  toggle(record: R): void {
    // Only taps ask this; `doSelect` and `doDeselect` don't look at locked rows.
    if (this.isItemLocked(record)) return;
    const isSelected = this.isSelected(record);
    if (isSelected && (this.mode !== 'SINGLE' || this.allowDeselect)) this.doDeselect(record);
    else if (!isSelected) this.doSelect(record, this.mode !== 'SINGLE');
  }

  select(records: R | readonly R[], keepExisting = false, suppressEvents = false): void {
    this.doSelect(records, keepExisting, suppressEvents);
  }

  /** A record handed over by itself can refuse with `selectable` false; in a list it can't. */
  doSelect(records: R | readonly R[], keepExisting = false, suppressEvents = false): void {
    // Without `keepExisting`, records already chosen stay in the list, so that they aren't counted
    // as replaced below. With it they drop out, as there is nothing to do for them.
    let added = this.readRecords(records).filter((record) => !this.isSelected(record) || !keepExisting);
    if (this.mode === 'SINGLE') added = added.slice(0, 1);
    // An empty list ends here and leaves the selection alone; it doesn't clear it. Both questions,
    // this one and the one about dropped records, must come before the first change, so that a
    // refusal leaves nothing half done.
    if (added.length === 0 || this.isRefused('beforeselect', added, suppressEvents)) return;
    // In `SINGLE` mode the old record goes even with `keepExisting`. With `a` and `b` chosen in
    // `MULTI` mode, `doSelect([b, c])` gives `dropped` = `a` and `chosen` = `c`, while `b` stays
    // untouched.
    const replaced = keepExisting && this.mode !== 'SINGLE' ? [] : this.getSelectedRecords();
    const dropped = replaced.filter((record) => !added.includes(record));
    if (dropped.length > 0 && this.isRefused('beforedeselect', dropped, suppressEvents)) return;
    const chosen = added.filter((record) => !this.isSelected(record));
    this.drop(dropped, suppressEvents);
    for (const record of chosen) {
      this.selected.add(record);
      this.view.onItemChange(record);
      if (!suppressEvents) this.fireEvent('select', this, record);
    }
    // Set after `drop`, which may have cleared it, and also when the record was chosen before.
    this.lastSelected = added.at(-1);
    if (chosen.length + dropped.length > 0) this.announce(suppressEvents);
  }

  doDeselect(records: R | readonly R[], suppressEvents = false): void {
    const dropped = this.readRecords(records).filter((record) => this.isSelected(record));
    if (dropped.length === 0 || this.isRefused('beforedeselect', dropped, suppressEvents)) return;
    this.drop(dropped, suppressEvents);
    this.announce(suppressEvents);
  }

  deselectAll(suppressEvents = false): void {
    // Handing over a list also takes out records whose `selectable` is false, which by themselves
    // would be ignored.
    this.doDeselect(this.getSelectedRecords(), suppressEvents);
  }

  private readRecords(records: R | readonly R[]): readonly R[] {
    // The cast below is needed because `Array.isArray` doesn't rule out a readonly array for the
    // type checker.
    if (Array.isArray(records)) return records;
    const record = records as R;
    return record.data.selectable === false ? [] : [record];
  }

  private isRefused(event: 'beforeselect' | 'beforedeselect', records: readonly R[], suppressEvents: boolean): boolean {
    // A locked model refuses even silent calls. With events suppressed no listener is asked, so
    // none can refuse. `some` stops at the first refusal, and later records aren't asked about.
    return this.locked || (!suppressEvents && records.some((record) => !this.fireEvent(event, this, record)));
  }

  private drop(records: readonly R[], suppressEvents: boolean): void {
    for (const record of records) {
      // Removed before the view and the listeners hear of it, so `isSelected` already answers
      // false to them.
      this.selected.delete(record);
      if (record === this.lastSelected) this.lastSelected = undefined;
      this.view.onItemChange(record);
      if (!suppressEvents) this.fireEvent('deselect', this, record);
    }
  }

  private announce(suppressEvents: boolean): void {
    if (!suppressEvents) this.fireEvent('selectionchange', this, this.getSelectedRecords());
  }

  isItemLocked(record: R): boolean {
    return this.lockedItems.has(record);
  }

  /** Marks rows as locked. Calls by code still select them. */
  lock(records: R | readonly R[], keepExisting = false, suppressEvents = false): void {
    // The earlier locks go silently for listeners, though the view is told. A record that was
    // locked and is named again is therefore unlocked and locked anew, with another `itemlock`.
    if (!keepExisting) this.unlock([...this.lockedItems], true);
    const added = [records].flat().filter((record) => !this.isItemLocked(record as R)) as R[];
    for (const record of added) {
      this.lockedItems.add(record);
      this.lastLocked = record;
      this.onLockChange(record, true, suppressEvents);
    }
    if (added.length > 0) this.announce(suppressEvents);
  }

  unlock(records: R | readonly R[], suppressEvents = false): void {
    // `delete` answers true only for a record that was locked, so this removes and filters in one
    // step. All of them are out of the set before the first one is reported.
    const removed = ([records].flat() as R[]).filter((record) => this.lockedItems.delete(record));
    for (const record of removed) {
      if (record === this.lastLocked) this.lastLocked = undefined;
      this.onLockChange(record, false, suppressEvents);
    }
    if (removed.length > 0) this.announce(suppressEvents);
  }

  private onLockChange(record: R, locked: boolean, suppressEvents: boolean): void {
    if (locked) this.view.onItemLock(record);
    else this.view.onItemUnlock(record);
    if (!suppressEvents) this.fireEvent(locked ? 'itemlock' : 'itemunlock', this, record);
  }

  /** Forgets everything about these records, or about all, without a word. */
  clearSelections(isGone: (record: R) => boolean = () => true): void {
    // Joining both sets visits a record that is chosen and locked only once, and the copy lets the
    // loop delete from the originals. Neither `locked` nor a `beforedeselect` listener can hold
    // this back.
    const known = new Set([...this.selected, ...this.lockedItems]);
    for (const record of known) {
      if (!isGone(record)) continue;
      this.selected.delete(record);
      if (record === this.lastSelected) this.lastSelected = undefined;
      if (record === this.lastLocked) this.lastLocked = undefined;
      this.view.onItemChange(record);
      if (this.lockedItems.delete(record)) this.view.onItemUnlock(record);
    }
  }
}
