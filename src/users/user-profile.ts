/*
 * Shows one person with a header, statistics, options and the items that connect him with the
 * user. The path depends on viewConfig.userObject: a User is drawn at once, a contact of the
 * device is first made into a User without a code, and a code is sent to the service. All three
 * ways end in showUser. loadUser writes the answer back into viewConfig, from where the
 * statistics, the rows and the taps on them read it. An invitation opens the list of the user's
 * items and sends the chosen ones through invite.
 */
import './user-profile.css';
import type { Code } from '../base/code.ts';
import { Component } from '../base/component.ts';
import { Container } from '../base/container.ts';
import { listenToTaps, makeTappable } from '../base/gestures.ts';
import { markup } from '../base/markup.ts';
import type { ViewConfig } from '../base/panel-lifecycle.ts';
import { dispatch, lookup } from '../base/registry.ts';
import { openView, registerView } from '../base/views.ts';
import { HeaderElement } from '../components/header-element.ts';
import { App } from '../core/app.ts';
import { getDistanceOf2Points } from '../core/numbers.ts';
import type { ItemPreview, UserProfileAnswer, UserStatistics } from '../core/protocol.ts';
import { prepareTextForPrinting, text, writeHeading, writeLabel } from '../core/texts.ts';
import { tellUnanswered } from '../core/unanswered.ts';
import { getUrl } from '../core/urls.ts';
import { sendEventTracking } from '../core/usage.ts';
import type { Item } from '../model/item.ts';
import { createPreviewedItem } from '../model/previewed-item.ts';
import { User } from '../model/user.ts';
import { isAnswered, type Params } from '../net/request.ts';
import type { DeviceUser } from '../shell/open-profile.ts';
import { createBackButton } from '../toolkit/bar-button.ts';
import { FieldSet } from '../toolkit/field-set.ts';
import { TextFieldOption } from '../toolkit/option-row.ts';
import { Panel } from '../toolkit/panel.ts';
import { Toolbar } from '../toolkit/title-toolbar.ts';
import { showDirectChat } from './direct-chat.ts';
import type { ViewItemList } from './item-list.ts';
import { isMe, isServiceUser } from './people.ts';
import { type PersonInput, PersonList } from './person-list.ts';
import { createAdministration, createOption } from './profile-options.ts';
import { tellRefused } from './refused-people.ts';

declare module '../base/views.ts' {
  interface Views {
    panelSearchUserProfile: ViewSearchUserProfile;
  }
}

export type ProfileData = NonNullable<UserProfileAnswer['object']>;

/**
 * For a contact of the device, isDeviceUser has to be set along with userObject. The drawing goes
 * by the kind of the object, but the options and the invitation go by the flag.
 */
interface ProfileConfig extends ViewConfig {
  /** The person's code; the person when the service has answered. */
  userObject: Code | User | DeviceUser;
  /** A contact of the device, who has no account. */
  isDeviceUser?: boolean;
  /**
   * Unset until the service has answered, and for a contact of the device; the readers then take
   * two empty lists.
   */
  userItems?: { items: ItemPreview[]; foreignItems: ItemPreview[] };
  /** Only for those who look after the service. */
  statistics?: UserStatistics;
}

/** The groups of items, in their order. */
const GROUPS = { shared: '1', notShared: '2', others: '3' };

/** A person: what the user can do with him, and the items that connect the two. */
export class ViewSearchUserProfile extends Panel {
  override layout = 'fit' as const;
  override listHighLightEvent = 'show' as const;
  declare viewConfig: ProfileConfig;
  declare list: PersonList;

  protected override initComponent(): void {
    super.initComponent();
    this.addDocked(
      Toolbar.create({
        left: [createBackButton(() => this.onBackAction())],
        titleTop: text('app.name'),
        titleBottom: text('profile'),
      }),
    );
    sendEventTracking({ page: 'userProfile' });
  }

  override initComponentContent(): void {
    const { userObject } = this.viewConfig;
    // Has to be asked first: a User is an object too, and the next branch would make a new one of
    // it without its code.
    if (userObject instanceof User) this.showUser(userObject);
    else if (typeof userObject === 'object') this.showUser(new User(undefined, userObject.name, userObject.picture));
    else this.loadUser(userObject);
    super.initComponentContent();
  }

  private loadUser(userCode: Code): void {
    dispatch({
      controller: 'controllerApp',
      action: 'send',
      url: 'userProfile',
      params: { userCode },
      wait: { target: this.getBody() },
      callbackFunction: (answer) => {
        const { success, object } = answer;
        // The screen may have been closed while the request was under way, and then there is
        // nothing left to draw into.
        if (this.isDestroyed) return;
        if (!isAnswered(answer)) tellUnanswered();
        // Without a usable answer showUser isn't called, so the panel stays without a list.
        if (!success || !object) return;
        // The way back needs no second answer.
        Object.assign(this.viewConfig, readProfile(object as ProfileData));
        this.showUser(this.viewConfig.userObject as User);
      },
    });
  }

  private showUser(user: User): void {
    this.list = PersonList.create({
      hasSearchField: false,
      disableSelection: true,
      emptyText: text('no.items.found'),
      topElement: Container.create({
        cls: 'profileHeader',
        items: [this.createHeader(user), ...this.createStatistics(), ...this.createOptions(user)],
      }),
    });
    this.list.addListener('itemtap', (_list, index) => this.onItemSelected(index));
    this.add(this.list);
    // Works from the tree and the answer already kept, so a refresh needs no further request. It
    // always meets a list, because the listener is added after the list was made.
    const refresh = (): void => this.list.load(this.listItems(user));
    refresh();
    this.listenTo(lookup('TreeStore'), 'AppStoreItemUserChanged', refresh);
  }

  private createHeader(user: User): HeaderElement {
    const header = HeaderElement.create({ picture: user.getPicture(), title: user.name, orient: 'vertical' });
    const image = header.el.querySelector('img');
    // A person without a picture of his own still gets what getPicture returns, but there is
    // nothing to enlarge, so the image takes no taps.
    if (!user.picture || !image) return header;
    image.alt = user.name;
    image.classList.add('clickableEl');
    makeTappable(image);
    listenToTaps(image, 'region', { singletap: () => this.onPhotoTap(user) }, header.signal);
    return header;
  }

  /**
   * Gives an array so that showUser can spread it; it is empty unless the user is a superUser and
   * the answer brought statistics.
   */
  private createStatistics(): Component[] {
    const { statistics } = this.viewConfig;
    if (!App.config.superUser || !statistics) return [];
    const lines = Object.entries(statistics).map(([name, value]) => markup`<div>${writeLabel(name, value)}</div>`);
    return [
      Component.create({
        cls: 'profileStatistics',
        html: markup`<b>${writeHeading(text('item.edit.statistics'))}</b>${lines}`,
      }),
    ];
  }

  private createOptions(user: User): FieldSet[] {
    const { isDeviceUser } = this.viewConfig;
    // The flag is asked first, because a contact of the device has no user code to compare. On the
    // user's own profile this is false, and neither the invitation nor the message is offered.
    const isReachable = isDeviceUser || !(isMe(user.userCode) || isServiceUser(user.userCode));
    // Conditions that fail leave false or undefined in the array, and the filter at the end takes
    // them out. A contact of the device gets the invitation as his one row, since both the message
    // and the administration need an account.
    const items = [
      isReachable &&
        createOption('optionsAddToMyItems', text('user.profile.invite.my.items'), 'Button_items_empty.png', () =>
          this.onInviteAction(user),
        ),
      isReachable &&
        !isDeviceUser &&
        createOption('optionsMessageToUser', text('request.share.message'), 'Button_chat_empty.png', () =>
          this.onSendMessage(user),
        ),
      ...(App.config.superUser && !isDeviceUser ? createAdministration(this, user) : []),
    ].filter((row) => row instanceof TextFieldOption);
    // With no rows there is no field set at all, for example on one's own profile without
    // superUser.
    return items.length > 0 ? [FieldSet.create({ items })] : [];
  }

  // ------------------------------------------------------------------------------------------------- the items

  /** Each item stands in the first group that it belongs to. */
  private listItems(user: User): PersonInput[] {
    const tree = lookup('TreeStore');
    const { items = [], foreignItems = [] } = this.viewConfig.userItems ?? {};
    // The order decides which group wins for an item that occurs twice: the person's items from
    // the answer, then the shared ones from the tree, then the foreign ones.
    const rows = [
      ...items.map((item) => describePreview(item, tree.getItem(item.itemCode) ? 'shared' : 'notShared', user)),
      ...user.getSharedItems().map((item) => describeItem(item, user)),
      ...foreignItems.map((item) => describePreview(item, 'others', user)),
    ];
    // A Map keeps the last value set for a key, so the rows are reversed to let the first one win.
    // From 7 shared, 8 notShared, 7 others, the reversed run sets 7 to others, then 8, then 7 to
    // shared. Codes are compared as strings, so 7 and '7' count as one item. The rows come out in
    // another order than they went in; their sorter carries the order of the groups.
    return [...new Map(rows.reverse().map((row) => [String(row.itemCode), row])).values()];
  }

  private onItemSelected(index: number): void {
    const itemCode = this.list.store.getAt(index)?.data.itemCode;
    const { items = [], foreignItems = [] } = this.viewConfig.userItems ?? {};
    const own = lookup('TreeStore').getItem(itemCode);
    // The code may be a number on one side and a string on the other, so both are made strings.
    const found = [...items, ...foreignItems].find((item) => String(item.itemCode) === String(itemCode));
    // An item in the user's own tree opens as it is. Any other is built from the preview in the
    // answer and opens in the preview screen.
    const itemObject = own ?? (found && createPreviewedItem(found));
    if (!itemObject) return;
    // Noted before the next view opens, while this list still has its scroll position.
    this.setActiveElement(index, '', this.list.scroller);
    openView(own ? 'panelItem' : 'panelItemPreview', { itemObject });
  }

  // ------------------------------------------------------------------------------------------- what can be done

  onPhotoTap(userObject: User): void {
    openView('panelPicture', { userObject, disabled: true });
  }

  onSendMessage(user: User): void {
    showDirectChat(user, this.getHistory());
  }

  /** Items that the person has already aren't offered. */
  private onInviteAction(user: User): void {
    const { userObject, isDeviceUser } = this.viewConfig;
    const items = lookup('TreeStore').getMyItems();
    // A contact of the device has no account code, so he is sent with his name and the device's
    // own id, as a JSON list of one. The cast holds because loadUser, which replaces userObject,
    // runs for codes alone.
    const person = isDeviceUser
      ? { action: 'add', users: JSON.stringify([{ name: user.name, id: (userObject as DeviceUser).userCode }]) }
      : { action: 'addItems', userCode: user.userCode };
    // Without an account code there is no telling which items a contact of the device already has,
    // so he is offered all of them.
    openView('panelItemList', {
      textTitle: text('user.profile.invite.title'),
      textSubTitle: user.name,
      items: isDeviceUser ? items : items.filter((item) => !item.getUser(user.userCode)),
      selectable: { callback: (screen, codes) => invite(screen, { ...person, items: JSON.stringify(codes) }) },
    });
  }
}

/** What the profile keeps of the service's answer. */
export function readProfile({ userCode, name, picture, online, items, foreignItems, statistics }: ProfileData) {
  // The number in between matters if the service sends strings: '0' becomes 0 and then false,
  // whereas Boolean('0') would be true. A missing value becomes NaN and so false as well.
  const userObject = new User(userCode, name, picture, Boolean(Number(online)));
  return { userObject, userItems: { items, foreignItems }, statistics };
}

/** A failure leaves the items marked. */
function invite(screen: ViewItemList, params: Params): void {
  lookup('TreeStore').synchronize({
    url: 'itemUserData',
    params,
    callbackFunction: (answer) => {
      // Stands before the check below, so the user hears of refusals even if he has closed the
      // list meanwhile.
      tellRefused(text('user.profile.invite.title'), answer);
      if (screen.isDestroyed) return;
      screen.setInviting(false);
      // Going back is left out when the list is no longer the current screen, as it would
      // otherwise move the user away from where he is now.
      if (answer.success && !screen.isGone) screen.onBackAction();
    },
  });
}

function describeItem(item: Item, user: User): PersonInput {
  return { ...createRow(item, 'shared', user), image: item.getPicture() };
}

/**
 * The distance needs both the item's place and the user's position; if either is missing it stays
 * undefined. The picture's name is encoded because it forms one part of a path, where a slash
 * would start another.
 */
function describePreview(item: ItemPreview, group: keyof typeof GROUPS, user: User): PersonInput {
  const { picture, location } = item;
  const { myPosition } = App.config;
  const place = location?.object;
  return {
    ...createRow(item, group, user),
    image: picture?.displayPic && getUrl(`kvi/item/small/${encodeURIComponent(picture.displayPic)}`),
    distance:
      place && myPosition
        ? getDistanceOf2Points(place.itemLocationLat, place.itemLocationLng, myPosition.lat, myPosition.lng)
        : undefined,
  };
}

/**
 * Shared by both kinds of row. The sorter puts the groups in order whatever their translated
 * headings are: 'others' takes its heading from user.profile.list.group.others and sorts as '3',
 * after shared and notShared.
 */
function createRow(
  { itemCode, name, info }: { itemCode?: Code; name: string; info: string },
  group: keyof typeof GROUPS,
  user: User,
): PersonInput {
  return {
    itemCode,
    name,
    info: info && prepareTextForPrinting(info),
    group: text(`user.profile.list.group.${group}`, [user.name]),
    sorter: GROUPS[group],
    clickable: true,
  };
}

registerView('panelSearchUserProfile', ViewSearchUserProfile);
