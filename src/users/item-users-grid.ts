/*
 * Lays out the members of an item as pages of icons and gives an administrator a button that opens
 * the people chooser. The grid isn't patched: member events of the tree, a turned device and
 * finished member actions lead to refreshList, which reads the current users, filters them and
 * swaps in a new grid. What a tap or a delete does is decided by MemberActions, which gets this
 * view as its screen and calls back into it. The button follows the item's rights separately from
 * the grid.
 */
import './item-users-grid.css';
import type { Button } from '../base/button.ts';
import { sameCode } from '../base/code.ts';
import { dispatch, lookup } from '../base/registry.ts';
import { openView, registerView } from '../base/views.ts';
import { ViewIconContainer } from '../components/icon-container.ts';
import { ItemIcon } from '../components/item-icon.ts';
import { ItemScreen } from '../components/item-screen.ts';
import { App } from '../core/app.ts';
import { checkDemo } from '../core/demo-guard.ts';
import { getDemoConfig } from '../core/hints.ts';
import { logDebug } from '../core/log.ts';
import { text } from '../core/texts.ts';
import { getImageUrl } from '../core/urls.ts';
import { sendEventTracking } from '../core/usage.ts';
import type { ItemUser } from '../model/item-user.ts';
import { showProfile } from '../shell/open-profile.ts';
import { createBarButton } from '../toolkit/bar-button.ts';
import { turnByWheel } from '../toolkit/wheel-turns.ts';
import { ItemUsers } from './item-users.ts';
import { isRequest, type Member, MemberActions } from './member-actions.ts';

declare module '../base/views.ts' {
  interface Views {
    panelItemUsers: ViewItemUsers;
  }
}

const COLUMNS = 4;
/**
 * Four rows need a viewport height of 4 × 125 + 47 = 547; below that refreshList makes do with
 * three.
 */
const ROWS = 4;
/** Lower rows than this don't show faces well. */
const LEAST_HEIGHT = 125;
const BAR_HEIGHT = 47;

/** Who shares an item, as a grid of pictures with what each of them is there. */
export class ViewItemUsers extends ItemScreen {
  override cls = 'itemUsersGrid';
  override layout = 'fit' as const;
  declare viewConfig: ItemScreen['viewConfig'] & {
    showInstructions?: boolean;
    /** People are to be invited at once. */
    showOptionSheetAtStartup?: boolean;
  };
  /**
   * Missing until the first refreshList, which therefore has no page to return to and nothing to
   * remove.
   */
  private grid?: ViewIconContainer;
  private addButton!: Button;

  protected override initComponent(): void {
    super.initComponent();
    // The button has to exist before the title bar takes it and before showRights sets its
    // visibility.
    this.addButton = createBarButton('buttonPlus.png', text('item.user.add.title'), () => this.onAddAction());
    this.addTitleBar(text('users'), this.addButton);
    this.showRights();
    this.listenToTree();
    this.listenTo(lookup('viewport'), 'orientationchange', () => this.refreshList());
    sendEventTracking({ page: 'itemUsers' });
  }

  private listenToTree(): void {
    const tree = lookup('TreeStore');
    for (const event of ['AppStoreItemUserChanged', 'AppStoreItemUserRemoved'] as const) {
      this.listenTo(tree, event, (changes) => {
        // A batch may name the item several times, yet it rebuilds the grid once.
        if (changes.some(({ item }) => this.isAbout(item))) this.refreshList();
      });
    }
  }

  /**
   * Adjusts the button alone; the icons keep the rights they were built with until the next
   * refreshList.
   */
  protected override onItemChanged(): void {
    this.showRights();
  }

  private get isAdmin(): boolean {
    return this.getItem().admin === 1;
  }

  private showRights(): void {
    this.addButton.setVisible(this.isAdmin, false);
  }

  override initComponentContent(): void {
    this.refreshList();
    super.initComponentContent();
  }

  // --------------------------------------------------------------------------------------------------------- the grid

  refreshList(): void {
    // A member action calls this when its answer arrives, which may be after the view was left;
    // nothing is rebuilt then.
    if (this.isLeft) return;
    const { height } = lookup('viewport').getViewportSize();
    // At a height of 500 a row would get (500 - 47) / 4 = 113.25, which is too low, so three rows
    // are used; at 600 it gets 138.25 and four rows stay.
    const isLow = (height - BAR_HEIGHT) / ROWS < LEAST_HEIGHT;
    const icons = this.getItem()
      .getUsers()
      .filter((member) => this.isVisible(member))
      .map((member) => this.createIcon(member));
    const previous = this.grid;
    const page = previous?.getActiveItem();
    this.grid = ViewIconContainer.create({
      iconItems: icons,
      matrix: { x: COLUMNS, y: isLow ? ROWS - 1 : ROWS },
      calculateItemsPerPage: false,
      iconSpacerWidth: 0,
      grid: { width: 1, color: 'var(--kv-line)' },
      // As far as the user has turned.
      activeItem: page && previous?.items.indexOf(page),
    });
    // The old grid has to keep its pages up to here, since the index of the active page is looked
    // up in its items while the new grid is created.
    if (previous) this.remove(previous);
    turnByWheel(this.grid);
    this.add(this.grid);
  }

  /** Whoever doesn't belong to the item fully sees its administrators only, and is seen only by them. */
  private isVisible({ userCode, name, admin, removed, invitation_accepted, request_accepted }: ItemUser): boolean {
    // Being removed outweighs the rest, even when an administrator is looking.
    if (removed) return false;
    if (this.isAdmin || Number(admin) === 1) return true;
    const item = this.getItem();
    // The first reason that applies is kept, and false remains if none does. In an anonymised item
    // the user's own entry passes the first test, but the item and the entry must still carry both
    // acceptances.
    const reason =
      (item.isAnonymized() && !sameCode(userCode, App.config.myUserCode) && 'members are hidden') ||
      (!(item.invitation_accepted && item.request_accepted) && 'the user is no member yet') ||
      (!(invitation_accepted && request_accepted) && 'no member yet');
    if (reason) logDebug(`${name} isn't shown: ${reason}`);
    return !reason;
  }

  private createIcon(member: ItemUser): ItemIcon {
    const { userCode } = member;
    const known = lookup('TreeStore').getUser(userCode);
    // The tree's name for a person goes before the one in the member entry; the empty string
    // serves if neither has one.
    const person: Member = { userCode, name: known?.name ?? member.name ?? '', picture: member.picture };
    // The item is read again whenever an action runs, while the administrator's right is fixed for
    // this icon until the grid is rebuilt.
    const actions = new MemberActions(() => this.getItem(), this.isAdmin);
    const hasOptions = actions.hasOptions(userCode);
    // The delete callback refers to this very constant, so it can run only after create has
    // returned. If the question is declined, it calls scareIcon(false) on the icon.
    const icon: ItemIcon = ItemIcon.create({
      itemData: userCode,
      image: known?.getPicture() ?? getImageUrl('individual.png'),
      text: person.name,
      titleOver: true,
      infoText: getLabel(member),
      badgeText: isRequest(member) && Number(member.admin) !== 1 ? 1 : '',
      clickFunction: hasOptions ? () => actions.showOptions(person, this, () => this.openProfile(person)) : undefined,
      quickDelete: true,
      deleteFunction:
        hasOptions && actions.mayRemove(userCode)
          ? () => actions.askToRemove(person, this, () => icon.scareIcon(false))
          : undefined,
    });
    return icon;
  }

  private openProfile({ userCode }: Member): void {
    if (userCode) showProfile(userCode, this.getHistory());
  }

  // ------------------------------------------------------------------------------------------------- inviting others

  /** The people chooser as it opens from the list of members. */
  private onAddAction(): void {
    if (checkDemo()) return;
    const item = this.getItem();
    // True is passed because ItemUsers builds the part for adding people only for an
    // administrator; with false the invitation would lack its title and its skip lists. The two
    // keys after the spread override what the invitation brings.
    openView(
      'panelViewServerUserInvite',
      { ...new ItemUsers(item, true).getInvitation(), itemObject: item, hasBackButton: true },
      { showRendered: false },
    );
  }

  override onViewActivated(): void {
    super.onViewActivated();
    const { showInstructions, showOptionSheetAtStartup } = this.viewConfig;
    if (showOptionSheetAtStartup) {
      // Cleared before the chooser opens, or coming back to this view would open it again. The
      // instructions are passed over on this activation.
      this.viewConfig.showOptionSheetAtStartup = false;
      this.onAddAction();
      return;
    }
    // Leaving showInstructions out counts as wanting them; only an explicit false turns them off.
    if (showInstructions === false || getDemoConfig('viewItemUsers')) return;
    const title = { text: text('app.demo.viewItemUsers.title') };
    // The second message points at the add button, which is hidden from everyone but
    // administrators, so others get just the first.
    const messages = [
      { title, text: text('app.demo.viewItemUsers11.msg') },
      ...(this.isAdmin ? [{ title, text: text('app.demo.viewItemUsers12.msg'), showByEl: this.addButton }] : []),
    ];
    dispatch({
      controller: 'controllerInstructions',
      action: 'showMessages',
      defaults: { highlight: 'mask', ui: 'confirm' },
      messages,
    });
  }
}

/** What somebody is in an item; nothing for a member like others. */
function getLabel({ invitation_accepted, request_accepted, admin }: ItemUser): string {
  // The order matters: an administrator who hasn't accepted the invitation yet reads as invited,
  // while one whose request is unanswered reads as administrator and gets no badge either.
  if (!invitation_accepted) return text('invited');
  if (Number(admin) === 1) return text('admin');
  return request_accepted ? '' : text('requested');
}

registerView('panelItemUsers', ViewItemUsers);
