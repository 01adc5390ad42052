import { Store } from '../base/store.ts';
import { text } from '../core/texts.ts';
import {
  MessagesListModel,
  ModelContacts,
  ModelSearchedUsers,
  type RowOrder,
  ServerUserModel,
} from './list-records.ts';
import { PagedStore, type RowSource, type Rows } from './paged-store.ts';
import { PromotionListStore } from './promotion.ts';
import { getSearchHeading, SearchStore } from './search-store.ts';
import { ModelSearchedItems, SearchedItemsStore } from './searched-items.ts';
import { shareStore } from './shared-stores.ts';
import { UserGroupModel } from './user-group.ts';

const ENTRIES_PER_PAGE = 25;

const HEADINGS: Record<string, string> = {
  item: 'items',
  chat: 'item.button.chat',
  note: 'item.button.notes',
  notechat: 'item.button.notes',
  cost: 'item.costs.title',
  movement: 'item.edit.location',
  booking: 'item.edit.bookings',
  user: 'alert.contacts.notAvailable.title',
  available: 'available',
  notAvailable: 'notAvailable',
};

/** The heading of rows of several kinds in one list; rows of no kind have none. */
function getKindHeading({ group }: RowOrder): string {
  const key = group?.id && Object.hasOwn(HEADINGS, group.id) ? HEADINGS[group.id] : undefined;
  return key ? text(key) : '';
}

/** Rows in their order, each made only when the list gets to it: a search may find thousands. */
export type RowsToCome = Iterator<object, void, void>;

class MessagesListStore extends PagedStore<MessagesListModel, RowSource, Rows<MessagesListModel> | RowsToCome> {
  override model = MessagesListModel;
  override sorters = [{ property: 'sorter', direction: 'DESC' as const }, { property: 'sorter2' }];
  override pageSize = ENTRIES_PER_PAGE;
  override filterOnLoad = false;
  private toCome?: RowsToCome;

  protected override readRows(source?: RowSource, rows?: Rows<MessagesListModel> | RowsToCome) {
    this.toCome = rows && 'next' in rows ? rows : undefined;
    return this.toCome ? [] : super.readRows(source, rows);
  }

  override getNextPage(all = false): MessagesListModel[] {
    // One more than is shown tells whether there is another page.
    while (this.toCome && this.rawData.size <= this.activePage * this.pageSize) {
      const { value } = this.toCome.next();
      if (value) this.rawData.addAll(this.toRecords([value]));
      else this.toCome = undefined;
    }
    return super.getNextPage(all);
  }

  override removeAll(silent = false): void {
    this.toCome = undefined;
    super.removeAll(silent);
  }

  override getGroupString({ data }: MessagesListModel): string {
    return getKindHeading(data);
  }

  /** Marks the heading with the colour of the kind. */
  override getGroupId({ data }: MessagesListModel): string | undefined {
    return data.group?.id === 'notechat' ? 'note' : data.group?.id;
  }
}

class SearchedUsersStore extends SearchStore<ModelSearchedUsers> {
  override model = ModelSearchedUsers;
  override mode = 'user' as const;

  override getGroupString(): string {
    return getSearchHeading(this.activeSearchValue, 'search.users.group.around');
  }
}

class SearchedUserProfileStore extends SearchStore<ModelSearchedItems> {
  override model = ModelSearchedItems;
  override sorters = [{ property: 'group', direction: 'DESC' as const }, { property: 'name' }];
  override takesMore = false;

  override getGroupString({ data }: ModelSearchedItems): string {
    return data.group ?? '';
  }
}

/** People, groups and items by name under their headings, and what was searched for among them. */
export class ServerUserStore extends Store<ServerUserModel> {
  override model = ServerUserModel;
  override sorters = [{ property: 'sorter' }, { property: 'sortName' }];
  override filterOnLoad = false;
  searched = '';
  /** Whom the service has found. */
  found: readonly object[] = [];

  override getGroupString({ data }: ServerUserModel): string {
    return data.group ?? '';
  }

  /** Shows the rows that the search finds; none of them while it is under way. */
  filterList(hidesAll = false): void {
    const searched = this.searched.trim().toLocaleLowerCase();
    this.filterBy(({ data: { name, filterValues = name, isServerSearchResult } }) => {
      if (hidesAll) return false;
      return isServerSearchResult || filterValues.toLocaleLowerCase().includes(searched);
    });
  }

  override removeAll(silent?: boolean): void {
    this.searched = '';
    this.found = [];
    super.removeAll(silent);
  }
}

class ContactsStore extends Store<ModelContacts> {
  override model = ModelContacts;
  override sorters = [{ property: 'sortAndGroupBy' }];
  override filterOnLoad = false;

  override getGroupString({ data }: ModelContacts): string {
    return data.sortAndGroupBy.charAt(0).toUpperCase();
  }
}

class UserGroupsStore extends PagedStore<UserGroupModel> {
  override model = UserGroupModel;
  override sorters = [{ property: 'sorter', direction: 'DESC' as const }];
  override pageSize = ENTRIES_PER_PAGE;
  override filterOnLoad = false;

  override getGroupString({ data }: UserGroupModel): string {
    return getKindHeading(data);
  }
}

/** The lists that several screens fill and show. */
export const stores = {
  /** The home list: items, and everything else that has a kind: search results, available items. */
  MessagesList: shareStore(MessagesListStore.create()),
  /** Conversations with single people. The home list may lie below them. */
  directChats: shareStore(MessagesListStore.create()),
  searchedItems: shareStore(SearchedItemsStore.create()),
  searchedWishes: shareStore(SearchedItemsStore.create({ mode: 'wish' })),
  /** What a person offers. */
  searchedUserProfile: shareStore(SearchedUserProfileStore.create()),
  searchedUsers: shareStore(SearchedUsersStore.create()),
  /** People to choose from. */
  ServerUser: shareStore(ServerUserStore.create()),
  contacts: shareStore(ContactsStore.create()),
  UserGroups: shareStore(UserGroupsStore.create()),
  promotionList: shareStore(PromotionListStore.create()),
};
