import { register } from '../base/registry.ts';
import { openView } from '../base/views.ts';
import type { Item } from '../model/item.ts';
import type { HistoryEntry } from '../shell/view-request.ts';
import { ItemUsers } from './item-users.ts';

declare module '../base/registry.ts' {
  interface Controllers {
    itemUsers: typeof itemUsers;
  }
}

interface ItemUsersRequest {
  item: Item;
  /** The user acts as an administrator of the item. */
  admin: boolean;
  /** People are to be invited at once. */
  autoAdd?: boolean;
  /** Where the way back leads. */
  history?: HistoryEntry;
}

const itemUsers = {
  /** Shows who shares an item. */
  showItemUsers({ item, admin, autoAdd, history }: ItemUsersRequest): void {
    openView('panelViewServerUserInvite', new ItemUsers(item, admin).getConfig(autoAdd), {
      showRendered: false,
      history: history ?? false,
    });
  },
};

register('itemUsers', itemUsers);
