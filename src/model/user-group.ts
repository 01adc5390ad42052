import type { Code } from '../base/code.ts';
import { type Markup, type MarkupValue, markup } from '../base/markup.ts';
import { booleanField, type DataOf, DataRecord, dateField, textField, valueField, wholeField } from '../base/record.ts';
import { dispatch, lookup } from '../base/registry.ts';
import { alert } from '../core/alert.ts';
import { parseDate } from '../core/dates.ts';
import type { SearchHelper } from '../core/search-helper.ts';
import { text } from '../core/texts.ts';
import { getImageUrl } from '../core/urls.ts';
import type { RowOrder, SwipeButton } from './list-records.ts';

type Members = Record<string, unknown>;

const fields = {
  userGroupCode: textField(),
  name: textField(),
  /** Of a search result: what was found, as markup. */
  description: valueField<string | Markup>({ initial: '' }),
  admin: booleanField(),
  isPublic: booleanField(),
  owner: wholeField(),
  /** A member for each user code. */
  users: valueField<Members | undefined>(),
  swipeConfig: valueField<SwipeButton[] | undefined>(),
  /** A member for each item code. */
  items: valueField<Members | undefined>(),
  /** How many there are, also those that the tree doesn't know. */
  userCount: valueField<number | undefined>(),
  itemCount: valueField<number | undefined>(),
  createTime: dateField(parseDate),
  modifyTime: dateField(parseDate),
};

export type UserGroupData = DataOf<typeof fields> & RowOrder;

/** What the form of a group changes. */
export const GROUP_FIELDS = ['name', 'description', 'isPublic', 'admin'] as const;
export type GroupField = (typeof GROUP_FIELDS)[number];

interface CodesOnly {
  asUserCodeArray: true;
}

/** People and items that an administrator bundles, to give several items to several people at once. */
export class UserGroupModel extends DataRecord<UserGroupData> {
  static override readonly fields = fields;

  isNew(): boolean {
    return !this.data.userGroupCode;
  }

  getSwipeConfig(): SwipeButton[] {
    const icon = getImageUrl('Button_trash.png');
    return [{ name: 'delete', text: text('delete'), icon, style: { background: 'var(--kv-red-strong)' } }];
  }

  getUserCodes(): string[] {
    return Object.keys(this.data.users ?? {});
  }

  getItemCodes(): string[] {
    return Object.keys(this.data.items ?? {});
  }

  /** The members as the tree knows them; nothing stands for one that it doesn't know. */
  getUsers(): ({ name: string } | undefined)[];
  getUsers(options: CodesOnly): string[];
  getUsers(options?: CodesOnly): ({ name: string } | undefined)[] | string[] {
    if (options?.asUserCodeArray) return this.getUserCodes();
    const tree = lookup('TreeStore');
    return this.getUserCodes().map((code) => tree.getUser(code));
  }

  /** The items that the tree holds. */
  getItems(): { name: string; info: string }[];
  getItems(options: CodesOnly): string[];
  getItems(options?: CodesOnly): { name: string; info: string }[] | string[] {
    if (options?.asUserCodeArray) return this.getItemCodes();
    const tree = lookup('TreeStore');
    return this.getItemCodes().flatMap((code) => {
      const item = tree.getItem(code);
      if (!item) console.warn(`ModelUserGroup is not uptodate: ItemCode: ${code} is missing.`);
      return item ?? [];
    });
  }

  hasItem(itemCode: Code): boolean {
    const { items } = this.data;
    return Boolean(items && Object.hasOwn(items, itemCode) && items[itemCode]);
  }

  /** Counted in the tree, so that a copy in a list counts what is there now. */
  getItemCount(): number {
    return countParts(lookup('TreeStore').getUserGroup(this.data.userGroupCode)?.data).items;
  }

  getUserCount(): number {
    return countParts(lookup('TreeStore').getUserGroup(this.data.userGroupCode)?.data).people;
  }

  /** Whether a form would save anything. */
  equal(other: UserGroupModel): boolean {
    return this.getDifferences(other).length === 0;
  }

  /** What a form changes, as far as the two differ in it. */
  getDifferences(other: UserGroupModel): GroupField[] {
    return GROUP_FIELDS.filter((name) => this.data[name] !== other.data[name]);
  }

  /** Deletes the group after a question; the callback hears whether it is gone. */
  remove(callback?: (success: boolean) => void, skipQuestion = false): void {
    const remove = (): void => lookup('TreeStore').removeUserGroup(this.data.userGroupCode, callback);
    if (skipQuestion) {
      remove();
      return;
    }
    const counts = [this.getItemCount(), this.getUserCount()];
    alert({
      title: text('deleteEntry'),
      msg: counts.every(Boolean) ? text('usergroup.items.remove.alert.text', counts) : text('alert.entry.delete'),
      ui: 'decline',
      returnFunction: {
        fn: (answer) => (answer === 'yes' ? remove() : callback?.(false)),
        textYes: text('yes.delete'),
        clsYes: 'alertText',
      },
    });
  }

  onRemoveUsers({ userCode }: { userCode: readonly Code[] | Members }, action: () => void): void {
    const counts = [Object.keys(userCode).length, this.getItemCount()];
    askToRemove('usergroup.remove.user', text('usergroup.users.remove.alert.text', counts), action);
  }

  onRemoveItems({ itemCode }: { itemCode: readonly Code[] | Members }, action: () => void): void {
    const counts = [Object.keys(itemCode).length, this.getUserCount()];
    askToRemove('usergroup.remove.item', text('usergroup.items.remove.alert.text', counts), action);
  }

  /** The group as a row of search results, with the people and items that were found in it; else no rows. */
  search({ searchInstance, search }: { searchInstance?: SearchHelper; search: string }): UserGroupModel[] {
    if (!searchInstance) {
      console.warn('No searchinstance provided.');
      return [];
    }
    if (search !== 'text') return [];
    const users = this.getUsers().flatMap((user) =>
      searchInstance.match(user?.name) ? searchInstance.highlightText() : [],
    );
    const items = this.getItems().flatMap(({ name, info }) =>
      searchInstance.match(`${name} ${info}`) ? searchInstance.highlightText(name) : [],
    );
    if (users.length + items.length === 0) return [];
    const row = this.copy({
      description: markup`${summarize('people', users)}${summarize('items', items)}`,
      swipeConfig: this.getSwipeConfig(),
      group: { id: 'item', code: this.data.userGroupCode },
      sorter: this.data.name,
    });
    return [row];
  }
}

/** How many people and items a group has. */
export function countParts(group?: Partial<UserGroupData>): { people: number; items: number } {
  const { users = {}, items = {}, userCount, itemCount } = group ?? {};
  return { people: userCount ?? Object.keys(users).length, items: itemCount ?? Object.keys(items).length };
}

function askToRemove(titleKey: string, message: string, action: () => void): void {
  dispatch({
    controller: 'controllerInstructions',
    action: 'showMessages',
    defaults: { highlight: 'box', ui: 'decline' },
    messages: [
      {
        title: { text: text(titleKey) },
        text: message,
        hideOnMaskTap: false,
        buttonConfig: [{ text: text(titleKey), cls: 'alertText', callback: action }, { text: text('no.thanks') }],
      },
    ],
  });
}

/** How many were found, and their names. */
function summarize(type: 'people' | 'items', names: Markup[]): MarkupValue {
  if (names.length === 0) return '';
  const badge = lookup('InlineInfo').getMarkup({ type, value: names.length, background: 'gray' });
  const list = names.map((name, index) => (index > 0 ? markup`, ${name}` : name));
  return markup`${badge}\u00a0${list} `;
}
