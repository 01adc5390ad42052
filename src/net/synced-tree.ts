import type { Code } from '../base/code.ts';
import type { Observable } from '../base/observable.ts';
import type { CheckList } from '../core/protocol.ts';
import type { Item } from '../model/item.ts';
import type { ItemUser } from '../model/item-user.ts';
import type { MessagesList } from '../model/messages-list.ts';
import type { User } from '../model/user.ts';
import type { UserGroupModel } from '../model/user-group.ts';
import type { TreeEventName, TreeEvents } from './tree-events.ts';

/** The tree as those see it who bring its changes in. */
export interface SyncedTree extends Pick<Observable<TreeEvents>, 'fireEvent' | 'Events'> {
  readonly messagesList: MessagesList;
  userGroups: UserGroupModel[];
  checkLists: Record<string, CheckList>;
  getItem(itemCode: Code): Item | undefined;
  getItemUser(itemCode: Code, userCode: Code): ItemUser | undefined;
  getUser(userCode: Code): User | undefined;
  addItem(item: Item): void;
  addUser(user: User): void;
  removeItem(itemCode: Code): void;
  /** Takes the time of an answer, tells the service, and waits for the next one. */
  setSyncTime(time: number): void;
  fireEventInternal(event: TreeEventName, params: readonly unknown[]): void;
}
