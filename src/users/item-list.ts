/*
 * Shows several items, or the members of one, on a common screen for marking. With `selectable` in
 * its config the item list hands the marked codes to a callback; without it, a tap opens the
 * members of that item. The member list invites the marked people to the active item and then
 * leaves by way of the view history. Both screens turn their data into rows and pass them to
 * `showRows`, which creates `this.list`, so the list can't be used before that call.
 */
import type { ViewConfig } from '../base/panel-lifecycle.ts';
import { lookup } from '../base/registry.ts';
import { openView, registerView } from '../base/views.ts';
import { MarkAll } from '../components/mark-all.ts';
import { logInfo } from '../core/log.ts';
import { countText, text } from '../core/texts.ts';
import { sendEventTracking } from '../core/usage.ts';
import type { Item } from '../model/item.ts';
import type { ItemUser } from '../model/item-user.ts';
import { createBackButton } from '../toolkit/bar-button.ts';
import { Toolbar } from '../toolkit/title-toolbar.ts';
import { InvitationScreen } from './invitation-screen.ts';
import { type PersonInput, PersonList, type PersonRecord } from './person-list.ts';

declare module '../base/views.ts' {
  interface Views {
    panelItemList: ViewItemList;
    panelUserList: ViewIUserList;
  }
}

interface Titles extends ViewConfig {
  textTitle?: string;
  textSubTitle?: string;
}

interface Rows {
  kind: MarkAll['kind'];
  rows: PersonInput[];
  /** They are marked, all of them at first; otherwise they lead on. */
  isSelectable: boolean;
  emptyText: string;
}

/** Items or people to mark, with buttons for all and none above them. */
abstract class MarkingScreen extends InvitationScreen {
  override layout = 'fit' as const;
  /**
   * `declare` narrows the type without creating a field, which could otherwise reset a value set
   * by the base class.
   */
  declare viewConfig: Titles;
  declare list: PersonList;

  protected override initComponent(): void {
    super.initComponent();
    const { textTitle = '', textSubTitle = '' } = this.viewConfig;
    this.addDocked(
      Toolbar.create({
        left: [createBackButton(() => this.onBackAction())],
        titleTop: textTitle,
        titleBottom: textSubTitle,
      }),
    );
  }

  /**
   * Marks need both a selectable list and at least one row. An empty list therefore gets neither
   * the buttons for all and none nor the invite bar, and shows `emptyText` alone.
   */
  protected showRows({ kind, rows, isSelectable, emptyText }: Rows): void {
    const hasMarks = isSelectable && rows.length > 0;
    // Created before the list, which takes it as its top element; `follow` ties it to the list
    // once that exists.
    const markAll = hasMarks ? MarkAll.create({ kind }) : undefined;
    this.list = PersonList.create({
      grouped: false,
      hasSearchField: false,
      multiSelect: hasMarks,
      simpleSelect: hasMarks,
      disableSelection: !hasMarks,
      clearSelectionOnDeactivate: false,
      topElement: markAll ? [markAll] : [],
      emptyText,
    });
    this.add(this.list);
    // The rows must be in the list before `markAll` can mark them.
    this.list.load(rows);
    if (!markAll) return;
    this.addDocked(this.createInviteBar());
    // Has to listen before the first marks are set. The invite button starts disabled and changes
    // on `selectionchange`, so marks set earlier would leave it disabled until the user changed
    // one.
    this.countMarked(this.list);
    markAll.follow(this.list);
    markAll.markAll();
  }

  /** In the order of marking. */
  protected getMarked(): PersonRecord['data'][] {
    return this.list.getSelectedRecords().map(({ data }) => data);
  }
}

interface ItemListConfig extends Titles {
  items: readonly Item[];
  /** Items are marked; otherwise each leads to its members. */
  selectable?: {
    /** Gets the codes of the items. It ends the screen's busy state, and leaves it when all is done. */
    callback: (screen: ViewItemList, itemCodes: PersonRecord['data']['itemCode'][]) => void;
  };
}

/** Chooses some of several items. */
export class ViewItemList extends MarkingScreen {
  override listHighLightEvent = 'show' as const;
  declare viewConfig: ItemListConfig;

  protected override initComponent(): void {
    super.initComponent();
    sendEventTracking({ page: 'itemList' });
  }

  override initComponentContent(): void {
    const { items, selectable } = this.viewConfig;
    // The presence of `selectable` alone decides the mode. Rows stay clickable in both.
    const isSelectable = selectable !== undefined;
    const rows = items.map(
      (item): PersonInput => ({
        itemCode: item.itemCode,
        name: item.name,
        info: countText(item.getUsers(true).length, 'users.count.single', 'users.count.multi'),
        image: item.getPicture(),
        sorter: item.name,
        selectable: isSelectable,
        clickable: true,
      }),
    );
    this.showRows({ kind: 'items', rows, isSelectable, emptyText: text('user.profile.invite.noItems') });
    // Added in both modes; `onItemtapAction` itself ignores taps when items are marked.
    this.list.addListener('itemtap', (_list, index) => this.onItemtapAction(index));
    super.initComponentContent();
  }

  protected override onSelectionSuccess(): void {
    logInfo('onSelectionSuccess');
    // The busy state begins before the callback runs, so that a callback which finishes at once
    // can already end it.
    this.setInviting(true);
    this.viewConfig.selectable?.callback(
      this,
      this.getMarked().map(({ itemCode }) => itemCode),
    );
  }

  private onItemtapAction(index: number): void {
    const { textTitle, textSubTitle, items, selectable } = this.viewConfig;
    // The index counts rows as the list shows them, which can differ from the order of `items`.
    // Given Van and Boat, index 0 is Boat, so the item is found by its code instead.
    const itemCode = this.list.store.getAt(index)?.data.itemCode;
    const item = items.find((other) => other.itemCode === itemCode);
    // A tap on a list with marks changes the selection and opens nothing. An index without a
    // matching item is ignored too.
    if (selectable || !item) return;
    this.setActiveElement(index, '', this.list.scroller);
    openView('panelUserList', { textTitle, textSubTitle, users: item.getUsers(true) });
  }
}

/** Chooses members of another item, and invites them to the active one. */
class ViewIUserList extends MarkingScreen {
  declare viewConfig: Titles & { users: readonly ItemUser[] };

  override initComponentContent(): void {
    const tree = lookup('TreeStore');
    // Members are looked up in the tree for their name and picture. One that the tree doesn't know
    // becomes an empty array, which `flatMap` drops, so the list can be shorter than `users`.
    const rows = this.viewConfig.users
      .flatMap(({ userCode }) => tree.getUser(userCode) ?? [])
      .map(
        (user): PersonInput => ({
          userCode: user.userCode,
          name: user.name,
          image: user.getPicture(),
          sorter: user.name,
          selectable: true,
        }),
      );
    this.showRows({ kind: 'people', rows, isSelectable: true, emptyText: text('viewServerUser.emptyText') });
    super.initComponentContent();
  }

  protected override onSelectionSuccess(): void {
    // The account code is enough to name a member; names and addresses aren't sent.
    const users = this.getMarked().map(({ userCode }) => ({ userCode }));
    // Passes its own way out, because the default is a plain step back. It runs only after a
    // successful answer, while the screen is still there.
    this.inviteToActiveItem(users, () => this.leave());
  }

  /** Back to where the items were opened from. */
  private leave(): void {
    // The history is prepared before `onBackAction` runs: it is taken to the item list's entry
    // first, then given the active item as the tree has it now.
    const history = lookup('StoreViewHistory');
    history.retrieveHistory('panelItemList');
    history.applyToViewConfig({ itemObject: lookup('TreeStore').getActiveItem() });
    this.onBackAction();
  }
}

registerView('panelItemList', ViewItemList);
// The class isn't exported, so this name is the way to it, as for `openView` above.
registerView('panelUserList', ViewIUserList);
