import { type Code, sameCode } from '../base/code.ts';
import type { ViewConfig } from '../base/panel-lifecycle.ts';
import { dispatch, lookup } from '../base/registry.ts';
import { openView, registerView } from '../base/views.ts';
import { ItemScreen } from '../components/item-screen.ts';
import { SAMPLE_ITEM_CODE } from '../core/active-item.ts';
import { App } from '../core/app.ts';
import { checkDemo } from '../core/demo-guard.ts';
import { text } from '../core/texts.ts';
import { getImageUrl } from '../core/urls.ts';
import { sendEventTracking } from '../core/usage.ts';
import type { Item } from '../model/item.ts';
import type { ItemUser } from '../model/item-user.ts';
import type { SwipeButton } from '../model/list-records.ts';
import { User } from '../model/user.ts';
import type { Params } from '../net/request.ts';
import { createBarButton } from '../toolkit/bar-button.ts';
import type { Toolbar } from '../toolkit/title-toolbar.ts';
import { showDirectChat, showProfile } from './open-person.ts';
import { describeGroup, isMe, isTenantAdmin } from './people.ts';
import { type PersonInput, PersonList, type PersonRecord } from './person-list.ts';
import type { UserChooserConfig } from './user-chooser.ts';

declare module '../base/views.ts' {
  interface Views {
    panelViewServerUserInvite: ViewItemUsers;
  }
}

interface ItemUsersConfig extends ViewConfig {
  itemObject: Item;
  /** The user acts as an administrator of the item. */
  admin?: boolean;
  /** People are to be invited at once. */
  autoAdd?: boolean;
}

/** The account of visitors. */
const PREVIEW_USER_CODE = 347;

/** Who shares an item, by role. Its administrators invite people, answer requests to join, and remove members. */
export class ViewItemUsers extends ItemScreen {
  override layout = 'fit' as const;
  override listHighLightEvent = 'show' as const;
  declare viewConfig: ItemUsersConfig;
  declare list: PersonList;
  private bar!: Toolbar;

  protected override initComponent(): void {
    super.initComponent();
    const add = createBarButton('buttonPlus.png', text('item.user.add.title'), () => this.onAddAction());
    this.bar = this.addTitleBar(text('users'), this.viewConfig.admin && add);
    this.followTree();
    sendEventTracking({ page: 'itemUsers' });
  }

  private followTree(): void {
    const tree = lookup('TreeStore');
    for (const event of ['AppStoreItemUserChanged', 'AppStoreItemUserRemoved'] as const) {
      this.listenTo(tree, event, (changes) => changes.some(({ item }) => this.isAbout(item)) && this.refreshList());
    }
    this.listenTo(tree, 'AppStoreItemChanged', (items) => {
      if (!items.some((item) => this.isAbout(item))) return;
      this.bar.setTitle({ top: this.getItem().name, bottom: text('users') });
    });
  }

  override initComponentContent(): void {
    this.list = PersonList.create({
      disableSelection: true,
      leadsOn: ({ userCode }) => this.hasOptions(userCode),
    });
    this.list.addListener('itemtap', (_list, index, _row, _event, button) => this.onItemtapAction(index, button));
    this.add(this.list);
    this.refreshList();
    super.initComponentContent();
  }

  override onViewReady(): void {
    super.onViewReady();
    if (!this.viewConfig.autoAdd) return;
    // Not again on the way back.
    this.viewConfig.autoAdd = false;
    this.onAddAction();
  }

  // ------------------------------------------------------------------------------------------------- the rows

  refreshList(): void {
    if (this.isGone || !this.list) return;
    const item = this.getItem();
    const groups = lookup('TreeStore').getUserGroupForItem(item.itemCode as Code);
    this.list.load([
      ...item.getUsers().map((member) => this.describeMember(member)),
      ...groups.map((group) => ({
        ...describeGroup(group),
        sorter: '03',
        ...(this.viewConfig.admin && { swipeConfig: [createSwipeButton('delete', 'Button_trash.png')] }),
      })),
    ]);
  }

  private describeMember(member: ItemUser): PersonInput {
    const { userCode, name = '', picture } = member;
    const { sorter, heading } = getRole(member);
    const row = {
      userCode,
      name,
      picture,
      image: new User(userCode, name, picture).getPicture(),
      group: text(heading),
      sorter,
    };
    if (!this.viewConfig.admin || isMe(userCode)) return row;
    const isOwner = sameCode(userCode, this.getItem().userCode);
    const swipeConfig = isOwner ? [] : [createSwipeButton('delete', 'Button_trash.png')];
    if (!isRequest(member)) return { ...row, swipeConfig };
    return {
      ...row,
      swipeConfig: [createSwipeButton('chat', 'Button_chat.png'), ...swipeConfig],
      button: { name: 'add', text: text('add') },
    };
  }

  private onItemtapAction(index: number, button?: string): void {
    const person = this.list.store.getAt(index)?.data;
    if (!person) return;
    if (button === 'add') this.accept(person);
    else if (button === 'chat') showDirectChat(person, this.getHistory());
    else if (button === 'delete') this.askToRemove(person);
    else if (this.hasOptions(person.userCode)) this.showOptions(person, index);
  }

  private hasOptions(userCode: Code): boolean {
    const isVisitor = sameCode(App.config.myUserCode, PREVIEW_USER_CODE);
    const isSample = sameCode(this.viewConfig.itemObject.itemCode, SAMPLE_ITEM_CODE);
    return Boolean(userCode) && !isMe(userCode) && !isVisitor && !isSample;
  }

  /** Without anything else to do, the profile opens at once. */
  private showOptions(person: PersonRecord['data'], index: number): void {
    const openProfile = (): void => {
      this.setActiveElement(index, '', this.list.scroller);
      showProfile(person.userCode, this.getHistory());
    };
    const mayRemove = this.viewConfig.admin && !sameCode(person.userCode, this.getItem().userCode);
    if (!mayRemove) {
      openProfile();
      return;
    }
    const profile = { text: text('item.messages.profile'), handler: openProfile };
    const elements = person.button
      ? [
          { text: text('ban.user'), ui: 'decline', handler: () => this.askToBan(person) },
          { text: text('ignore.request'), handler: () => this.removePerson(person) },
          { text: text('accept.request'), handler: () => this.accept(person) },
          { text: text('request.share.message'), handler: () => showDirectChat(person, this.getHistory()) },
          profile,
        ]
      : [{ text: text('delete.user'), ui: 'decline', handler: () => this.askToRemove(person) }, profile];
    dispatch({
      controller: 'controllerViews',
      action: 'showOptionSheet',
      config: { elements, cancel: true, title: person.name },
    });
  }

  // ------------------------------------------------------------------------------------------- what can be done

  private accept({ userCode }: PersonRecord['data']): void {
    this.send({ action: 'accept', userCode });
  }

  private removePerson({ userCode, userGroupCode }: PersonRecord['data']): void {
    this.send({ action: 'delete', ...(userGroupCode ? { group: userGroupCode } : { userCode }) });
  }

  private send(params: Params): void {
    this.setWaiting(true);
    lookup('TreeStore').synchronize({
      url: 'itemUserData',
      params: { ...params, itemCode: this.getItem().itemCode },
      callbackFunction: () => {
        if (this.isDestroyed) return;
        this.setWaiting(false);
        this.refreshList();
      },
    });
  }

  private askToRemove(person: PersonRecord['data']): void {
    ask(text('item.user.removeUser.title', [person.name]), text('item.user.removeUser.msg'), 'yes.delete', () =>
      this.removePerson(person),
    );
  }

  private askToBan(person: PersonRecord['data']): void {
    ask(text('item.user.banUser.title', [person.name]), text('item.user.banUser.message'), 'yes', () =>
      this.send({ action: 'ban', userCode: person.userCode }),
    );
  }

  // ------------------------------------------------------------------------------------------------- inviting

  private onAddAction(): void {
    if (checkDemo()) return;
    const item = this.getItem();
    const tree = lookup('TreeStore');
    const codeOf = ({ data }: { data: { userGroupCode: string } }): string => data.userGroupCode;
    const privateGroups = isTenantAdmin() ? [] : tree.getUserGroups({ isPublic: false }).map(codeOf);
    const viewConfig: UserChooserConfig = {
      actionConfig: {
        defaults: { target: 'itemUser', params: { itemCode: item.itemCode } },
        callback: () => this.refreshList(),
      },
      skip: {
        users: item.getUserCodes(),
        userGroups: [...tree.getUserGroupForItem(item.itemCode as Code).map(codeOf), ...privateGroups],
      },
      onAction: isTenantAdmin() ? askForGroups : undefined,
    };
    openView('panelSheetServerUser', viewConfig);
  }
}

function isRequest({ invitation_accepted, request_accepted }: ItemUser): boolean {
  return Boolean(invitation_accepted && !request_accepted);
}

function getRole(member: ItemUser): { sorter: string; heading: string } {
  if (isRequest(member)) return { sorter: '01', heading: 'requested' };
  if (Number(member.admin) === 1) return { sorter: '00', heading: 'admin' };
  if (member.request_accepted && !member.invitation_accepted) return { sorter: '02', heading: 'invited' };
  return { sorter: '04', heading: 'users' };
}

function createSwipeButton(name: 'chat' | 'delete', image: string): SwipeButton {
  const label = text(name === 'chat' ? 'item.button.chat' : 'delete');
  const background = name === 'chat' ? 'var(--kv-accent)' : 'var(--kv-red-strong)';
  return { name, text: label, icon: getImageUrl(image), style: { background } };
}

function ask(title: string, question: string, yesKey: string, action: () => void): void {
  dispatch({
    controller: 'controllerInstructions',
    action: 'showMessages',
    defaults: { highlight: 'box', ui: 'decline' },
    messages: {
      title: { text: title },
      text: question,
      hideOnMaskTap: false,
      buttonConfig: [{ text: text(yesKey), cls: 'alertText', callback: action }, { text: text('no.thanks') }],
    },
  });
}

/** A group can get the item itself, so that those who join the group later have it too. */
function askForGroups(groupCodes: string[], submit: (params?: Params) => void): void {
  if (groupCodes.length === 0) {
    submit();
    return;
  }
  const option = (number: 1 | 2): string => text(`usergroup.users.add.admin.alert.option${number}.text`);
  dispatch({
    controller: 'controllerInstructions',
    action: 'showMessages',
    defaults: { highlight: 'box', ui: 'confirm' },
    messages: {
      title: { text: text('item.user.add.title') },
      text: text('usergroup.users.add.admin.alert.text'),
      hideOnMaskTap: false,
      buttonConfig: [
        { text: option(1), callback: () => submit() },
        { text: option(2), callback: () => submit({ addItemToGroup: 1 }) },
        { text: text('abort') },
      ],
    },
  });
}

registerView('panelViewServerUserInvite', ViewItemUsers);
