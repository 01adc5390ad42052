import { type Code, sameCode } from '../base/code.ts';
import { Observable } from '../base/observable.ts';
import { App } from '../core/app.ts';
import { createInsertId } from '../core/helpers.ts';
import { StoreLocalStorage } from '../core/storage.ts';

const KEY = 'vexa.com.app.offlineItems';
/** The length of "2024-03-15". */
const DATE = 10;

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
  /** JSON, of a changed cost: what the user has changed. Without it all is taken as it stands here. */
  changedFields?: string;
  serverTimeDiff?: number;
  userCode: Code;
  sorter: string;
  modifyTime: string;
  offlineId?: number;
  /** Of a new cost: under the same one the service never adds a second. */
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
  /** What the service has carried out since the page was opened: a form may still be open with it. */
  private readonly done = new Map<number, QueuedEntry>();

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
   * Queues an entry, or puts it in the place of the one with its `offlineId`. One that the service has carried out
   * meanwhile is queued anew. Answers whether the entry is kept.
   */
  put(entry: QueuedEntry): boolean {
    return this.change((queue) => {
      const key = String(entry.itemCode);
      const costs = queue[key]?.costs ?? [];
      const place = costs.findIndex(({ offlineId }) => offlineId === entry.offlineId);
      const former = costs[place] ?? this.done.get(entry.offlineId ?? 0);
      if (entry.offlineId && !former) return [];
      const kept = { ...entry, isSent: former?.isSent, insertId: entry.insertId ?? former?.insertId };
      if (kept.action === 'insert') kept.insertId ??= createInsertId();
      if (former) kept.changedFields = joinLists(former.changedFields, entry.changedFields);
      // The service asks whether an entry is dated the day on which it was made.
      if (former?.valuta.slice(0, DATE) === entry.valuta.slice(0, DATE)) kept.modifyTime = former.modifyTime;
      if (place >= 0) costs[place] = kept;
      else costs.push({ ...kept, offlineId: this.getNextId(queue) });
      queue[key] = { costs };
      return [key];
    });
  }

  /** The user doesn't want the entry any more. A new cost that the service may know is to be deleted there. */
  withdraw(offlineId: number): boolean {
    return this.change((queue) => {
      const changed: string[] = [];
      for (const [key, { costs }] of Object.entries(queue)) {
        const place = costs.findIndex((entry) => entry.offlineId === offlineId);
        if (place < 0) continue;
        const entry = costs[place] as QueuedEntry;
        costs.splice(place, 1, ...(isKnown(entry) ? [toDeletion(entry)] : []));
        changed.push(key);
      }
      const sent = this.done.get(offlineId);
      if (changed.length > 0 || !sent || !isKnown(sent)) return changed;
      const key = String(sent.itemCode);
      queue[key] ??= { costs: [] };
      queue[key].costs.push({ ...toDeletion(sent), offlineId: this.getNextId(queue) });
      return [key];
    });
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

  /** The service has carried these out. One that was changed since it was sent stays and is sent again. */
  finish(entries: readonly QueuedEntry[]): void {
    for (const entry of entries) this.done.set(entry.offlineId as number, entry);
    this.drop(entries);
  }

  /** The user gives up what the service has refused, unless it was changed since. */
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

  /** A form that is open with an entry must never meet another one under the same id. */
  private getNextId(queue: StoredQueue): number {
    const ids = Object.values(queue).flatMap(({ costs }) => costs.map(({ offlineId }) => offlineId ?? 0));
    return Math.max(0, ...ids, ...this.done.keys()) + 1;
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

function joinLists(first?: string, second?: string): string | undefined {
  return first && second && JSON.stringify([...new Set([...JSON.parse(first), ...JSON.parse(second)])]);
}

function listOwn(queue: StoredQueue): QueuedEntry[] {
  const { myUserCode } = App.config;
  return Object.values(queue).flatMap(({ costs }) => costs.filter(({ userCode }) => sameCode(userCode, myUserCode)));
}

function isKnown({ action, isSent }: QueuedEntry): boolean {
  return action === 'insert' && isSent === true;
}

/** By its `insertId`, since the client never heard its code. */
function toDeletion(entry: QueuedEntry): QueuedEntry {
  return { ...entry, action: 'delete', costsCode: undefined, costsIntervalCode: undefined };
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
