import './glyphs.css';
import './list.css';
import './standard-row.css';
import { Button } from '../base/button.ts';
import type { ComponentEvents } from '../base/component.ts';
import { Container } from '../base/container.ts';
import { makeTappable } from '../base/gestures.ts';
import { type Markup, type MarkupValue, markup, setContent } from '../base/markup.ts';
import type { AnyRecord } from '../base/record.ts';
import type { Store } from '../base/store.ts';
import { ListRows, type RowGroup } from './list-rows.ts';

export interface StoreViewEvents<R extends AnyRecord = AnyRecord> extends ComponentEvents {
  /** All rows have been drawn anew, or rows were added. */
  refresh: [view: StoreView<R>];
}

/** Draws the records of a store, one row each, and follows their changes. */
export class StoreView<R extends AnyRecord = AnyRecord> extends Container {
  declare readonly Events: StoreViewEvents<R>;
  store!: Store<R>;
  /** The content of a row. */
  itemTpl!: (data: R['data'], record: R) => Markup;
  itemCls = '';
  /** Markup stands as it is, a text below the mark for an empty list. */
  emptyText: MarkupValue = '';
  /** The button of the title bar that fills the list: an empty list offers the same in words. */
  emptyAction?: Button;
  /** The empty text waits until the store has been filled once. */
  deferEmptyText = true;
  /** Of a list with more rows, only those near the visible part are drawn. */
  drawAllUpTo = Number.POSITIVE_INFINITY;

  protected rows!: ListRows;
  /** The records as they are shown: group by group. */
  protected shown: readonly R[] = [];
  private groups: readonly RowGroup[] = [];
  private places?: Map<R, number>;
  private emptyEl?: HTMLElement;
  private emptyButton?: Button;

  protected override initComponent(): void {
    super.initComponent();
    const el = document.createElement('div');
    el.className = 'x-list-rows';
    el.setAttribute('role', 'grid');
    if (this.ariaLabel) el.ariaLabel = this.ariaLabel;
    this.createItemsEl().append(el);
    this.rows = new ListRows(el, {
      drawRow: (index, group) => this.drawRow(index, group),
      onDraw: (rows) => this.onRowsDrawn(rows),
      onMove: (distance) => this.onRowsMoved(distance),
      headerCls: this.getHeaderCls(),
      drawAllUpTo: this.drawAllUpTo,
    });
    this.listenTo(this.store, 'datachanged', () => this.onDataChanged());
    this.listenTo(this.store, 'update', (_store, record) => this.onRecordChanged(record as R));
    this.updateRows(0);
  }

  /** The element that holds the rows. */
  protected createItemsEl(): HTMLElement {
    return this.el;
  }

  protected getHeaderCls(): string {
    return '';
  }

  protected onDataChanged(): void {
    this.deferEmptyText = false;
    const { length } = this.shown;
    this.updateRows(this.store.getCount() > length ? length : 0);
  }

  protected onRecordChanged(record: R): void {
    this.rows.redrawRow(this.getPlace(record));
  }

  /** Draws what looks different by now. */
  refresh(): void {
    this.updateRows(0);
  }

  /** What stands there from now on as long as there are no rows. */
  setEmptyText(emptyText: MarkupValue): void {
    this.emptyText = emptyText;
    this.deferEmptyText = false;
    this.refresh();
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
    this.emptyButton?.destroy();
    this.emptyButton = undefined;
    this.emptyEl = undefined;
    if (!visible || !this.emptyText) return;
    this.emptyEl = document.createElement('div');
    this.emptyEl.className = typeof this.emptyText === 'string' ? 'emptyTextInList' : '';
    setContent(this.emptyEl, this.emptyText);
    this.rows.el.after(this.emptyEl);
    this.offerAction(this.emptyEl);
  }

  protected override onDestroy(): void {
    super.onDestroy();
    this.emptyButton?.destroy();
  }

  private offerAction(emptyEl: HTMLElement): void {
    const { emptyAction } = this;
    if (!emptyAction || emptyAction.hidden) return;
    this.emptyButton = Button.create({
      text: emptyAction.ariaLabel,
      ui: 'plain',
      handler: (_button, event) => emptyAction.handler?.(emptyAction, event),
    });
    emptyEl.append(this.emptyButton.el);
  }

  private drawRow(index: number, group?: RowGroup): Markup {
    const record = this.shown[index] as R;
    this.prepareRecord(record);
    const { cls: marks, selected } = this.describeRecord(record);
    const classes = [this.itemCls, marks];
    if ((index - (group?.start ?? 0)) % 2 === 0) classes.push('odd');
    if (index === (group?.end ?? this.shown.length) - 1) classes.push('noBorder');
    const cls = classes.filter(Boolean).join(' ');
    const state = selected !== undefined && markup` aria-selected="${String(selected)}"`;
    return markup`<div class="x-list-item ${cls}" role="row" tabindex="-1" aria-rowindex="${index + 1}"${state}><div class="x-list-item-body" role="gridcell">${this.itemTpl(record.data, record)}</div></div>`;
  }

  protected prepareRecord(_record: R): void {}

  /** Classes of a record's row, and whether it is selected where rows can be. */
  protected describeRecord(_record: R): { cls: string; selected?: boolean } {
    return { cls: '' };
  }

  protected onRowsDrawn(rows: readonly HTMLElement[]): void {
    for (const row of rows) {
      for (const button of row.getElementsByClassName('ux-list-button')) makeTappable(button as HTMLElement);
    }
  }

  protected getPlace(record: R): number {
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
}

function toGroupId(heading: string): string {
  return heading.toLowerCase().replaceAll(' ', '-');
}

type Heading = Pick<RowGroup, 'heading' | 'start'>;

function isSameHeading(first: Heading, second: Heading | undefined): boolean {
  return String(first.heading) === String(second?.heading) && first.start === second?.start;
}
