/*
 * Lets the user mark some of their items and invites one given person to them. The rows come from
 * the item tree, without the items that the person already belongs to, and the marked ones go out
 * together in a single request. Title, rows and request all depend on `viewConfig.userObject`, so
 * the screen can't be opened without it.
 */
import type { ViewConfig } from '../base/panel-lifecycle.ts';
import { lookup } from '../base/registry.ts';
import { registerView } from '../base/views.ts';
import { text } from '../core/texts.ts';
import type { User } from '../model/user.ts';
import { ChooserSheet } from './chooser-sheet.ts';
import type { PersonInput } from './person-list.ts';

declare module '../base/views.ts' {
  interface Views {
    panelItemList: ViewItemList;
  }
}

/** Chooses which of the user's items somebody is invited to. */
export class ViewItemList extends ChooserSheet {
  declare viewConfig: ViewConfig & { userObject: User };

  protected override getTitle() {
    return { top: this.viewConfig.userObject.name, bottom: text('user.profile.invite.title') };
  }

  protected override getListConfig(): ReturnType<ChooserSheet['getListConfig']> {
    return { emptyText: text('user.profile.invite.noItems'), hasSearchField: false };
  }

  /** Items that the person has already aren't offered. */
  protected override createRows(): PersonInput[] {
    // Codes are compared as strings, so 12 and '12' count as the same person.
    return lookup('TreeStore')
      .getMyItems()
      .filter((item) => !item.getUsers().some(({ userCode }) => String(userCode) === String(this.userCode)))
      .map((item) => ({
        itemCode: item.itemCode,
        name: item.name,
        info: item.info,
        image: item.getPicture(),
        group: text('items'),
        sorter: '13',
        selectable: true,
      }));
  }

  private get userCode() {
    return this.viewConfig.userObject.userCode;
  }

  /**
   * One person and several items, the reverse of `inviteToActiveItem`, which sends several people
   * for one item.
   */
  protected override onAction(): void {
    const items = this.list.getSelectedRecords().map(({ data }) => data.itemCode);
    this.send('itemUserData', { action: 'addItems', userCode: this.userCode, items: JSON.stringify(items) });
  }
}

registerView('panelItemList', ViewItemList);
