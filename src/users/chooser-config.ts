import type { Code } from '../base/code.ts';
import type { ViewConfig } from '../base/panel-lifecycle.ts';
import type { Item } from '../model/item.ts';
import type { ServerUserStore } from '../model/list-stores.ts';
import type { User } from '../model/user.ts';
import type { Params } from '../net/request.ts';
import type { HistoryEntry } from '../shell/view-request.ts';
import type { Title } from '../toolkit/title-toolbar.ts';
import type { Selection } from './marks.ts';
import type { PersonInput, PersonRecord } from './person-list.ts';

/** A chooser, for those who say what it lists. */
export interface Chooser {
  readonly viewConfig: UserChooserConfig;
  readonly store: ServerUserStore;
  /** A tap on a person leads on; false where the list tells who belongs to something. */
  readonly leaveView: boolean;
  /** Lists everybody anew. What is marked stays so. */
  refreshList(): void;
  setWaiting(on: boolean): void;
  openProfile(row: PersonRecord): void;
  /** Takes somebody out at once. */
  onDeleteAction(row: PersonRecord): void;
  /** The way back to this list. */
  getHistory(): HistoryEntry;
}

/** Codes that are left out. A function is asked each time, so that it can answer what holds by then. */
export type CodeList = readonly Code[] | (() => readonly Code[]);

/** Somebody to list in place of the people whom the user knows. What he brings wins over what the chooser would say. */
export type ListedPerson = Partial<Omit<PersonInput, 'userCode'>> & {
  userCode?: Code;
  name?: string;
  getSharedItems?(): readonly Item[];
};

/**
 * What the people chooser lists, and what becomes of it.
 *
 * - Without anything it is for browsing: a tap opens the profile.
 * - `onSelectUser`: a tap picks one person.
 * - `source`: those who belong to something. `actionConfig` adds others and removes them.
 * - `selectable`: several are marked and sent together. The buttons of such a list open the chooser like that.
 */
export interface UserChooserConfig extends ViewConfig {
  /** Begins anew: without what was searched for last, and with the contacts of the device. */
  force?: boolean;
  /** People are marked, and groups if `userGroupsSelectable` says so; "items": items are. */
  selectable?: boolean | 'items';
  /** What happens to those who are marked. */
  action?: 'add' | 'delete';
  actionConfig?: ActionConfig;
  skip?: Skipped;
  source?: {
    users?: () => readonly ListedPerson[];
    items?: () => readonly (Item & Pick<PersonInput, 'swipeConfig'>)[];
    /** Stands above them. */
    groupHeader?: string;
  };
  /** The item that the list tells of: without it, the screen closes. */
  itemObject?: Item;
  /** Keeps the rows and what was searched for among them. */
  store?: ServerUserStore;
  /** The lower line is also the text of the button that sends. */
  title?: Title;
  hasBackButton?: boolean;
  grouped?: boolean;
  /** Buttons of the rows that the caller handles itself. Without him, "delete" takes somebody out at once. */
  swipe?: { handle: readonly string[]; handler: (name: string, row: PersonRecord, chooser: Chooser) => void };
  /** What a tap on somebody does who belongs to something. */
  onPersonTap?: (row: PersonRecord, chooser: Chooser) => void;
  onSelectUser?: (person: PersonRecord['data']) => void;
  /** Asks in place of the usual question and submits then; false: there is nothing to ask. */
  onAction?: (chosen: Selection, submit: (extra?: { params?: Params }) => void) => unknown;
  /** The second line of a person; nothing: the items that he shares. */
  getListInfo?: (chooser: Chooser, user: User) => string | undefined;
  userGroupsSelectable?: boolean;
  /** People can also be invited to this item by a link. */
  whatsAppInviation?: Item;
  /** Others are to be added at once. */
  autoAdd?: boolean;
}

export interface ActionConfig {
  /** How the chooser opens that adds others, or removes some. */
  add?: UserChooserConfig;
  remove?: UserChooserConfig;
  /** What is changed: `target` is the service's path without "Data". */
  defaults?: { target: 'itemUser' | 'userGroup'; params?: Params };
  /** After something was changed. */
  callback?: () => void;
}

export interface Skipped {
  /** true: no people, items or groups at all. */
  users?: true | CodeList;
  items?: true | CodeList;
  userGroups?: true | CodeList;
  /** Contacts without an account. */
  nonAppUser?: boolean;
  /** People who aren't in any item. */
  nonSharingUsers?: boolean;
  /** false: the user stands in the list, too. */
  myUser?: boolean;
  /** The field for an address. */
  email?: boolean;
  /** The service isn't asked; rows are found while typing. */
  serverSearch?: boolean;
  /** false: also items and groups that nobody else is in. */
  emptyItems?: boolean;
  emptyUserGroups?: boolean;
}

export function readCodeList(list: true | CodeList | undefined): ReadonlySet<string> {
  if (!list || list === true) return new Set();
  return new Set((typeof list === 'function' ? list() : list).map(String));
}
