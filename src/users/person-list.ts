/*
 * Shows people, and rows for items, in a list with a search field, fed from a store that may be
 * shared with others. While the list is set up, the field takes one of two ways: without
 * `onSearch` each change of its text filters the store, with it the text goes to that function,
 * which decides what is shown. `load` puts rows into the store, and `drawPerson` turns the data of
 * a record into its markup.
 */
import { type Markup, markup } from '../base/markup.ts';
import { drawItemPicture, drawPersonPicture } from '../components/member-row.ts';
import { text } from '../core/texts.ts';
import type { PersonRow, ServerUserModel } from '../model/list-records.ts';
import { ServerUserStore } from '../model/list-stores.ts';
import { List } from '../toolkit/list.ts';

export type PersonRecord = ServerUserModel;

/** What a screen gives for each row. */
export type PersonInput = PersonRow & { userCode?: unknown; name: string; picture?: string | null; sorter: string };

/** Lists people by name under their headings, and finds them by a part of the name. */
export class PersonList extends List<PersonRecord> {
  override cls = 'ux-list ux-standard-list ux-standard-list-small ux-noSelectionBackground';
  override grouped = true;
  override removeFocusOnScroll = true;
  override hasSearchField = true;
  override emptyText: List['emptyText'] = text('no.users.found');
  override deferEmptyText = false;
  declare store: ServerUserStore;
  /** What searches in place of the list: on Enter, or by a button. */
  onSearch?: (searched: string) => void;

  protected override initComponent(): void {
    // A store that was handed in is kept, with its rows and its searched text; a list without one
    // gets its own.
    this.store ??= ServerUserStore.create();
    const { store, onSearch } = this;
    this.searchFieldConfig = {
      searchBarFixed: true,
      value: store.searched,
      fireOnChange: !onSearch,
      hasSearchButton: Boolean(onSearch),
      onInputFunction: onSearch ?? ((searched) => this.findPeople(searched)),
      onClearIconTap: () => this.onSearchFieldInput(),
      onClearIconTapFocus: !onSearch,
    };
    this.itemTpl = (data) => drawPerson(data as PersonRecord['data']);
    super.initComponent();
  }

  load(rows: readonly PersonInput[]): void {
    // A `sortName` that the row brings wins, because the row is spread last. Otherwise 'Anna' and
    // 'anna' both get 'ANNA', so that case makes no difference between them.
    const named = rows.map((row) => ({ sortName: row.name.toLocaleUpperCase(), ...row }));
    this.store.loadRecords(named);
  }

  private findPeople(searched: string): void {
    // The text goes into the store before the filter runs, which is given no text of its own.
    this.store.searched = searched;
    this.store.filterList();
  }
}

/**
 * A row with an `itemCode` gets an item's picture even without an image, while a person without
 * one gets none. A selectable row has a box to mark it, so the arrow that promises a next screen
 * is left to rows that are clickable and not selectable.
 */
function drawPerson(data: PersonRecord['data']): Markup {
  const { name, image, info, itemCode, distance, button, swipeConfig, selectable, clickable } = data;
  return markup`<div class="ux-standard-list-item-wrapper">${selectable && markup`<span class="selectBox"></span>`}${
    itemCode ? drawItemPicture(image, name) : image && drawPersonPicture(image)
  }<div class="ux-standard-list-content"><div class="ux-standard-list-line"><div class="ux-standard-list-title">${name}</div>${
    distance && markup`<div class="ux-standard-list-time">${distance}</div>`
  }</div>${
    info && markup`<div class="ux-standard-list-line"><div class="ux-standard-list-text">${info}</div></div>`
  }</div>${
    button &&
    markup`<button type="button" class="ux-list-button kv-button kv-button-confirm" name="${button.id}">${button.name}</button>`
  }${Boolean(swipeConfig?.length) && markup`<div class="ux-list-button ux-list-button-swipeIndicator"></div>`}${
    !selectable && clickable && markup`<div class="option_narrow"></div>`
  }</div>`;
}
