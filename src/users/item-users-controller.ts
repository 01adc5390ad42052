import { dispatch, register } from '../base/registry.ts';
import type { Item } from '../model/item.ts';
import type { HistoryEntry } from '../shell/view-request.ts';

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
    dispatch({
      controller: 'controllerViews',
      action: 'showView',
      view: 'panelViewServerUserInvite',
      config: { viewConfig: { itemObject: item, admin, autoAdd } },
      anim: { type: 'slide', direction: 'left' },
      showRendered: false,
      history,
    });
  },
};

register('itemUsers', itemUsers);
