import { type Code, sameCode } from '../base/code.ts';
import { lookup } from '../base/registry.ts';
import { registerView } from '../base/views.ts';
import { App } from '../core/app.ts';
import { text } from '../core/texts.ts';
import type { Item } from '../model/item.ts';
import type { MemberChange } from '../net/tree-events.ts';
import { type SelectionOptions, type SelectionRecord, type SelectionRow, SelectionSheet } from './selection-sheet.ts';

declare module '../base/views.ts' {
  interface Views {
    panelSheetUserSelection: ViewSheetUserSelection;
  }
}

export interface UserSelectionOptions extends SelectionOptions {
  itemObject?: Item;
  selectedItem?: Code | Code[];
  /** Leaves out who hasn't accepted the invitation yet. */
  onlyActiveUsers?: boolean;
  /** Offers a row that chooses everybody. */
  hasAll?: boolean;
  /** For what is still to come: whoever leaves the item meanwhile can't be chosen any more. */
  onlyMembers?: boolean;
  /** false: user codes are handed over, not records. */
  returnModel?: boolean;
  callback?(chosen: (SelectionRecord | Code)[], isAll: boolean): void;
}

type Person = { userCode?: Code; name?: string; picture?: string | null };

/** The groups, in their order. */
const ACTIVE = { order: 0, key: 'item.activeUsers' };
const INVITED = { order: 1, key: 'item.inactiveUsers' };
const GONE = { order: 2, key: 'item.deletedUsers' };

/** What changes the price that is shared, and by how much somebody has used the item. */
const NEWS = ['AppStoreItemChanged', 'AppStoreItemSharesChanged', 'AppStoreItemMovementChanged'] as const;

/** Chooses from the members of an item, and from those of the choice so far who have left it. */
export class ViewSheetUserSelection extends SelectionSheet {
  override viewConfig: UserSelectionOptions = {};
  /** Those who have left since the sheet was opened. The item may be a copy that doesn't hear of it. */
  private readonly left = new Set<string>();

  protected override initComponent(): void {
    super.initComponent();
    for (const event of NEWS) this.listenTo(lookup('TreeStore'), event, (items) => this.onNews(items));
    this.listenTo(lookup('TreeStore'), 'AppStoreItemUserRemoved', (changes) => this.onMembersLeft(changes));
  }

  /** The rows tell what the choice costs each member. */
  private onNews(items: readonly Item[]): void {
    const { itemObject } = this.viewConfig;
    if (this.viewReady && items.some(({ itemCode }) => sameCode(itemCode, itemObject?.itemCode))) {
      this.onSelectionChange();
    }
  }

  /** Whoever is chosen stays so among the former members: his user sees it before he accepts the choice. */
  private onMembersLeft(changes: readonly MemberChange[]): void {
    const { viewConfig } = this;
    const isMeant = ({ item }: MemberChange): boolean => sameCode(item.itemCode, viewConfig.itemObject?.itemCode);
    const codes = changes.filter(isMeant).map(({ userCode }) => String(userCode));
    if (codes.length === 0) return;
    for (const code of codes) this.left.add(code);
    if (!this.viewReady) return;
    const chosen = this.list.getSelectedRecords().map(({ data }) => data.userCode as Code);
    viewConfig.selectedItem = chosen.filter((code) => !viewConfig.onlyMembers || !this.left.has(String(code)));
    this.list.store.loadRecords(this.createRows());
    this.selectFirstChoice();
    this.onSelectionChange();
  }

  protected override createRows(): SelectionRow[] {
    const { itemObject, onlyActiveUsers } = this.viewConfig;
    const members = (itemObject?.users ?? [])
      .filter(({ userCode, request_accepted, invitation_accepted }) => {
        const isMember = request_accepted && !this.left.has(String(userCode));
        return isMember && (invitation_accepted || !onlyActiveUsers) && this.isChoosable(userCode as Code);
      })
      .map((member) => this.createRow(member, member.invitation_accepted ? ACTIVE : INVITED));
    const gone = this.getFirstChoice()
      .filter((userCode) => !members.some(({ id }) => id === Number(userCode)))
      .map((userCode) => lookup('TreeStore').getUser(userCode))
      .filter((user) => user !== undefined)
      .map((user) => this.createRow(user, GONE));
    return [...members, ...gone];
  }

  private createRow({ userCode, name = '', picture }: Person, { order, key }: typeof ACTIVE) {
    const isMe = sameCode(userCode, App.config.myUserCode);
    return {
      id: Number(userCode),
      userCode,
      name,
      title: name,
      picture,
      fixed: this.viewConfig.fixedSelected?.some((code) => sameCode(code, userCode)),
      group: text(key),
      sorter: `${order}_${isMe ? 0 : 1}_${name.toLowerCase()}`,
    };
  }

  protected override getFirstChoice(): Code[] {
    const { selectedItem = [] } = this.viewConfig;
    return [selectedItem].flat().filter((userCode) => this.isChoosable(userCode));
  }

  protected override getListConfig(): ReturnType<SelectionSheet['getListConfig']> {
    const { itemObject, hasAll, disabled, fixedSelected } = this.viewConfig;
    const count = itemObject?.users.length ?? 0;
    const offersAll = hasAll && !disabled && count > 1 && new Set(fixedSelected?.map(String)).size !== count;
    return { grouped: true, topElement: offersAll ? [this.createAllRow(itemObject)] : [] };
  }

  protected override handOver(chosen: SelectionRecord[], isAll: boolean): void {
    const { callback, returnModel } = this.viewConfig;
    callback?.(returnModel === false ? chosen.map(({ data }) => data.userCode) : chosen, isAll);
  }
}

registerView('panelSheetUserSelection', ViewSheetUserSelection);
