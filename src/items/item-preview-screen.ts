/*
 * Shows the preview of an item and, below it, the rows that the user's rights and the registered
 * views allow. The item is either handed over or loaded by its code; both ways end in showItem,
 * which adds the whole content in one go. When the item changes, the content is removed and built
 * again, so the rights are worked out afresh. Rows open other screens, apart from the last one,
 * which deletes or leaves the item.
 */
import './item-preview-screen.css';
import { slideLeft } from '../base/animation.ts';
import { sameCode } from '../base/code.ts';
import { Component } from '../base/component.ts';
import { markup } from '../base/markup.ts';
import { dispatch, isRegistered, lookup } from '../base/registry.ts';
import { hasView, openViewByName, registerView } from '../base/views.ts';
import { ItemPreview } from '../components/item-preview/item-preview.ts';
import { App } from '../core/app.ts';
import { checkDemo, isPreviewAccount, isVisitor } from '../core/demo-guard.ts';
import { writeAmount } from '../core/numbers.ts';
import { SAMPLE_ITEM_CODE } from '../core/protocol.ts';
import { text, writeHeading, writeLabel } from '../core/texts.ts';
import { getImageUrl } from '../core/urls.ts';
import { sendEventTracking } from '../core/usage.ts';
import type { Item } from '../model/item.ts';
import { APPROVED } from '../model/item-config.ts';
import { isUnapproved } from '../model/item-status.ts';
import { loadItem } from '../net/load-item.ts';
import { showProfile } from '../shell/open-profile.ts';
import { createBackButton } from '../toolkit/bar-button.ts';
import { FieldSet } from '../toolkit/field-set.ts';
import { TextFieldOption } from '../toolkit/option-row.ts';
import { Toolbar } from '../toolkit/title-toolbar.ts';
import { RemovableItemScreen } from './removable-item-screen.ts';
import { canRemoveItem, isMember } from './rights.ts';

declare module '../base/views.ts' {
  interface Views {
    panelItemPreview: PanelItemPreview;
  }
}

/** An item as others see it, and what a member can do with it as a whole. */
export class PanelItemPreview extends RemovableItemScreen {
  override cls = 'panelItemPreView';
  override scroll = 'vertical' as const;
  override listHighLightEvent = 'show' as const;
  private bar!: Toolbar;

  protected override initComponent(): void {
    super.initComponent();
    this.bar = Toolbar.create({ left: [createBackButton(() => this.onBackAction())] });
    this.addDocked(this.bar);
  }

  /** Somebody may just have handed it over. */
  protected override onItemChanged(): void {
    // An event can come before the content exists. Building it here as well would show the preview
    // twice, since initComponentContent adds it anyway.
    if (!this.viewReady) return;
    // showItem only adds, so the old content has to go first.
    this.removeAll();
    this.showItem();
  }

  override initComponentContent(): void {
    sendEventTracking({ page: 'itemPreview' });
    const { itemObject, itemCode } = this.viewConfig;
    // An item at hand is shown at once, even if a code is given too. Loading is for callers that
    // know nothing but the code.
    if (itemObject) this.showItem();
    else if (itemCode) this.loadItem();
    super.initComponentContent();
  }

  private loadItem(): void {
    const show = (item?: Item): void => {
      // The answer may bring no item, or come after the screen was closed.
      if (!item || this.isDestroyed) return;
      // Must be set before showItem, because getItem starts from the itemObject of the viewConfig.
      this.viewConfig.itemObject = item;
      this.showItem();
    };
    loadItem(this.viewConfig.itemCode, show, { target: this.getBody() });
  }

  private showItem(): void {
    const item = this.getItem();
    const isOwner = sameCode(item.userCode, App.config.myUserCode);
    const isDemo = checkDemo(true);
    this.bar.setTitle({ bottom: item.name });
    this.add(
      ItemPreview.create({
        itemObject: item,
        abuse: !isDemo && !isOwner,
        onOwnerClick: isOwner ? undefined : this.getProfileOpener(),
      }),
    );
    this.addStatistics();
    // For an unapproved item the usual options fall away, but the approval row stays, as it is
    // what a super user needs then. In the demo there are neither.
    const options = isDemo ? [] : [...(isUnapproved(item) ? [] : this.createOptions()), ...this.createApproval()];
    if (options.length > 0) this.add(FieldSet.create({ items: options }));
    // Membership alone isn't enough: the item mustn't be fixed as public, and the rights must
    // allow its removal. The row gets a set of its own, so it doesn't depend on there being
    // options.
    const canLeave = isMember(item) && !item.isOn('isPublicFixed') && canRemoveItem(item);
    if (App.config.appStatus === 2 && canLeave) this.add(FieldSet.create({ items: [this.createLeaveRow(isOwner)] }));
  }

  private getProfileOpener(): (() => void) | undefined {
    const { itemCode, userCode } = this.getItem();
    const isHidden = isVisitor() || sameCode(itemCode, SAMPLE_ITEM_CODE);
    // Without a result the preview gets no handler for a click on the owner. This also covers an
    // item whose owner isn't known.
    if (isHidden || userCode === undefined || !hasView('panelSearchUserProfile')) return undefined;
    return () => showProfile(userCode);
  }

  /** For those who administer the service: what the list tells that the screen was opened from. */
  private addStatistics(): void {
    // The viewConfig may hold no statistics, which counts as an empty list and shows no box.
    const statistics = Object.entries(this.viewConfig.statistics ?? {});
    if (!App.config.superUser || statistics.length === 0) return;
    // Numbers are formatted as amounts, anything else is written as it converts to a string.
    const write = (value: unknown): string => (typeof value === 'number' ? writeAmount(value) : `${value}`);
    const lines = statistics.map(([name, value]) => markup`<br>${writeLabel(name, write(value))}`);
    this.add(
      Component.create({
        cls: 'itemInfoBox',
        html: markup`<b>${writeHeading(text('item.edit.statistics'))}</b>${lines}`,
      }),
    );
  }

  // ----------------------------------------------------------------------------------------------------- the rows

  private createOptions(): TextFieldOption[] {
    const item = this.getItem();
    const { superUser } = App.config;
    // Hides the members and the statistics of an anonymized item, even from a super user. The
    // activity row further down doesn't depend on it.
    const isVisible = !item.isAnonymized();
    const rows: TextFieldOption[] = [];
    if (item.isShared() && isMember(item) && isVisible && isRegistered('itemUsers')) {
      rows.push(this.createMembersRow());
    }
    // A member sees the statistics only of an approved item and not with a preview account. A
    // super user needs none of this, though the item must still be visible and the controller
    // registered.
    const isCounted = isMember(item) && item.getConfig('isApproved') === APPROVED && !isPreviewAccount();
    const mayCount = superUser || isCounted;
    if (mayCount && isVisible && isRegistered('controllerStatistics')) {
      rows.push(
        this.createRow('itemStatistics', 'item.edit.statistics', 'statistics.png', () => this.showStatistics()),
      );
    }
    if (superUser && hasView('panelUserActivity')) {
      rows.push(this.createRow('itemUsersFlat', 'item.button.user', 'Button_3.png', () => this.showActivity()));
    }
    return rows;
  }

  /** Also what was declined can be approved. */
  private createApproval(): TextFieldOption[] {
    // Doesn't ask for the item's state, so the row is there for approved items as well.
    if (!App.config.superUser || !hasView('panelItemApproval')) return [];
    return [this.createRow('itemApproval', 'item.approval.title', '', () => this.showApproval())];
  }

  /** It is marked for a moment when the user comes back. */
  private createRow(id: string, label: string, image: string, open: () => void): TextFieldOption {
    return TextFieldOption.create({
      id,
      label: text(label),
      image: image ? { img: getImageUrl(image), mask: true } : '',
      hasNarrow: true,
      handler: () => {
        // Set before opening, while this screen is still the current one; the id is what finds the
        // row again later.
        this.setActiveElement(id);
        open();
      },
    });
  }

  private createMembersRow(): TextFieldOption {
    const row = this.createRow('itemUsers', 'item.button.user', 'Button_3.png', () => this.showMembers());
    // Asks getItem each time, so the count comes from the item that the store holds now and not
    // from the one the row was built with.
    const count = (): unknown => row.setNewsIndicator(this.getItem().getUserBadges());
    count();
    // The event isn't checked for its item: counting again for a foreign one just gives the same
    // number.
    row.listenTo(lookup('TreeStore'), 'AppStoreItemUserChanged', count);
    return row;
  }

  private createLeaveRow(isOwner: boolean): TextFieldOption {
    // Owner and member differ in the label alone; both clicks run leaveItem with this row, which
    // shows the loading state.
    return TextFieldOption.create({
      label: text(isOwner ? 'item.edit.delete' : 'item.edit.leave'),
      ui: 'decline',
      centered: true,
      autoRemoveClick: true,
      handler: (row) => this.leaveItem(row),
    });
  }

  private showMembers(): void {
    const item = this.getItem();
    const history = this.getHistory();
    // Only the exact value 1 counts as admin; a missing or other value opens the list without
    // those rights.
    dispatch({ controller: 'itemUsers', action: 'showItemUsers', item, admin: item.admin === 1, history });
  }

  private showStatistics(): void {
    dispatch({
      controller: 'controllerStatistics',
      action: 'showItemStatistics',
      viewConfig: { itemObject: this.getItem() },
      history: this.getHistory(),
      anim: slideLeft,
    });
  }

  private showActivity(): void {
    const item = this.getItem();
    // The user codes are handed over as one JSON string, so the receiving view has to parse them.
    const viewConfig = { users: JSON.stringify(item.getUserCodes()), itemCode: item.itemCode };
    openViewByName('panelUserActivity', viewConfig, { showRendered: false });
  }

  private showApproval(): void {
    const item = this.getItem();
    const { name, info, itemCode: code } = item;
    // The approval screen takes a list, so the single item is wrapped in one, with its itemCode
    // under the name code.
    const listItems = [{ name, info, code, picture: item.getPicture() }];
    openViewByName('panelItemApproval', { itemObject: item, listItems, approvalType: 'approveItem' });
  }
}

registerView('panelItemPreview', PanelItemPreview);
