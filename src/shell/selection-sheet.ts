import '../toolkit/select-box.css';
import './selection-sheet.css';
import { Button } from '../base/button.ts';
import { type Code, sameCode } from '../base/code.ts';
import { Component } from '../base/component.ts';
import { makeTappable } from '../base/gestures.ts';
import { type Markup, type MarkupValue, markup } from '../base/markup.ts';
import type { ViewConfig } from '../base/panel-lifecycle.ts';
import { Store } from '../base/store.ts';
import { drawItemPicture, drawPersonPicture } from '../components/member-row.ts';
import { App } from '../core/app.ts';
import { text } from '../core/texts.ts';
import { getImageUrl, getUrl } from '../core/urls.ts';
import { sendEventTracking } from '../core/usage.ts';
import type { Item } from '../model/item.ts';
import { ModelGeneric } from '../model/list-records.ts';
import { createCloseButton } from '../toolkit/bar-button.ts';
import { List } from '../toolkit/list.ts';
import type { SearchFieldConfig } from '../toolkit/list-search.ts';
import type { SelectionModel } from '../toolkit/selection-model.ts';
import { Sheet } from '../toolkit/sheet.ts';
import { Toolbar } from '../toolkit/title-toolbar.ts';

/** A row to choose. With a `userCode` it shows that person's `picture`. */
export interface SelectionRow {
  id: number;
  title?: string;
  /** A second line, and a value at the right. */
  info?: MarkupValue;
  topRight?: MarkupValue;
  /** Where several rows are chosen, this one stays chosen. */
  fixed?: boolean;
  group?: string;
  /** A line below the row divides it from the others. */
  endsPart?: boolean;
}

export type SelectionRecord = ModelGeneric<SelectionRow>;

export interface SelectionOptions extends ViewConfig {
  title?: string;
  multiSelect?: boolean;
  /** Chosen from the start, and where several rows are chosen, for good. */
  fixedSelected?: Code[];
  /** The user of the client is one of those who can be chosen. */
  hasMe?: boolean;
  disabled?: boolean;
  /** Hears of the first choice and of every change: whoever opened the sheet can show in the rows what it means. */
  onListSelectionChanged?: (
    selection: SelectionModel<SelectionRecord>,
    sheet: SelectionSheet,
    initial: boolean,
  ) => void;
}

/** What those who can be chosen share. */
export type SharedItem = Pick<Item, 'name' | 'getPicture'>;

/** The list whose rows are chosen by tapping them. "Done" hands over what is chosen; the cross and the back button don't. */
export abstract class SelectionSheet extends Sheet {
  override layout = 'fit' as const;
  override keepsFocus = true;
  override viewConfig: SelectionOptions = {};
  declare list: List<SelectionRecord>;
  private allRow?: Component;

  protected abstract createRows(): SelectionRow[];
  /** The ids that are chosen at first, besides those that stay chosen. */
  protected abstract getFirstChoice(): Code[];
  protected abstract handOver(chosen: SelectionRecord[], isAll: boolean): void;

  protected override initComponent(): void {
    super.initComponent();
    const done = Button.create({ text: text('finish'), ui: 'confirm', handler: () => this.onAccept() });
    this.addDocked(
      Toolbar.create({
        left: [createCloseButton(() => this.hide())],
        right: [done],
        titleBottom: this.viewConfig.title,
      }),
    );
    // The next question has other rows.
    this.addListener('hide', () => this.destroy());
  }

  override initComponentContent(): void {
    const { multiSelect = false } = this.viewConfig;
    const store = Store.create<Store<SelectionRecord>>({
      model: ModelGeneric,
      sorters: [{ property: 'sorter' }],
      filterOnLoad: false,
      getGroupString: ({ data }) => data.group ?? '',
    });
    store.loadRecords(this.createRows());
    this.list = List.create<List<SelectionRecord>>({
      cls: 'ux-list ux-standard-list ux-standard-list-small ux-noSelectionBackground',
      store,
      multiSelect,
      simpleSelect: multiSelect,
      pressedCls: '',
      itemTpl: drawRow,
      ...this.getListConfig(),
      listeners: {
        beforedeselect: (_selection, { data }) => !(multiSelect && data.fixed),
        selectionchange: () => this.onSelectionChange(),
      },
    });
    this.add(this.list);
    sendEventTracking({ page: 'sheetUsers' });
    super.initComponentContent();
  }

  protected getListConfig(): {
    grouped?: boolean;
    hasSearchField?: boolean;
    searchFieldConfig?: SearchFieldConfig;
    topElement?: Component[];
    topElementFixed?: Component[];
  } {
    return {};
  }

  override onViewReady(): void {
    this.selectFirstChoice();
    this.onSelectionChange(true);
    super.onViewReady();
  }

  protected selectFirstChoice(): void {
    const selection = this.list.getSelectionModel();
    selection.setLocked(false);
    const { fixedSelected = [], disabled = false } = this.viewConfig;
    for (const code of [...this.getFirstChoice(), ...fixedSelected.filter((code) => this.isChoosable(code))]) {
      const record = this.list.store.findRecord('id', Number(code));
      if (record) selection.select([record], true, true);
    }
    selection.setLocked(disabled);
  }

  protected isChoosable(userCode: Code): boolean {
    return this.viewConfig.hasMe === true || !sameCode(userCode, App.config.myUserCode);
  }

  protected onSelectionChange(initial = false): void {
    this.allRow?.el.classList.toggle('selected', this.isAllSelected());
    this.allRow?.el.setAttribute('aria-checked', String(this.isAllSelected()));
    this.viewConfig.onListSelectionChanged?.(this.list.getSelectionModel(), this, initial);
  }

  private isAllSelected(): boolean {
    return this.list.getSelectionCount() === this.list.store.getCount();
  }

  /** The row that chooses all others, with the picture of the item that they share. */
  protected createAllRow(item?: SharedItem): Component {
    const row = Component.create({ cls: 'selectAll', html: drawAllRow(item) });
    makeTappable(row.el, 'checkbox');
    row.listen(row.el, 'tap', (event) => {
      event.stopEvent();
      this.toggleAll();
    });
    this.allRow = row;
    return row;
  }

  private toggleAll(): void {
    const selection = this.list.getSelectionModel();
    const { records } = this.list.store;
    if (this.isAllSelected()) {
      selection.doDeselect(
        records.filter(({ data }) => !data.fixed),
        true,
      );
    } else {
      selection.select(records, true, true);
    }
    this.onSelectionChange();
  }

  private onAccept(): void {
    if (this.hidden) return;
    // The rows stand only when the sheet has arrived.
    if (this.list) this.handOver(this.list.getSelectedRecords(), this.isAllSelected());
    this.hide();
  }
}

function drawRow({ title, info, topRight, fixed, userCode, picture, endsPart }: SelectionRecord['data']): Markup {
  const image = picture ? getUrl(`kvi/user/small/${encodeURIComponent(picture)}`) : getImageUrl('individual.png');
  return markup`<div class="ux-standard-list-item-wrapper ${!userCode && 'noPicture'} ${endsPart && 'endsPart'}"><span class="selectBox ${fixed && 'fixed'}"></span>${
    userCode && drawPersonPicture(image)
  }<div class="ux-standard-list-content"><div class="ux-standard-list-line"><div class="ux-standard-list-title">${title}</div>${
    topRight && markup`<div class="ux-standard-list-value">${topRight}</div>`
  }</div>${
    info && markup`<div class="ux-standard-list-line"><div class="ux-standard-list-text">${info}</div></div>`
  }</div></div>`;
}

function drawAllRow(item?: SharedItem): Markup {
  return markup`<div class="ux-standard-list-item-wrapper"><span class="selectBox"></span>${drawItemPicture(
    item?.getPicture(),
    item?.name,
  )}<div class="ux-standard-list-content"><div class="ux-standard-list-line"><div class="ux-standard-list-title">${text('all')}</div></div></div></div>`;
}
