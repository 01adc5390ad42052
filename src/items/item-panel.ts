/*
 * Shows an item as a picture with a column of parts and module icons below it, and keeps that up
 * to date. Store events, a turned device, a timer and finished actions all lead to
 * renderComponent. It fetches the current item, builds the lower area anew only if a key has
 * changed, and then sets title, picture, badges and status in place. The maps of parts and modules
 * describe the last build; the status line and the hints are found through them, so they must be
 * read after rendering. Clicks mostly lead on to other screens, often with a history for the way
 * back.
 */
import './item-panel.css';
import { slideLeft } from '../base/animation.ts';
import { Button } from '../base/button.ts';
import { MINUTE, now } from '../base/clock.ts';
import { type Code, sameCode } from '../base/code.ts';
import { Component, type Config } from '../base/component.ts';
import { Container } from '../base/container.ts';
import { DelayedTask } from '../base/delayed-task.ts';
import { markup } from '../base/markup.ts';
import { dispatch, lookup } from '../base/registry.ts';
import { openView, openViewByName, registerView } from '../base/views.ts';
import { createAbuseLink } from '../components/abuse-link.ts';
import { ItemIcon } from '../components/item-icon.ts';
import { App } from '../core/app.ts';
import { tellFailure } from '../core/failures.ts';
import { getFirstLetter } from '../core/helpers.ts';
import { MandantConfig } from '../core/tenant.ts';
import { text, textMarkup } from '../core/texts.ts';
import { getImageUrl } from '../core/urls.ts';
import { sendEventTracking } from '../core/usage.ts';
import { getApprovalInfo, type ItemStatus } from '../model/item-status.ts';
import type { Messages } from '../model/messages.ts';
import { isAnswered } from '../net/request.ts';
import { createBackButton, createBarButton } from '../toolkit/bar-button.ts';
import { TextFieldOption } from '../toolkit/option-row.ts';
import { Toolbar } from '../toolkit/title-toolbar.ts';
import { getItemChat } from './item-chat.ts';
import type { ItemModule } from './item-modules.ts';
import { countColumns, createModuleGrid, createModuleIcon, getModuleId } from './module-grid.ts';
import { getPanelContent, type PanelContent, type PanelPart } from './panel-content.ts';
import { showInvitationHints, showMemberHints } from './panel-hints.ts';
import { RemovableItemScreen } from './removable-item-screen.ts';

declare module '../base/views.ts' {
  interface Views {
    panelItem: PanelItem;
  }
}

const SECOND = 1000;

/** An item's main panel: its picture, whether it is free, and the way to everything that belongs to it. */
export class PanelItem extends RemovableItemScreen {
  override cls = 'panelItem';
  override scroll = 'vertical' as const;
  private bar!: Toolbar;
  private settings!: Button;
  private info!: Button;
  private picture!: ItemIcon;
  private pictureAddress?: string;
  /** Below the picture. */
  private lower!: Container;
  /**
   * Holds just the parts that are shown, so looking one up can give undefined. It is replaced
   * together with the modules in buildContent.
   */
  private parts = new Map<PanelPart, Component>();
  private modules = new Map<ItemModule, ItemIcon>();
  /** What the content was built for. */
  private builtFor = '';

  protected override initComponent(): void {
    super.initComponent();
    this.settings = createBarButton('buttonSettings.png', text('app.demo.viewItemForm.title'), () =>
      this.onItemSettingsAction(),
    );
    this.info = createBarButton('info.png', text('item.button.info'), () =>
      openView('panelItemPreview', { itemObject: this.getItem() }),
    );
    this.bar = Toolbar.create({
      left: [createBackButton(() => this.onBackAction())],
      right: [this.settings, this.info],
    });
    this.addDocked(this.bar);
    this.listenToChanges();
  }

  private listenToChanges(): void {
    const tree = lookup('TreeStore');
    const update = (changed: { itemCode?: Code | null }[]): void => {
      // Read at the time of the event and not when the listener is made, since the open panel can
      // be led to another item.
      const { itemCode } = this.viewConfig.itemObject;
      if (changed.some((item) => sameCode(item.itemCode, itemCode))) this.renderComponent();
    };
    for (const event of ['AppStoreItemChanged', 'AppStoreItemSharesChanged'] as const) {
      this.listenTo(tree, event, update);
    }
    // These changes hold their item inside, so it is taken out before the codes are compared.
    for (const event of ['AppStoreItemUserChanged', 'AppStoreItemUserRemoved'] as const) {
      this.listenTo(tree, event, (changes) => update(changes.map(({ item }) => item)));
    }
    // A single conversation comes here; it is wrapped in a list, and its itemCode tells whether
    // the panel is concerned.
    this.listenTo(tree, 'AppStoreBadgesChanged', (conversation) => update([conversation]));
    // Turning the device can change the number of columns. That number is part of the key, so the
    // content is built anew just when it differs.
    this.listenTo(lookup('viewport'), 'orientationchange', () => this.renderComponent());
  }

  override initComponentContent(): void {
    // Any value but 'center' keeps the bottom of the picture in view when it is cropped.
    const isCentered = MandantConfig.getConfigValue('viewItemImageOffset') === 'center';
    this.picture = ItemIcon.create({
      cls: 'itemPicture',
      size: { width: '', height: '' },
      imageStyle: { objectPosition: isCentered ? 'center' : 'bottom' },
      textOver: false,
    });
    this.lower = Container.create({ cls: 'itemPanelContent' });
    this.add(this.picture, this.lower);
    this.renderComponent();
    super.initComponentContent();
  }

  override onViewReady(): void {
    sendEventTracking({ page: 'item' });
    super.onViewReady();
  }

  /** Runs on every show: a notice or a link may lead to another item while the panel is open. */
  override setStoreData(): void {
    // Before the view is ready nothing has to be done, as initComponentContent renders by itself.
    if (this.viewReady) this.renderComponent();
  }

  override onViewActivated(): void {
    super.onViewActivated();
    this.showHints();
  }

  private showHints(): void {
    // These maps come from the last build, so a call before renderComponent would point the hints
    // at old components.
    const { parts, modules, settings, info } = this;
    // Module icons take precedence: the invitation hints come up only where there are none and the
    // accept button is shown.
    if (modules.size > 0) showMemberHints(modules, settings);
    else if (parts.has('accept')) showInvitationHints(this.getItem(), parts, info);
  }

  // ------------------------------------------------------------------------------------------------ the content

  /** Shows the item as it is now. What stays the same isn't built anew. */
  renderComponent(): void {
    // The listeners are set up before the content exists, and a timer or callback may fire after
    // the panel has gone. Both cases end here.
    if (!this.lower || this.isGone) return;
    const item = this.getItem();
    const content = getPanelContent(item);
    const { parts, modules, action } = content;
    // False when the part isn't shown. Otherwise the markup itself goes into the key, so that a
    // changed approval text leads to a new build.
    const approval = parts.includes('approval') && getApprovalInfo(item).html;
    const names = modules.map(({ name }) => name);
    // What createPart has built stays until one of these values differs. An item that only gets a
    // new name or badge keeps its components, and the lines below update them.
    const key = JSON.stringify([item.itemCode, parts, approval, names, countColumns(modules)]);
    if (key !== this.builtFor) this.buildContent(content);
    this.builtFor = key;

    this.bar.setTitle({ bottom: item.name });
    // The action has one value, so at most one of the two buttons is visible; with any other value
    // both are hidden.
    this.settings.setVisible(action === 'settings', false);
    this.info.setVisible(action === 'info', false);
    this.showPicture(item.getPicture(true));
    // Depends on the address that showPicture has just stored: the letter appears only when there
    // is no picture.
    this.picture.setTextOver(this.pictureAddress ? '' : getFirstLetter(item.name));
    for (const [{ name }, icon] of this.modules) {
      if (name === 'info') icon.setBadge(item.getUserBadges());
      if (name === 'chat') icon.setBadge(lookup('TreeStore').messagesList.getTotalBadges(item.itemCode));
    }
    // Besides writing the status, this plans the next rendering, so a return before it would leave
    // the refresh without a successor.
    this.setStatus(item.getStatus());
  }

  private showPicture(address?: string): void {
    // Rendering can happen every second, and the same picture needn't be set again each time.
    if (address === this.pictureAddress) return;
    this.pictureAddress = address;
    this.picture.setImage(address);
  }

  private buildContent({ parts, modules }: PanelContent): void {
    // The old components must go before the maps are replaced, otherwise the new parts would be
    // added below them.
    this.lower.removeAll();
    this.el.classList.toggle('forVisitors', modules.length === 0);
    this.parts = new Map(parts.map((part) => [part, this.createPart(part)]));
    // The module object itself is the key, so the badge loop can read its name and still reach the
    // icon.
    this.modules = new Map(modules.map((module) => [module, createModuleIcon(module, () => this.openModule(module))]));
    this.lower.add(...this.parts.values());
    // The grid comes after all the parts, whatever their order.
    if (modules.length > 0) this.lower.add(createModuleGrid(this.modules));
  }

  private createPart(part: PanelPart): Component {
    const row = (label: string, config: Config<TextFieldOption>): TextFieldOption =>
      TextFieldOption.create({ label: text(label), autoRemoveClick: true, ...config });
    // Holds functions, so that only the requested part is created. The Record type makes the
    // compiler demand an entry for each new kind of PanelPart.
    const create: Record<PanelPart, () => Component> = {
      status: () => Component.create({ cls: 'itemStatus' }),
      inviter: () => Component.create({ cls: 'itemInviter', html: this.describeInvitation() }),
      accept: () =>
        Button.create({
          text: text('acceptInvitation'),
          ui: 'confirm',
          cls: 'kv-button-big',
          handler: (button) => this.onAcceptAction(button),
        }),
      inviteUsers: () =>
        row('item.user.add.title', {
          image: { img: getImageUrl('Button_users_empty.png'), mask: true },
          hasNarrow: true,
          handler: () => this.inviteUsers(),
        }),
      endBooking: () =>
        row('item.form.shares.endBookingButton', {
          ui: 'confirm',
          centered: true,
          handler: () => this.endBooking(),
        }),
      approval: () => Component.create({ cls: 'itemApproval', html: getApprovalInfo(this.getItem()) }),
      change: () =>
        row('app.demo.viewItemForm.title', {
          image: { img: getImageUrl('buttonSettings.png'), mask: true },
          hasNarrow: true,
          handler: () => this.onItemSettingsAction(),
        }),
      contact: () => Button.create({ text: text('contact.us'), cls: 'kv-button-big', handler: () => this.contactUs() }),
      message: () => row('request.share.message', { centered: true, handler: () => this.onSendMessage() }),
      delete: () => {
        // Someone who has accepted the invitation withdraws, anyone else declines it. Both go
        // through leaveItem, which also keeps the notice of the removed item from leading home a
        // second time.
        const label = this.getItem().invitation_accepted ? 'request.withdraw' : 'invitation.decline';
        return row(label, { ui: 'decline', centered: true, handler: (button) => this.leaveItem(button) });
      },
      abuse: () => createAbuseLink(this, this.getItem().itemCode),
    };
    return create[part]();
  }

  private describeInvitation(): string {
    // The owner may be unknown; the part then stays empty instead of showing a sentence without a
    // name.
    const owner = this.getItem().getItemOwner()?.name;
    return owner ? text('item.invitation.inAppNotification.message', [owner]) : '';
  }

  /** Looks again in a minute; shortly before a booking begins or ends, every second. */
  private setStatus(status: ItemStatus): void {
    const { available, statusText } = status;
    const line = this.parts.get('status');
    // Some content has no status line. The refresh below is planned all the same, so that the
    // other parts stay current.
    line?.el.classList.toggle('unavailable', !available);
    line?.setHTML(markup`<span class="statusIndicator"></span><span>${statusText}</span>`);
    // Each rendering plans the next one and chooses the pace anew: with a booking 90 seconds away
    // it is a second, with one 10 minutes away a minute.
    const task = new DelayedTask(() => this.renderComponent());
    this.intervalJobAdd('refreshStatus', task.delay(isChangeNear(status) ? SECOND : MINUTE));
  }

  // ----------------------------------------------------------------------------------------------------- actions

  private onAcceptAction(button: Button): void {
    button.setLoading(true);
    lookup('TreeStore').synchronize({
      url: 'itemUserData',
      params: { action: 'accept', itemCode: this.getItem().itemCode },
      callbackFunction: (answer) => {
        // The failure is told even if the panel has been closed meanwhile. Only what follows
        // touches the panel and has to stop when it is destroyed.
        if (!isAnswered(answer)) tellFailure(answer);
        if (this.isDestroyed) return;
        // Has to come before the check for success, so that the button can be used again after a
        // refusal.
        button.setLoading(false);
        if (!answer.success) return;
        this.renderComponent();
        // Accepting can bring new parts and modules, so the hints are chosen after the rendering.
        this.showHints();
      },
    });
  }

  private openModule({ name, view }: ItemModule): void {
    this.setActiveElement(getModuleId(name));
    // The chat is opened by its controller, not as a view. For other modules the view decides, and
    // one without a view is merely set as the active element.
    if (name === 'chat') this.showChat(getItemChat(this.getItem()));
    else if (view) openView(view, { itemObject: this.getItem() });
  }

  private onSendMessage(): void {
    const owner = this.getItem().getItemOwner();
    // Without a known owner there is nobody to write to, and the click has no effect.
    if (owner) this.showChat(lookup('TreeStore').messagesList.getDirectChat(owner));
  }

  private showChat(chat: Messages): void {
    dispatch({ controller: 'controllerChat', action: 'showChat', chat, history: this.getHistory() });
  }

  private inviteUsers(): void {
    dispatch({
      controller: 'itemUsers',
      action: 'showItemUsers',
      item: this.getItem(),
      admin: true,
      autoAdd: true,
      history: this.getHistory(),
    });
  }

  private endBooking(): void {
    // The callback renders at once instead of leaving the new state to the next refresh.
    lookup('itemOptions').showOpenToCloseBookings(this.getItem(), { callback: () => this.renderComponent() });
  }

  private contactUs(): void {
    openViewByName('panelFeedback', {
      info: textMarkup('item.approval.done.contact.info', [App.config.uid]),
      type: 'Item Approval',
      additionaParams: { itemCode: this.getItem().itemCode },
    });
  }

  private onItemSettingsAction(): void {
    dispatch({
      controller: 'controllerItemForm',
      action: 'editItem',
      item: this.getItem(),
      anim: slideLeft,
      history: this.getHistory(),
    });
  }
}

/**
 * A running booking changes the status at its end, a coming one at its beginning. The limit of two
 * minutes is longer than the slow pace of one, so no change is jumped over: a look 150 seconds
 * ahead is followed by one at about 90, and from there it goes on by seconds. A time already past
 * gives a negative difference and counts as near.
 */
function isChangeNear({ nextBooking }: ItemStatus): boolean {
  if (!nextBooking) return false;
  const { fromDate, toDate } = nextBooking.data;
  return Number(nextBooking.isRunning() ? toDate : fromDate) - now() < 2 * MINUTE;
}

registerView('panelItem', PanelItem);
