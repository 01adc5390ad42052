import { slideRight } from '../base/animation.ts';
import { today } from '../base/clock.ts';
import { type Code, sameCode } from '../base/code.ts';
import { DelayedTask } from '../base/delayed-task.ts';
import { Observable } from '../base/observable.ts';
import { dispatch, lookup, register, registered } from '../base/registry.ts';
import { openViewByName } from '../base/views.ts';
import { getActiveItemCode } from '../core/active-item.ts';
import { App } from '../core/app.ts';
import { isPreviewAccount, tellPreview } from '../core/demo-guard.ts';
import { tellFailure } from '../core/failures.ts';
import { clone } from '../core/helpers.ts';
import { logDebug, logInfo } from '../core/log.ts';
import { type CheckList, SAMPLE_ITEM_CODE, type SyncEnvelope } from '../core/protocol.ts';
import { MandantConfig } from '../core/tenant.ts';
import type { Item } from '../model/item.ts';
import { DECLINED } from '../model/item-config.ts';
import type { ItemUser } from '../model/item-user.ts';
import { MessagesList } from '../model/messages-list.ts';
import { emptySharedStores } from '../model/shared-stores.ts';
import { User } from '../model/user.ts';
import type { UserGroupModel } from '../model/user-group.ts';
import { tellRemoved } from './removed-items.ts';
import { type ClientAnswer, isAnswered, type Params, type ServerRequest } from './request.ts';
import type { TreeEventName, TreeEvents } from './tree-events.ts';
import { applyEnvelope } from './tree-update.ts';

/** A request whose answer may change the tree. */
export interface TreeRequest extends ServerRequest {
  /** The answer's changes aren't applied. */
  noSync?: boolean;
  /** They are applied after the callback instead of before. */
  delaySync?: boolean;
}

export interface CheckListWithItems extends CheckList {
  itemCount?: number;
  itemNames?: string;
}

export interface RunningTrip {
  itemCode: Code;
  movementCode?: Code;
  points: Item['tracking']['points'];
  distance: number;
}

declare module '../base/registry.ts' {
  interface Controllers {
    TreeStore: TreeStore;
  }
}

/**
 * The client's one copy of the user's shared world. Screens read it and listen to it; only the answers of the service
 * change it.
 */
export class TreeStore extends Observable<TreeEvents> {
  itemList: Item[] = [];
  userList: User[] = [];
  readonly anonymizedUser = new User(0);
  messagesList = new MessagesList();
  userGroups: UserGroupModel[] = [];
  checkLists: Record<string, CheckList> = {};
  /** Up to where the service has told what changed: seconds on its clock, the time of the last change. */
  lastSyncTime?: number;
  /** When it last told that, on this device's clock. */
  syncedAt?: Date;
  /** Nobody hears of changes. */
  storeIsInitializing = false;
  private items = new Map<string, Item>();
  private users = new Map<string, User>();
  private delayedSync = new DelayedTask(() => this.rotate());
  /** Grows when the tree is emptied: what was asked for before that belongs to the user who was logged in. */
  private filling = 0;

  // --------------------------------------------------------------------------------------- looking things up

  getItems(onlyAccepted = false): Item[] {
    if (!onlyAccepted) return this.itemList;
    return this.itemList.filter((item) => item.invitation_accepted && item.request_accepted);
  }

  getItem(code: Code | null | undefined, field: 'itemCode' | 'itemCodePublic' = 'itemCode'): Item | undefined {
    if (field === 'itemCode') return this.items.get(String(code));
    return this.itemList.find((item) => sameCode(item[field], code));
  }

  getActiveItem(): Item | undefined {
    return this.getItem(App.config.activeItemCode ?? getActiveItemCode());
  }

  /** 0 is everybody whose name must not be seen. */
  getUser(userCode?: Code | null): User | undefined {
    if (userCode === undefined || userCode === null) return undefined;
    return Number(userCode) === 0 ? this.anonymizedUser : this.users.get(String(userCode));
  }

  getUsers(withoutDeleted = false): User[] {
    return withoutDeleted ? this.userList.filter((user) => !user.deleted) : this.userList;
  }

  getItemUser(itemCode: Code, userCode: Code): ItemUser | undefined {
    return this.getItem(itemCode)?.getUser(userCode);
  }

  /** Whether somebody is a member of any item here. */
  isUserActive(userCode: Code): boolean {
    return this.itemList.some((item) => {
      const member = item.getUser(userCode);
      return Boolean(member?.invitation_accepted && member.request_accepted);
    });
  }

  /** Those that the user administers, or with the flag all; never the sample item. */
  getMyItems(all = false): Item[] {
    return this.itemList.filter(
      (item) => !sameCode(item.itemCode, SAMPLE_ITEM_CODE) && (all === true || item.admin === 1),
    );
  }

  getMyItemsAdminCount(skipFixedPublic = false, skipNotFixedPublic = false): number {
    return this.getMyItems().filter((item) => {
      const isFixed = item.isOn('isPublicFixed');
      if (item.getConfig('isApproved') === DECLINED) return false;
      return !(skipFixedPublic && isFixed) && !(skipNotFixedPublic && !isFixed);
    }).length;
  }

  /** The trips that are being recorded, or false. */
  getItemsRunningTracking(onlyMine = false): RunningTrip[] | false {
    const running = this.getMyItems(true).filter((item) =>
      item.isTracking(onlyMine ? App.config.myUserCode : undefined),
    );
    if (running.length === 0) return false;
    return running.map(({ itemCode, tracking }) => {
      const { movementCode, points, distance } = tracking;
      return { itemCode: itemCode as Code, movementCode, points, distance };
    });
  }

  getTotalBadges(): number {
    return this.itemList.reduce((sum, item) => sum + item.getBadges(), 0);
  }

  getUserGroups(options?: { model?: true; isPublic?: boolean }): UserGroupModel[];
  getUserGroups(options: { model: false; isPublic?: boolean }): UserGroupModel['data'][];
  getUserGroups({ model = true, isPublic }: { model?: boolean; isPublic?: boolean } = {}) {
    const groups = this.userGroups.filter(({ data }) => isPublic === undefined || data.isPublic === isPublic);
    return model ? groups : groups.map(({ data }) => data);
  }

  getUserGroup(userGroupCode: Code): UserGroupModel | undefined {
    return this.userGroups.find(({ data }) => sameCode(data.userGroupCode, userGroupCode));
  }

  getUserGroupForItem(itemCode: Code, options?: { model?: true }): UserGroupModel[];
  getUserGroupForItem(itemCode: Code, options: { model: false }): UserGroupModel['data'][];
  getUserGroupForItem(itemCode: Code, { model = true }: { model?: boolean } = {}) {
    const groups = this.userGroups.filter((group) => group.hasItem(itemCode));
    return model ? groups : groups.map(({ data }) => data);
  }

  getCheckList(id: Code): CheckList | undefined {
    return this.checkLists[id];
  }

  /** Copies; with the flag each list says which of the user's items have it. */
  getCheckLists(withCounts = false): Record<string, CheckListWithItems> {
    const lists = clone(this.checkLists) as Record<string, CheckListWithItems>;
    if (!withCounts) return lists;
    for (const item of this.getMyItems(true)) {
      const list = lists[item.getConfig('checkList')];
      if (!list) continue;
      list.itemCount = (list.itemCount ?? 0) + 1;
      list.itemNames = list.itemNames ? `${list.itemNames}, ${item.name}` : item.name;
    }
    return lists;
  }

  /** People whose name matches, as rows of a result list. */
  searchUsers({ searchInstance, sorter }: { searchInstance: { match(text: string): unknown }; sorter: string }) {
    return this.userList
      .filter(({ name }) => searchInstance.match(name))
      .map((user) => ({
        name: user.name,
        userCode: user.userCode as Code,
        picture: user.getPicture(),
        group: { id: 'user' as const, code: user.userCode as Code },
        sorter: sorter + user.name,
      }));
  }

  // ----------------------------------------------------------------------------------- asking the service

  /** Sends a request and applies what its answer changes before the callback hears the answer. */
  synchronize({ noSync, delaySync, callbackFunction, ...request }: TreeRequest): void {
    logInfo('synchronize...');
    const { filling } = this;
    const shown = getShownScreen();
    request.params ??= {};
    const items = this.findItems(request.params);
    Object.assign(request.params, { sy_id: this.messagesList.getKey(), sy_ts: this.lastSyncTime });
    dispatch({
      controller: 'controllerApp',
      action: 'send',
      ...request,
      callbackFunction: (answer: ClientAnswer, requestId: undefined, params: Params) => {
        const apply = (): void => {
          if (answer.sync && !noSync && filling === this.filling) this.takeChanges(answer.sync);
        };
        const report = (): void => callbackFunction?.(answer, requestId, params);
        const finish = (): void => {
          const isRefused = !answer.success && isAnswered(answer) && !request.backgroundRequest;
          const removed = filling === this.filling && items.find(({ itemCode }) => !this.getItem(itemCode));
          if (isRefused && isPreviewAccount()) {
            tellPreview();
            answer.isTold = true;
          } else if (isRefused && removed && !answer.serverMessages?.length) {
            // Whatever else is said of the failure would be less.
            tellRemoved(removed);
            answer.isTold = true;
          }
          report();
          if (delaySync) apply();
        };
        if (!delaySync) apply();
        // Who has gone on meanwhile isn't stopped, and his screen isn't taken away.
        if (shown !== getShownScreen()) answer.adObject = undefined;
        if (answer.success && answer.adObject) showPromotion(answer.adObject, callbackFunction && finish);
        else finish();
      },
    });
  }

  /** Those that a request is about. */
  private findItems({ itemCode, ic }: Params): Item[] {
    return [itemCode ?? ic].flat().flatMap((code) => this.getItem(code as Code) ?? []);
  }

  /** What goes wrong here is reported, but the caller still gets his answer. */
  private takeChanges(envelope: SyncEnvelope): void {
    try {
      this.updateTree(envelope);
    } catch (error) {
      throwLater(error);
    }
  }

  /** One interval after the last answer with a new time the next one is asked for. The resume ends a pause. */
  startFrequentSynchronize(): void {
    const { synchronizeIntervall: interval, pausing } = App.config;
    if (interval && !pausing) this.delayedSync.delay(interval);
  }

  stopFrequentSynchronize(): void {
    if (this.delayedSync.pending) logInfo('Stopping sync.');
    else logDebug('No delayed sync available.');
    this.delayedSync.cancel();
  }

  /**
   * The next time is planned before asking: an answer that never comes must not be the end of it. A callback stands for
   * somebody who waits, also during a pause.
   */
  rotate(callbackFunction?: (answer: ClientAnswer) => void): void {
    this.startFrequentSynchronize();
    const backgroundRequest = callbackFunction === undefined;
    this.synchronize({ url: 'treeData', params: { renewSessionId: true }, backgroundRequest, callbackFunction });
  }

  // ------------------------------------------------------------------------------------ taking changes over

  /** The first filling, an item at a time when somebody waits for its end. */
  initTree(envelope?: SyncEnvelope, callback?: (success: boolean) => void): void {
    logDebug('Loading the full tree');
    if (envelope?.force) this.clearAppData();
    this.updateTree(envelope, callback);
  }

  updateTree(envelope?: SyncEnvelope, callback?: (success: boolean) => void): void {
    applyEnvelope(this, envelope ?? { force: false, data: [] }, callback);
  }

  /** Takes the time of an answer, tells the service, and waits for the next one. */
  setSyncTime(time: number): void {
    this.lastSyncTime = time;
    this.syncedAt = today();
    if (this.storeIsInitializing) return;
    this.startFrequentSynchronize();
    dispatch({
      controller: 'controllerApp',
      action: 'send',
      url: 'sync',
      params: { sy_ts: time },
      backgroundRequest: true,
    });
  }

  addItem(item: Item): void {
    this.itemList.push(item);
    this.items.set(String(item.itemCode), item);
  }

  addUser(user: User): void {
    this.userList.push(user);
    this.users.set(String(user.userCode), user);
  }

  /** The item is gone for the user. Screens that show it react to the event. */
  removeItem(itemCode: Code): void {
    const item = this.getItem(itemCode);
    if (!item) return;
    this.messagesList.removeMessages(itemCode);
    this.itemList = this.itemList.filter((other) => other !== item);
    this.items.delete(String(itemCode));
    this.fireEventInternal('AppStoreItemRemoved', [item]);
  }

  removeUserGroup(userGroupCode: Code, callback?: (success: boolean) => void): void {
    const group = this.getUserGroup(userGroupCode);
    this.userGroups = this.userGroups.filter((other) => other !== group);
    this.fireEvent('AppStoreUserGroupRemoved', userGroupCode);
    this.synchronize({
      url: 'userGroupData',
      timeout: 600_000,
      params: { action: 'delete', userGroupCode },
      callbackFunction: (answer) => {
        const { success } = answer;
        if (!isAnswered(answer)) tellFailure(answer);
        // The answer may have brought it back already.
        if (!success && group && !this.getUserGroup(userGroupCode)) {
          this.userGroups.push(group);
          this.fireEvent('AppStoreUserGroupsChanged');
        }
        callback?.(success);
      },
    });
  }

  /** Forgets everything that belongs to the user who was logged in. */
  clearAppData(): void {
    this.filling++;
    for (const item of this.itemList) item.destroy();
    this.lastSyncTime = undefined;
    this.syncedAt = undefined;
    this.itemList = [];
    this.items.clear();
    this.userList = [];
    this.users.clear();
    this.messagesList = new MessagesList();
  }

  /** With the tree goes what other stores hold of the user. */
  clearStorage(): void {
    emptySharedStores();
    registered('StoreViewHistory')?.removeAll();
    MandantConfig.removeAll();
    this.userGroups = [];
    this.checkLists = {};
  }

  fireEventInternal(event: TreeEventName, params: readonly unknown[]): void {
    if (this.storeIsInitializing) return;
    logDebug(`\n\nAppStore: Fire '${event}'\n`);
    this.fireEvent(event, ...params);
  }

  /** A screen that can't follow a change must not keep the others from theirs. */
  override fireEvent(name: TreeEventName, ...args: unknown[]): boolean {
    try {
      return super.fireEvent(name, ...args);
    } catch (error) {
      throwLater(error);
      return true;
    }
  }
}

/** The page's handler of errors hears of it, the caller doesn't. */
function throwLater(error: unknown): void {
  queueMicrotask(() => {
    throw error;
  });
}

const getShownScreen = () => registered('controllerViews')?.getActiveParams()?.viewObject;

/** The caller's callback runs when the promotion is closed. */
function showPromotion(adObject: object, onCancelAction?: () => void): void {
  if (!registered('controllerViews')) {
    onCancelAction?.();
    return;
  }
  openViewByName(
    'panelAds',
    { data: adObject, onCancelAction },
    { showRendered: false, anim: slideRight, history: false },
  );
}

register('TreeStore', new TreeStore());

App.addListener('AppMinutesTicker', () => {
  for (const item of lookup('TreeStore').itemList) item.keepUp();
});
