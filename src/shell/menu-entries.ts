/*
 * Holds one table of top-level destinations and answers from it: which of them show, which request
 * opens each, and which records the menu draws. Names, badges, conditions and requests are
 * functions, so language, settings and counts are read when asked for and not when the module
 * loads. The code ties a menu row, a tab button and a request together; the view name can't, since
 * two entries share one.
 */
import { type DataOf, DataRecord, ownField, textField, valueField, wholeField } from '../base/record.ts';
import { lookup } from '../base/registry.ts';
import { hasView } from '../base/views.ts';
import { App } from '../core/app.ts';
import { device } from '../core/device/device.ts';
import { MandantConfig } from '../core/tenant.ts';
import { text } from '../core/texts.ts';
import { getImageUrl } from '../core/urls.ts';
import type { ViewRequest } from './view-request.ts';

/** What stands for a top-level screen in the menu and in the tab bar. */
export const MENU = {
  profile: 0,
  items: 1,
  search: 3,
  users: 4,
  emailNotices: 5,
  pushNotices: 6,
  superUser: 8,
  logout: 9,
  messages: 10,
} as const;

/**
 * The sorter joins group and code as text: code 10 in the group profile gives "profile_10", which
 * as text comes after "profile_1" but before "profile_3". Keep that in mind when giving out new
 * codes.
 */
const fields = {
  code: wholeField(),
  /** Address of the picture. */
  picRef: textField(),
  name: textField(),
  /** Unread or waiting things. */
  newsIndicator: wholeField(),
  group: textField(),
  sorter: ownField((_value, { data }) => `${data.group}_${data.code}`),
  view: textField(),
  /** The picture is a photo, no stencil. */
  userPic: valueField<boolean | undefined>(),
  cls: textField(),
};

export class MenuModel extends DataRecord<DataOf<typeof fields>> {
  static override readonly fields = fields;
}

interface EntryDefinition {
  code: number;
  group: string;
  view: string;
  picture?: string;
  name: () => string;
  badge?: () => number;
  isAvailable?: () => boolean;
  /** How the screen is asked for. */
  request?: () => Partial<ViewRequest>;
}

const isOn = (setting: Parameters<typeof MandantConfig.getConfigValue>[0]) => (): boolean =>
  Boolean(MandantConfig.getConfigValue(setting));

/**
 * Both notice entries open the same view, so only the mode in the configuration tells the screen
 * which of them was chosen.
 */
const noticeRequest = (mode: string) => (): Partial<ViewRequest> => ({
  config: { viewConfig: { mode, items: lookup('TreeStore').itemList } },
  force: true,
  showRendered: false,
});

export const getItemBadges = (): number => lookup('TreeStore').getTotalBadges();
export const getDirectBadges = (): number => lookup('TreeStore').messagesList.getTotalBadges(false, true);

const definitions: EntryDefinition[] = [
  {
    code: MENU.profile,
    group: 'profile',
    view: 'panelProfile',
    name: () => App.config.userConfig?.name ?? '',
    request: () => ({ config: { viewConfig: { userObject: App.config.userConfig } }, showRendered: true }),
  },
  {
    code: MENU.items,
    group: 'profile',
    view: 'panelItems',
    picture: 'menu_items.png',
    name: () => text('my.items'),
    badge: getItemBadges,
  },
  {
    code: MENU.messages,
    group: 'profile',
    view: 'panelMessagesList',
    picture: 'menu_messages.png',
    name: () => text('app.menu.messages'),
    badge: getDirectBadges,
    request: () => ({ showRendered: false }),
  },
  {
    code: MENU.search,
    group: 'search',
    view: 'panelSearch',
    picture: 'menu_itemSearch.png',
    name: () => text('search.items'),
    isAvailable: isOn('hasItemSearch'),
    // With showRendered false the content is built after the screen has arrived. With showWait
    // false no waiting mask covers the gap, unless the app's own showRendered setting is off.
    request: () => ({ config: { viewConfig: { mode: 'item' } }, force: true, showRendered: false, showWait: false }),
  },
  {
    code: MENU.users,
    group: 'search',
    view: 'panelViewServerUser',
    picture: 'menu_userSearch.png',
    name: () => text('search.users'),
    request: () => ({ config: { viewConfig: { force: true } }, showRendered: false }),
  },
  {
    code: MENU.emailNotices,
    group: 'settings',
    view: 'panelNotification',
    picture: 'menu_mail.png',
    name: () => text('settings.notification.email'),
    isAvailable: isOn('canChangeNotificationEmail'),
    request: noticeRequest('emailNotification'),
  },
  {
    code: MENU.pushNotices,
    group: 'settings',
    view: 'panelNotification',
    picture: 'menu_push.png',
    name: () => text('item.settings.pushNotification'),
    isAvailable: () => device.deviceReady || App.config.superUser,
    request: noticeRequest('pushNotification'),
  },
  {
    code: MENU.logout,
    group: 'settings',
    view: '',
    picture: 'menu_logout.png',
    name: () => text('logout'),
    isAvailable: isOn('hasLogout'),
  },
  {
    code: MENU.superUser,
    group: 'debug',
    view: 'panelSuperUser',
    name: () => 'SuperUser Panel',
    isAvailable: () => App.config.superUser,
  },
];

/** An entry shows only when there is a screen behind it. */
function isShown({ view, isAvailable }: EntryDefinition): boolean {
  // Logout has an empty view and so needs no registered screen. An entry without a condition of
  // its own counts as available.
  return (view === '' || hasView(view)) && (isAvailable?.() ?? true);
}

export function hasEntry(code: number): boolean {
  return definitions.some((entry) => entry.code === code && isShown(entry));
}

/**
 * Compares names only, so an entry that is not available now still counts. The empty name matches
 * nothing, not even logout.
 */
export function leadsTo(viewName: string): boolean {
  return definitions.some(({ view }) => view !== '' && view === viewName);
}

/**
 * The entry's own request is spread last and replaces whole properties: a config given there takes
 * the place of the empty one and isn't merged with it. Items give just the view, an empty
 * viewConfig and anim false. An unknown code and logout give undefined, which the menu takes as
 * the wish to log out.
 */
export function getRequest(code: number): ViewRequest | undefined {
  const entry = definitions.find((definition) => definition.code === code);
  return entry?.view ? { view: entry.view, config: { viewConfig: {} }, anim: false, ...entry.request?.() } : undefined;
}

/**
 * Makes new records on each call, so a selection made on earlier ones has to be set again. Without
 * badges every count is 0.
 */
export function createEntries(withBadges: boolean): MenuModel[] {
  return definitions.filter(isShown).map(
    ({ code, group, view, picture, name, badge }) =>
      new MenuModel({
        code,
        group,
        view,
        name: name(),
        newsIndicator: (withBadges && badge?.()) || 0,
        ...(code === MENU.profile ? getOwnPicture() : { picRef: getImageUrl(picture ?? 'menu_individual.png') }),
      }),
  );
}

/**
 * Falls back to the start-up image when there is no user configuration, the tree doesn't know the
 * user, or he has no picture.
 */
function getOwnPicture() {
  const { userConfig } = App.config;
  const me = userConfig && lookup('TreeStore').getUser(userConfig.userCode);
  const picRef = me?.picture ? me.getPicture(true) : getImageUrl('StartUpImage.png');
  return { picRef, userPic: true, cls: 'menuList_profile' };
}
