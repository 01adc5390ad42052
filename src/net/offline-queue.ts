import { type Code, sameCode } from '../base/code.ts';
import { Observable } from '../base/observable.ts';
import { App } from '../core/app.ts';
import { createInsertId } from '../core/helpers.ts';
import { StoreLocalStorage } from '../core/storage.ts';
import { COST_FIELDS, withKind } from '../model/cost.ts';

const KEY = 'vexa.com.app.offlineItems';

/** A cost that waits for a connection: the request of the cost form, and what the queue adds. */
export interface QueuedEntry {
  action: 'insert' | 'update' | 'delete';
  itemCode: Code;
  /** "Y-m-d H:i:s", and so is `modifyTime`. */
  valuta: string;
  value: number;
  costType: number;
  info: string;
  /** JSON, and so are `timezone` and `pics`. */
  split: string;
  /** How often the cost recurs; 0: once. */
  interval?: number;
  /** -1: entered without a connection. */
  costsCode?: Code;
  costsIntervalCode?: Code;
  savings?: 0 | 1;
  movements?: 0 | 1;
  bookings?: 0 | 1;
  timezone?: string;
  pics?: string;
  /** JSON: what the user has changed since he opened the cost. Without it all is taken as it stands here. */
  changedFields?: string;
  /** JSON: what a stored cost said when the user opened it. */
  before?: string;
  /** When the user made his newest change, in seconds on the service's clock: another device may have changed it since. */
  changeTime?: number;
  serverTimeDiff?: number;
  userCode: Code;
  sorter: string;
  modifyTime: string;
  offlineId?: number;
  /** Stays the same until the service has the entry, and under the same one it carries nothing out twice. */
  insertId?: string;
  /** The service may know the new cost already, even if its answer never came. */
  isSent?: boolean;
}

type StoredQueue = Record<string, { costs: QueuedEntry[] }>;

interface QueueEvents {
  /** In this page or in another one. */
  change: [itemCodes: string[]];
}

/** The costs that the device keeps until the service has them. Each user sees only his own. */
export class OfflineQueue extends Observable<QueueEvents> {
  private queue?: StoredQueue;

  constructor() {
    super();
    globalThis.window?.addEventListener('storage', ({ key }) => {
      if (key === KEY || key === null) this.readAgain();
    });
  }

  private readAgain(): void {
    const before = this.queue ?? {};
    this.queue = undefined;
    this.fireEvent('change', [...new Set([...Object.keys(before), ...Object.keys(this.getQueue())])]);
  }

  getAll(): QueuedEntry[] {
    return listOwn(this.getQueue());
  }

  private getQueue(): StoredQueue {
    this.queue ??= readQueue();
    return this.queue;
  }

  /**
   * Queues an entry, or puts it in the place of the one with its `insertId`. What was opened from the queue and isn't
   * there any more was sent, perhaps by another page: it is queued anew. Answers whether the device could write that.
   */
  put(entry: QueuedEntry): boolean {
    return this.change((queue) => {
      const key = String(entry.itemCode);
      const costs = queue[key]?.costs ?? [];
      const { insertId = createInsertId(), changedFields } = entry;
      const place = costs.findIndex((other) => other.insertId === insertId);
      const former = costs[place];
      const isSent = entry.isSent || (former ? former.isSent : entry.offlineId !== undefined);
      const kept = {
        ...entry,
        ...(former && pickUnchanged(former, changedFields)),
        insertId,
        isSent,
        changedFields: former ? joinLists(former.changedFields, changedFields) : changedFields,
        // Several changes that wait are one to the service.
        before: former ? former.before : entry.before,
        offlineId: former?.offlineId ?? getNextId(queue),
      };
      const isUnheardOf = former?.action === 'insert' && !isSent;
      const replacement = entry.action === 'delete' && isUnheardOf ? [] : [kept];
      costs.splice(former ? place : costs.length, 1, ...replacement);
      queue[key] = { costs };
      return [key];
    });
  }

  /** The user doesn't want the entry any more. Answers whether there was one. */
  withdraw(offlineId: number): boolean {
    const entry = this.getAll().find((kept) => kept.offlineId === offlineId);
    return entry !== undefined && this.put(toDeletion(entry));
  }

  /** Answers the entries of a batch as they are kept while it is on its way. */
  startSending(offlineIds: readonly number[]): QueuedEntry[] {
    const isMeant = ({ offlineId }: QueuedEntry): boolean => offlineIds.includes(offlineId as number);
    this.change((queue) => {
      const fresh = listOwn(queue).filter((entry) => entry.action === 'insert' && !entry.isSent && isMeant(entry));
      for (const entry of fresh) entry.isSent = true;
      return fresh.map(({ itemCode }) => String(itemCode));
    });
    return this.getAll().filter(isMeant);
  }

  /** The service has carried these out, or the user gives them up. One that was changed since it was sent stays. */
  drop(entries: readonly QueuedEntry[]): void {
    this.removeWhere((entry) => entries.some((refused) => isSameEntry(refused, entry)));
  }

  removeItems(itemCodes: readonly Code[]): void {
    this.removeWhere(({ itemCode }) => itemCodes.some((code) => sameCode(code, itemCode)));
  }

  /** Of the user; what others have entered on this device waits for them. */
  clear(): void {
    this.removeWhere(() => true);
  }

  private removeWhere(test: (entry: QueuedEntry) => boolean): void {
    this.change((queue) => {
      const gone = new Set(listOwn(queue).filter(test));
      for (const node of Object.values(queue)) node.costs = node.costs.filter((entry) => !gone.has(entry));
      return [...gone].map(({ itemCode }) => String(itemCode));
    });
  }

  /** The device holds the truth: another page may have changed it. `edit` answers the items whose entries it changes. */
  private change(edit: (queue: StoredQueue) => string[]): boolean {
    this.queue = undefined;
    const queue = readQueue();
    const changed = edit(queue);
    if (changed.length === 0 || !writeQueue(queue)) return false;
    this.fireEvent('change', [...new Set(changed)]);
    return true;
  }
}

export function isSameEntry(first: QueuedEntry, second: QueuedEntry): boolean {
  return JSON.stringify(first) === JSON.stringify(second);
}

function getNextId(queue: StoredQueue): number {
  const ids = Object.values(queue).flatMap(({ costs }) => costs.map(({ offlineId }) => offlineId ?? 0));
  return Math.max(0, ...ids) + 1;
}

/** What the form leaves as it was: another page may have changed it. */
function pickUnchanged(former: QueuedEntry, changedFields?: string): Partial<QueuedEntry> {
  if (!changedFields) return {};
  const changed = withKind(JSON.parse(changedFields));
  return Object.fromEntries(COST_FIELDS.filter((name) => !changed.includes(name)).map((name) => [name, former[name]]));
}

function joinLists(first?: string, second?: string): string | undefined {
  return first && second && JSON.stringify([...new Set([...JSON.parse(first), ...JSON.parse(second)])]);
}

function listOwn(queue: StoredQueue): QueuedEntry[] {
  const { myUserCode } = App.config;
  return Object.values(queue).flatMap(({ costs }) => costs.filter(({ userCode }) => sameCode(userCode, myUserCode)));
}

/** What is new is deleted by its `insertId`, since the client never heard its code. */
function toDeletion(entry: QueuedEntry): QueuedEntry {
  const codes = entry.action === 'insert' ? { costsCode: undefined, costsIntervalCode: undefined } : {};
  return { ...entry, ...codes, action: 'delete' };
}

function readQueue(): StoredQueue {
  const stored = StoreLocalStorage.getItem<StoredQueue>(KEY);
  const nodes = typeof stored === 'object' ? Object.entries(stored) : [];
  return Object.fromEntries(nodes.filter(([, node]) => Array.isArray(node?.costs)));
}

function writeQueue(queue: StoredQueue): boolean {
  const nodes = Object.entries(queue).filter(([, { costs }]) => costs.length > 0);
  if (nodes.length === 0) {
    StoreLocalStorage.removeItem(KEY);
    return true;
  }
  const outcome = { isWritten: false };
  StoreLocalStorage.setItem(KEY, Object.fromEntries(nodes), (isWritten) => Object.assign(outcome, { isWritten }));
  return outcome.isWritten;
}

export const offlineQueue = new OfflineQueue();
