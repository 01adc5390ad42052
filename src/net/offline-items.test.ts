/*
 * Exercises the offline queue and its store together, with the tree, the notes and the message box
 * replaced by fakes. An entry goes in through `add` or `store()`, a batch that goes out lands in
 * `sent`, and `answer` plays the service by answering the oldest one. Time is fake, so delayed
 * sends and messages happen only when a test moves the clock. The queue and the store are shared
 * by all tests, so the fakes and listeners are set up once and the state is put back before each
 * test.
 */
import { beforeAll, beforeEach, describe, expect, it, vi } from 'vitest';
import type { Code } from '../base/code.ts';
import { lookup } from '../base/registry.ts';
import { registerFake } from '../base/testing/registry-fake.ts';
import { answerRequest } from '../base/testing/requests.ts';
import { App } from '../core/app.ts';
import { MemoryStorage } from '../core/testing/memory-storage.ts';
import { loadTexts } from '../core/testing/texts.ts';
import type { Item } from '../model/item.ts';
import { OfflineItems } from './offline-items.ts';
import './offline-store.ts';
import { OfflineQueue, offlineQueue, type QueuedEntry } from './offline-queue.ts';
import type { TreeRequest } from './tree.ts';

/**
 * Has to be the queue's own key: one test writes another user's entries straight into the storage
 * and reads them back there.
 */
const KEY = 'vexa.com.app.offlineItems';
const ME = 7;
/** A cost that somebody else has deleted. */
const DELETED = 66;

/** Batches on their way, the oldest first. */
const sent: TreeRequest[] = [];
const showMessages = vi.fn();
const tell = vi.fn();
const treeListeners: ((removed?: Item) => void)[] = [];
let items: Set<number>;

/**
 * Offers what the queue's listeners, the rows and `findPeriod` ask of an item.
 */
const createItem = (itemCode: Code): Item =>
  ({
    itemCode,
    name: `Item ${itemCode}`,
    getPicture() {},
    fireBalanceChange() {},
    fireEvent() {},
    getAllCosts: () => ({ periods: [{ object: { costs: listCosts() } }] }),
  }) as never;
/**
 * Mirrors the waiting entries as costs, since `findPeriod` looks for an `offlineId` among them.
 * Those with the code `DELETED` are left out, so they have no period and can't be offered for a
 * change.
 */
const listCosts = (): object[] =>
  offlineQueue.getAll().flatMap((data) => (data.costsCode === DELETED ? [] : [{ data }]));

const readSent = (request = sent[0]): QueuedEntry[] => JSON.parse(String(request?.params?.list));
/**
 * `shift` runs before the answer is handled, so a batch that is sent in reaction to it is the next
 * one in `sent`.
 */
const answer = (result: object): void => answerRequest(sent.shift(), result);
const store = () => lookup('controllerOfflineStore');

/**
 * A new cost of the current user. It has neither `offlineId` nor `insertId`, so the queue takes it
 * for a new entry and gives it both.
 */
function createEntry(values: Partial<QueuedEntry> = {}): QueuedEntry {
  return {
    action: 'insert',
    itemCode: 10,
    valuta: '2027-03-28 12:30:00',
    value: 20,
    costType: 1,
    info: 'Diesel',
    split: '["7","8"]',
    costsCode: -1,
    userCode: ME,
    sorter: '10_10_2027-03-28 12:30:00',
    modifyTime: '2027-03-28 12:30:00',
    ...values,
  };
}

/** Answers the entry's `offlineId`. */
function add(values?: Partial<QueuedEntry>): number {
  expect(store().addCostItem({ item: createEntry(values) })).toBe(true);
  // The newest entry has the highest id, because the queue counts on from the highest one in the
  // storage.
  return Math.max(...offlineQueue.getAll().map(({ offlineId }) => offlineId as number));
}

const find = (offlineId: number): QueuedEntry => offlineQueue.getAll().find((entry) => entry.offlineId === offlineId)!;
const queued = () => offlineQueue.getAll().map(({ action, info, value }) => [action, info, value]);

beforeAll(() => {
  loadTexts();
  vi.useFakeTimers();
  // With this set, `initStore` plans no batch of its own but waits for `initializeServerDone`,
  // which the tests fire themselves.
  App.config.resuming = 1;
  registerFake('controllerInAppNotification', { showMessages });
  registerFake('controllerInstructions', { showMessages: tell });
  registerFake('TreeStore', {
    // Codes arrive as numbers from the entries but as strings from the queue's `change` event,
    // hence the conversion.
    getItem: (code?: Code | null) => (items.has(Number(code)) ? createItem(code as Code) : undefined),
    synchronize: (request: TreeRequest) => void sent.push(request),
    addListener: (_name: unknown, fn?: () => void) => treeListeners.push(fn!),
  });
  // Must follow the fakes, since it looks up the tree at once to listen to it. It adds its
  // listeners only the first time, so once is enough for all tests.
  OfflineItems.initStore();
});

beforeEach(() => {
  vi.stubGlobal('localStorage', new MemoryStorage());
  // `checkItems` sends nothing without a connection, during a pause or with an `appStatus` below
  // 2.
  Object.assign(App.config, { myUserCode: ME, appStatus: 2, hasConnection: true, pausing: false });
  // The new storage is empty already; this makes the queue forget the copy that it has read from
  // the former one.
  offlineQueue.clear();
  items = new Set([10, 12]);
  // A batch left without an answer would keep the store waiting, and the next `syncItems` would
  // merely join it. The timers are cleared afterwards because an answer may start some.
  while (sent.length > 0) answer({ success: false });
  vi.clearAllTimers();
  showMessages.mockClear();
  tell.mockClear();
});

describe('after a start', () => {
  it('everything goes out in one batch, and what the service has carried out is told once for each item', () => {
    const ids = [add(), add({ info: 'Tolls' }), add({ itemCode: 12, info: 'Berth', split: 'null' })];
    App.fireEvent('initializeServerDone', false, 'resume');
    expect(sent).toEqual([]);
    App.fireEvent('initializeServerDone', true, 'resume');
    expect(sent).toHaveLength(1);
    // The row's lists and date are turned back for the request: `split` is a real list by now, and
    // "null" has become an empty one.
    expect(readSent()).toMatchObject([
      { action: 'insert', valuta: '2027-03-28 12:30:00', split: ['7', '8'] },
      { info: 'Tolls' },
      { info: 'Berth', split: [] },
    ]);
    // The -1 stands for a cost without a code, so an insert goes out without it.
    expect(readSent()[0]).not.toHaveProperty('costsCode');
    // One id comes back as a number and one as a string; both must be recognized. They belong to
    // the same item, so a single note follows.
    answer({ success: true, successList: [ids[0], String(ids[1])] });
    expect(queued()).toEqual([['insert', 'Berth', 20]]);
    expect(showMessages.mock.calls.map(([{ messages }]) => messages.map(({ config }: never) => config))).toEqual([
      [{ code: '10', msgType: 'newItemMessage' }],
    ]);
    vi.runOnlyPendingTimers();
    expect(sent, 'what was refused waits for the next start').toEqual([]);
  });

  it('what waits goes out later when the line was still bad', () => {
    add();
    // Drops whatever `add` has planned, so that only the retry after the bad start can send the
    // batch. Its pause is 30 seconds, well within the 60 below.
    vi.clearAllTimers();
    App.fireEvent('initializeServerDone', false, 'resume');
    vi.advanceTimersByTime(60_000);
    expect(sent).toHaveLength(1);
  });
});

it('what the service refuses is told once, or whenever it is sent by hand, and can be given up', () => {
  const refused = add({ info: 'Ferry' });
  // The first round tells, the second is silent because the same entry was told before, and the
  // third tells again because a callback means sending by hand: two messages.
  for (const callback of [undefined, undefined, () => {}]) {
    OfflineItems.syncItems(callback);
    answer({ success: true, successList: [] });
    vi.advanceTimersByTime(0);
  }
  expect(tell).toHaveBeenCalledTimes(2);
  const [, discard] = tell.mock.lastCall?.[0].messages.buttonConfig ?? [];
  // It was changed meanwhile: the service hasn't seen that.
  store().addCostItem({ item: { ...find(refused), value: 30 } });
  // `drop` compares whole entries, so the one with the value 30 no longer matches the refused one
  // and stays. Its next refusal counts as news for the same reason.
  discard.callback();
  expect(queued()).toEqual([['insert', 'Ferry', 30]]);
  OfflineItems.syncItems();
  answer({ success: true, successList: [] });
  vi.advanceTimersByTime(0);
  tell.mock.lastCall?.[0].messages.buttonConfig[1].callback();
  expect([queued(), tell.mock.calls.length]).toEqual([[], 3]);
});

it('the refused change of a cost that is gone can only be given up', () => {
  add({ action: 'update', costsCode: DELETED });
  OfflineItems.syncItems();
  answer({ success: true, successList: [] });
  vi.advanceTimersByTime(0);
  const buttons = tell.mock.lastCall?.[0].messages.buttonConfig;
  // Without a period there is no button for changing, so giving up comes first and "later" second.
  expect(buttons).toHaveLength(2);
  buttons[0].callback();
  expect(queued()).toEqual([]);
});

it('shows and sends only what belongs to the user and to an item that is there', () => {
  const others = { 10: { costs: [{ itemCode: 10, userCode: 8, offlineId: 4 }] } };
  localStorage.setItem(KEY, JSON.stringify(others));
  add({ itemCode: 12 });
  add({ itemCode: 13, info: 'Not there' });
  OfflineItems.loadItems();
  // The new id is 5 because the other user's 4 counts too: ids are unique on the device, not just
  // for each user.
  expect(OfflineItems.records.map(({ data }) => [data.offlineId, data.name])).toEqual([[5, 'Item 12']]);
  items.delete(12);
  // The item has left the tree by now, so its name can only come from the listener's argument.
  // Item 13 was never there and is described without a name.
  for (const onItemRemoved of treeListeners) onItemRemoved(createItem(12));
  expect(JSON.parse(localStorage.getItem(KEY) ?? '')).toEqual(others);
  const told = tell.mock.calls.map(([{ messages }]) => messages[0].text);
  expect(told).toEqual([expect.stringMatching(/Item 12, Diesel, 20\.00; Not there, 20\.00/)]);
});

it.each([
  ['adds up', '["value"]', '["info","value"]', '["value","info"]'],
  ['stays away once it was missing: then all counts', undefined, '["info"]', undefined],
])('the list of what was changed in an entry that waits %s', (_, first, second, kept) => {
  const offlineId = add({ action: 'update', costsCode: 5, changedFields: first });
  store().addCostItem({ item: { ...find(offlineId), changedFields: second } });
  expect(offlineQueue.getAll().map(({ changedFields }) => changedFields)).toEqual([kept]);
});

it('an entry that is open in a form is never taken for another one, whatever another page has done meanwhile', () => {
  const offlineId = add({ info: 'Ferry' });
  const form = find(offlineId);
  // A second queue on the same storage stands in for another page.
  new OfflineQueue().drop([form]);
  // The storage is empty again, so the count restarts and the id is reused. That is why entries
  // are matched by `insertId`.
  expect(add({ info: 'Fuel', value: 88 })).toBe(offlineId);
  expect(store().addCostItem({ item: { ...form, value: 30 } })).toBe(true);
  expect(queued()).toEqual([
    ['insert', 'Fuel', 88],
    ['insert', 'Ferry', 30],
  ]);
  // The entry was queued anew from a form, so it counts as possibly sent. Its deletion therefore
  // has to reach the service instead of just vanishing.
  expect(store().addCostItem({ item: { ...form, action: 'delete' } })).toBe(true);
  expect(queued()).toEqual([
    ['insert', 'Fuel', 88],
    ['delete', 'Ferry', 20],
  ]);
  expect(offlineQueue.getAll()[1]?.insertId).toBe(form.insertId);
});

it('of an entry that is open in two pages, each saves only what was changed there', () => {
  const form = find(add({ info: 'Ferry' }));
  new OfflineQueue().put({ ...form, value: 88, changedFields: '["value"]' });
  // The form still holds the value 20, but lists only `info` as changed, so the 88 of the other
  // page is kept.
  store().addCostItem({ item: { ...form, info: 'Ferry and back', changedFields: '["info"]' } });
  expect(queued()).toEqual([['insert', 'Ferry and back', 88]]);
});

it('what the service never heard of is deleted without a trace', () => {
  const ids = [add(), add({ info: 'Tolls' })];
  expect(store().removeCostItem({ offlineId: ids[0]! })).toBe(true);
  expect(store().removeCostItem({ offlineId: 99 })).toBe(false);
  store().addCostItem({ item: { ...find(ids[1]!), action: 'delete' } });
  expect(queued()).toEqual([]);
});

it('says when the device is full', () => {
  add();
  // This storage is empty too, so it's the small limit that makes the write fail.
  vi.stubGlobal('localStorage', new MemoryStorage(100));
  expect(store().addCostItem({ item: createEntry() })).toBe(false);
});

it('whatever is lost on the way, the service ends up with what the user wants', () => {
  for (let seed = 1; seed <= 25; seed++) {
    const random = makeRandom(seed);
    const service = new FakeService();
    const wanted = new Map<string, number>();
    /** What a form was opened with. It may be saved much later. */
    let form: QueuedEntry | undefined;

    const enter = (): void => {
      // Names stay unique because `wanted` never shrinks: a deleted cost remains in it with the
      // value 0.
      const info = `Cost ${wanted.size}`;
      wanted.set(info, 1 + random(99));
      add({ info, value: wanted.get(info) });
    };
    const open = (): void => {
      // An open form stays open, and an index past the end of the list opens none.
      form ??= offlineQueue.getAll().filter(({ action }) => action !== 'delete')[random(4)];
    };
    const save = (): void => {
      if (!form) return;
      wanted.set(form.info, 1 + random(99));
      // The form doesn't know what was sent.
      const { isSent: _sent, ...entry } = form;
      expect(store().addCostItem({ item: { ...entry, value: wanted.get(form.info) as number } })).toBe(true);
      form = undefined;
    };
    const remove = (): void => {
      if (!form) return;
      wanted.set(form.info, 0);
      const { isSent: _sent, ...entry } = form;
      // A new cost is deleted by its `insertId`. If -1 were left in, the service would take it for
      // a code and delete nothing.
      const costsCode = form.action === 'insert' ? undefined : form.costsCode;
      expect(store().addCostItem({ item: { ...entry, costsCode, action: 'delete' } })).toBe(true);
      form = undefined;
    };
    const changeStored = (): void => {
      const [code, cost] = [...service.costs][random(4)] ?? [];
      // A cost with a waiting entry is left alone, and so are all while a form is open; otherwise
      // two entries could compete for one cost and `wanted` couldn't tell which wins.
      if (!cost || form || offlineQueue.getAll().some(({ info }) => info === cost.info)) return;
      wanted.set(cost.info, 1 + random(99));
      add({ action: 'update', costsCode: code, info: cost.info, value: wanted.get(cost.info) });
    };
    // The last three are the fates of a batch: carried out and answered, carried out with its
    // answer lost, and lost before it arrived. After the second one the same entries come again.
    const steps = [
      enter,
      open,
      save,
      remove,
      changeStored,
      () => OfflineItems.syncItems(),
      () => sent.length > 0 && answer(service.carryOut(readSent())),
      () => sent.length > 0 && service.carryOut(readSent()) && answer({ success: false, noAnswer: true }),
      () => sent.length > 0 && answer({ success: false, noAnswer: true }),
    ];
    for (let step = 0; step < 80; step++) steps[random(steps.length)]?.();
    save();
    // Now nothing gets lost. Each round answers what is on its way, then moves the clock past the
    // retry pause so that the rest goes out.
    for (let round = 0; round < 5; round++) {
      while (sent.length > 0) answer(service.carryOut(readSent()));
      vi.advanceTimersByTime(60_000);
    }
    expect(queued(), `seed ${seed}`).toEqual([]);
    const kept = [...wanted].filter(([, value]) => value > 0);
    const costs = [...service.costs.values()].map(({ info, value }) => [info, value]);
    expect(costs.sort(), `seed ${seed}`).toEqual(kept.sort());
  }
});

/** Keeps costs by the rules that the queue relies on. */
class FakeService {
  readonly costs = new Map<number, QueuedEntry>();
  /**
   * Codes by `insertId`, kept even after a deletion so that a late copy can't bring the cost back.
   */
  private readonly added = new Map<string, number>();
  private lastCode = 0;

  carryOut(batch: QueuedEntry[]): object {
    for (const entry of batch) this.write(entry);
    // Entries that changed nothing are reported too, or the client would keep them forever.
    return { success: true, successList: batch.map(({ offlineId }) => offlineId) };
  }

  private write(entry: QueuedEntry): void {
    const { action, insertId = '', costsCode } = entry;
    const known = Number(costsCode ?? 0) || this.added.get(insertId);
    const code = known ?? ++this.lastCode;
    if (insertId) this.added.set(insertId, code);
    if (action === 'delete') this.costs.delete(code);
    else if (known === undefined || this.costs.has(code)) this.costs.set(code, entry);
  }
}

/** Whole numbers below a limit, the same ones for each seed. */
function makeRandom(seed: number): (limit: number) => number {
  let state = seed;
  return (limit) => {
    // The product stays far below 2^53, so it is exact. Seed 1 gives 48271, and with a limit of 9
    // that is 4. A seed of 0 would yield nothing but zeros.
    state = (state * 48_271) % 2_147_483_647;
    return state % limit;
  };
}
