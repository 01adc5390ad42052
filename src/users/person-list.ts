import type { Code } from '../base/code.ts';
import { type Markup, markup } from '../base/markup.ts';
import { Store } from '../base/store.ts';
import { text } from '../core/texts.ts';
import { ModelGeneric, type SwipeButton } from '../model/list-records.ts';
import { List } from '../toolkit/list.ts';

/** A person in a list, or a group of people, or an item that people are invited to. */
export interface PersonRow {
  userGroupCode?: string;
  itemCode?: Code;
  /** Address of the picture; groups have none. */
  image?: string;
  info?: string;
  /** The heading that the row stands under; `sorter` orders the headings. */
  group: string;
  /** How far away the item is. */
  distance?: string;
  /** A button at the right end: what the list reports, and its text. */
  button?: { name: string; text: string };
  swipeConfig?: SwipeButton[];
}

export type PersonRecord = ModelGeneric<PersonRow>;

/** What a screen gives for each row. */
export type PersonInput = PersonRow & { userCode?: unknown; name: string; picture?: string | null; sorter: string };

/** Lists people by name under their headings, and finds them by a part of the name. */
export class PersonList extends List<PersonRecord> {
  override cls = 'ux-list ux-standard-list ux-standard-list-small ux-noSelectionBackground';
  override grouped = true;
  override removeFocusOnScroll = true;
  override hasSearchField = true;
  override emptyText = text('no.users.found');
  override deferEmptyText = false;
  /** Choosing: each row has a box. */
  override multiSelect = false;
  /** Rows that lead on have an arrow. */
  leadsOn: (row: PersonRecord['data']) => boolean = () => false;
  searched = '';
  onSearch?: (searched: string) => void;

  protected override initComponent(): void {
    this.store = Store.create<Store<PersonRecord>>({
      model: ModelGeneric,
      sorters: [{ property: 'sorter' }, { property: 'sortName' }],
      filters: [({ data }) => matches(data.name, this.searched)],
      getGroupString: ({ data }) => data.group,
    });
    this.searchFieldConfig = {
      searchBarFixed: true,
      fireOnChange: true,
      value: this.searched,
      onInputFunction: (searched) => this.findPeople(searched),
    };
    this.itemTpl = (data) =>
      drawPerson(data as PersonRecord['data'], this.multiSelect, this.leadsOn(data as PersonRecord['data']));
    super.initComponent();
  }

  load(rows: readonly PersonInput[]): void {
    this.store.loadRecords(rows.map((row) => ({ ...row, sortName: row.name.toLocaleUpperCase() })));
  }

  private findPeople(searched: string): void {
    this.searched = searched;
    this.onSearch?.(searched);
    this.store.filterBy(...this.store.filters);
  }
}

function matches(name: string, searched: string): boolean {
  return name.toLocaleLowerCase().includes(searched.trim().toLocaleLowerCase());
}

function drawPerson(data: PersonRecord['data'], hasBox: boolean, hasNarrow: boolean): Markup {
  const { name, image, info, itemCode, distance, button, swipeConfig } = data;
  return markup`<div class="ux-standard-list-item-wrapper">${hasBox && markup`<span class="selectBox"></span>`}${
    image &&
    markup`<div class="ux-standard-list-picture ${!itemCode && 'user'}"><img src="${image}" alt="" loading="lazy"></div>`
  }<div class="ux-standard-list-content"><div class="ux-standard-list-line"><div class="ux-standard-list-title">${name}</div>${
    distance && markup`<div class="ux-standard-list-time">${distance}</div>`
  }</div>${
    info && markup`<div class="ux-standard-list-line"><div class="ux-standard-list-text">${info}</div></div>`
  }</div>${
    button &&
    markup`<button type="button" class="ux-list-button kv-button kv-button-confirm" name="${button.name}">${button.text}</button>`
  }${swipeConfig?.length && markup`<div class="ux-list-button ux-list-button-swipeIndicator"></div>`}${
    hasNarrow && markup`<div class="option_narrow"></div>`
  }</div>`;
}
