import { type Code, sameCode } from '../base/code.ts';
import { DelayedTask } from '../base/delayed-task.ts';
import { DataRecord } from '../base/record.ts';
import { dispatch, lookup, register, registered } from '../base/registry.ts';
import { Store } from '../base/store.ts';
import { openView } from '../base/views.ts';
import { alert } from '../core/alert.ts';
import { App } from '../core/app.ts';
import { formatDate, parseDate, SERVER_FORMAT } from '../core/dates.ts';
import { getStartOptions } from '../core/local-config.ts';
import { writeAmount } from '../core/numbers.ts';
import type { CostAnswer, CostPicture } from '../core/protocol.ts';
import { text } from '../core/texts.ts';
import { GROUP_EXPENSE } from '../model/cost-split.ts';
import type { Item } from '../model/item.ts';
import type { QueuedCost } from '../model/item-costs.ts';
import { shareStore } from '../model/shared-stores.ts';
import type { InAppNote } from './in-app-notes.ts';
import { isSameEntry, offlineQueue, type QueuedEntry } from './offline-queue.ts';
import type { ClientAnswer } from './request.ts';

declare module '../base/registry.ts' {
  interface Controllers {
    OfflineItems: OfflineItemsStore;
  }
}

/** A cost that waits for a connection, as the list of them shows it. */
interface OfflineRow extends Omit<QueuedEntry, 'split' | 'valuta'> {
  split: Code[];
  valuta?: Date;
  group: string;
  name: string;
  picture?: string;
  /** What the service doesn't know yet. */
  status: string;
}

export class OfflineItemsModel extends DataRecord<OfflineRow> {}

type Done = (success: boolean) => void;

/** Lets a form close before its entry goes out. */
const SOON = 1000;
const RETRY_PAUSE = 30_000;
const STATUS = { insert: 'notCreated', update: 'notChanged', delete: 'notDeleted' };

/** The costs that the service doesn't have yet. They are sent as soon as the client is connected again. */
class OfflineItemsStore extends Store<OfflineItemsModel> {
  override model = OfflineItemsModel;
  override sorters = [{ property: 'sorter' }];
  private isListening = false;
  private readonly next = new DelayedTask(() => this.checkItems());
  /** Those who wait for the batch that is on its way. */
  private waiting?: Done[];
  /** What the user knows to be refused, as JSON. */
  private readonly told = new Set<string>();

  override getGroupString({ data }: OfflineItemsModel): string {
    return data.group;
  }

  /** Runs at every log-in. */
  override initStore(): void {
    if (!this.isListening) {
      this.isListening = true;
      App.addListener('initializeServerDone', (success) => this.checkItems(success));
      lookup('TreeStore').addListener('AppStoreItemRemoved', (item) => this.cleanUpStore(item));
      offlineQueue.addListener('change', (itemCodes) => this.onQueueChange(itemCodes));
    }
    // What was on its way at a log-out may never be answered.
    this.waiting = undefined;
    // A start reports its end; a log-in doesn't.
    if (!App.config.resuming) this.syncSoon();
  }

  /** What waits counts in the balances. */
  private onQueueChange(itemCodes: string[]): void {
    this.loadItems();
    for (const itemCode of itemCodes) {
      const item = lookup('TreeStore').getItem(itemCode);
      item?.fireBalanceChange();
      item?.fireEvent('UpdatedCosts');
    }
  }

  loadItems(): void {
    this.clearFilter(true);
    this.loadRecords(offlineQueue.getAll().flatMap(toRow));
  }

  /** The entries of an item, to be counted among its costs. */
  getOfflineItems(itemCode: Code | undefined): QueuedCost[] {
    const item = lookup('TreeStore').getItem(itemCode);
    if (!item) return [];
    const entries = offlineQueue.getAll().filter((entry) => sameCode(entry.itemCode, itemCode));
    return entries.map((entry) => toCost(item, entry));
  }

  // ------------------------------------------------------------------------------------------------- sending

  /** Sends what waits, unless a developer wants to do it himself. */
  checkItems(success = true): void {
    const { hasConnection, pausing, appStatus } = App.config;
    if (!hasConnection || pausing || appStatus < 2 || getStartOptions().dev) return;
    // The line is still bad, and whoever keeps the page open neither starts nor resumes it again.
    if (!success) {
      this.syncSoon(RETRY_PAUSE);
      return;
    }
    if (lookup('TreeStore').syncedAt) this.cleanUpStore();
    this.loadItems();
    if (this.getCount() > 0) this.syncItems();
  }

  syncSoon(delay = SOON): void {
    this.next.delay(delay);
  }

  syncItems(callback?: Done): void {
    const callbacks = callback ? [callback] : [];
    if (this.waiting) {
      this.waiting.push(...callbacks);
      return;
    }
    this.waiting = callbacks;
    this.next.cancel();
    this.loadItems();
    const entries = offlineQueue.startSending(this.records.map(({ data }) => data.offlineId as number));
    lookup('TreeStore').synchronize({
      url: 'itemCostsData',
      params: { action: 'batch', list: JSON.stringify(entries.flatMap(toRow).map(toRequest)) },
      // What has been sent leaves the queue before it comes back with the item.
      delaySync: true,
      callbackFunction: (answer) => this.onAnswer(entries, answer),
    });
  }

  private onAnswer(entries: QueuedEntry[], answer: ClientAnswer & CostAnswer): void {
    const { success, successList = [], noAnswer, responseInvalid } = answer;
    const callbacks = this.waiting ?? [];
    this.waiting = undefined;
    const done = success ? entries.filter(({ offlineId }) => successList.some((id) => sameCode(id, offlineId))) : [];
    offlineQueue.drop(done);
    this.loadItems();
    for (const callback of callbacks) callback(success);
    notify(done.map(({ itemCode }) => itemCode));
    if (success) this.tellRefused(entries, callbacks.length > 0);
    // The service may have the entries all the same, and they must not count twice for long.
    if (noAnswer || responseInvalid) this.syncSoon(RETRY_PAUSE);
    else if (hasNews(entries)) this.syncSoon();
  }

  /** What was changed while it was on its way goes out again. Whoever sends by hand is told each time. */
  private tellRefused(sent: readonly QueuedEntry[], isByHand: boolean): void {
    const refused = offlineQueue.getAll().filter((entry) => sent.some((other) => isSameEntry(other, entry)));
    const news = refused.filter((entry) => isByHand || !this.told.has(JSON.stringify(entry)));
    for (const entry of news) this.told.add(JSON.stringify(entry));
    // The same answer may say that somebody has deleted the cost.
    if (news.length > 0) new DelayedTask(() => offerToChange(news)).delay(0);
  }

  /** Nobody can pay for an item that is gone, be it while the client runs or before it was started. */
  cleanUpStore(removed?: Item): void {
    const orphans = offlineQueue.getAll().filter((entry) => !findItem(entry));
    if (orphans.length === 0) return;
    offlineQueue.removeItems(orphans.map(({ itemCode }) => itemCode));
    alert({
      title: text('item.costs.offline.refused.title'),
      msg: text('item.costs.offline.itemGone.text', [describeAll(orphans, removed)]),
      ui: 'decline',
      force: true,
    });
  }
}

/** Whether something was entered or changed while the batch was on its way. */
function hasNews(sent: readonly QueuedEntry[]): boolean {
  return offlineQueue.getAll().some((entry) => findItem(entry) && !sent.some((other) => isSameEntry(other, entry)));
}

function findItem({ itemCode }: QueuedEntry): Item | undefined {
  return lookup('TreeStore').getItem(itemCode);
}

/** An entry whose item isn't there has no row. It stays, since the item may come back. */
function toRow(entry: QueuedEntry): OfflineRow[] {
  const item = findItem(entry);
  if (!item) return [];
  return [
    {
      ...entry,
      split: readList(entry.split),
      valuta: parseDate(entry.valuta),
      group: text('item.costs.title'),
      name: item.name,
      picture: item.getPicture(),
      status: text('offline.items.status') + text(`offline.items.status.${STATUS[entry.action] ?? STATUS.delete}`),
    },
  ];
}

function toRequest({ costsCode, costsIntervalCode, valuta, ...row }: OfflineRow): object {
  const codes = row.action === 'insert' ? {} : { costsCode, costsIntervalCode };
  return { ...row, ...codes, valuta: valuta && formatDate(valuta, SERVER_FORMAT) };
}

function toCost(item: Item, entry: QueuedEntry): QueuedCost {
  const { action, costType, costsCode } = entry;
  const split = readList<Code>(entry.split);
  const changes = readList<Partial<CostPicture>>(entry.pics);
  const stored = ((costsCode && item.getCost(costsCode)?.data.pictures) || []) as Partial<CostPicture>[];
  const isChanged = ({ picCode }: Partial<CostPicture>): boolean =>
    changes.some((change) => sameCode(change.picCode, picCode));
  return {
    ...entry,
    action,
    costsCode,
    // Only its answer was lost: the item has it already.
    ...item.costs.arrived?.find(({ insertId }) => insertId === entry.insertId),
    split: split.length === 0 && costType === GROUP_EXPENSE ? item.getUserCodes() : split,
    pictures: [...stored.filter((picture) => !isChanged(picture)), ...changes],
  };
}

function readList<T = Code>(json: string | undefined): T[] {
  try {
    const list: unknown = JSON.parse(json ?? '');
    return Array.isArray(list) ? list : [];
  } catch {
    return [];
  }
}

/** The period in which an entry stands among the costs of its item. What somebody has deleted stands in none. */
export function findPeriod({ itemCode, offlineId }: Pick<QueuedEntry, 'itemCode' | 'offlineId'>) {
  const periods = lookup('TreeStore').getItem(itemCode)?.getAllCosts().periods ?? [];
  return periods.find(({ object }) => object.costs.some(({ data }) => sameCode(data.offlineId, offlineId)));
}

/** The balances count these costs, but nobody else will ever see them. */
function offerToChange(entries: readonly QueuedEntry[]): void {
  const canChange = entries.some(findPeriod);
  dispatch({
    controller: 'controllerInstructions',
    action: 'showMessages',
    defaults: { highlight: 'box', ui: 'decline' },
    messages: {
      title: { text: text('item.costs.offline.refused.title') },
      text: text(`item.costs.offline.${canChange ? 'refused' : 'gone'}.text`, [describeAll(entries)]),
      force: true,
      hideOnMaskTap: false,
      buttonConfig: [
        ...(canChange ? [{ text: text('change'), ui: 'confirm' as const, callback: showQueue }] : []),
        { text: text('item.costs.offline.refused.drop'), callback: () => offlineQueue.drop(entries) },
        { text: text('later') },
      ],
    },
  });
}

/** With the names of their items, as far as they are known: `removed` has just left the tree. */
function describeAll(entries: readonly QueuedEntry[], removed?: Item): string {
  const nameOf = (entry: QueuedEntry): string | undefined =>
    sameCode(removed?.itemCode, entry.itemCode) ? removed?.name : findItem(entry)?.name;
  const describe = (entry: QueuedEntry): string =>
    [nameOf(entry), entry.info, writeAmount(entry.value)].filter(Boolean).join(', ');
  return entries.map(describe).join('; ');
}

function showQueue(): void {
  const viewport = lookup('viewport');
  viewport.leaveFor(() => openView('panelOfflineItems'), viewport.activeCode);
}

/** Tells once for each item that its costs have arrived. */
function notify(itemCodes: readonly Code[]): void {
  const messages: InAppNote[] = [...new Set(itemCodes.map(String))].map((code) => ({
    config: { code, msgType: 'newItemMessage' },
    message: {
      pic: lookup('TreeStore').getItem(code)?.getPicture(),
      title: text('item.costs.offline.sync.info.title'),
      msg: text('item.costs.offline.sync.info.text'),
    },
  }));
  if (messages.length > 0) registered('controllerInAppNotification')?.showMessages({ messages });
}

/** Made without `create`, which would start it before anybody has logged in. */
export const OfflineItems = shareStore(new OfflineItemsStore());

register('OfflineItems', OfflineItems);
