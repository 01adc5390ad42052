/*
 * Lets three members write at random to one real service and checks that their synchronised trees
 * don't drift apart. A Member pairs a TestClient with a TreeStore of its own, makeWrite thinks up
 * a request that suits an item, and ask sends it and feeds the answer to the tree. Some answers
 * are dropped, and the service is killed and restarted halfway. At the end each tree is compared,
 * by way of describeTree, with one built from nothing for the same person, and the balances are
 * compared across people.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import type { AnyAnswer } from '../service/testing/client.ts';
import { TestClient } from '../service/testing/client.ts';
import type { Code } from '../src/base/code.ts';
import type { Item } from '../src/model/item.ts';
import { makeRandom } from '../src/model/testing/item.ts';
import type { TreeStore } from '../src/net/tree.ts';
import { Service } from './journey.ts';

const HOUR = 60 * 60 * 1000;
/**
 * Keep this even: the service is killed at the step equal to half of it, here 75, and an odd
 * number would never hit that step.
 */
const STEPS = 150;

/** Somebody's client without its screens: the synchronised tree, fed by the answers of the service. */
class Member {
  readonly client: TestClient;
  tree!: TreeStore;
  /**
   * Does nothing until start has made a tree whose timer can be stopped.
   */
  private stop = (): void => {};

  constructor(
    private readonly service: Service,
    readonly email: string,
  ) {
    this.client = new TestClient(service.address);
  }

  /** Each has his own copy of all modules, as each browser has. */
  async start(): Promise<this> {
    // The reset has to come before the imports, which are dynamic for this reason. Without it all
    // members would get the same registry and share one TreeStore.
    vi.resetModules();
    const { lookup } = await import('../src/base/registry.ts');
    const { registerFake } = await import('../src/base/testing/registry-fake.ts');
    // The fake goes into the fresh registry before tree.ts is loaded, so that the store finds a
    // controllerApp there.
    registerFake('controllerApp', { send: vi.fn(), initComponent: vi.fn() });
    await import('../src/net/tree.ts');
    this.tree = lookup('TreeStore');
    this.stop = () => this.tree.stopFrequentSynchronize();
    // Ends the repeated synchronising with the test, even when an expectation fails.
    onTestFinished(this.stop);
    const { sync } = await this.client.send('account', { action: 'init', email: this.email });
    this.tree.initTree(sync);
    return this;
  }

  async logIn(): Promise<this> {
    expect(await this.client.logIn(this.email, 'korvalta')).toMatchObject({ success: true });
    return this.start();
  }

  /** `isLost`: the service does what it is asked, but its answer never arrives. */
  async ask(path: string, params: object = {}, isLost = false): Promise<AnyAnswer | undefined> {
    // Both are read before sending, so the request states what this tree holds at that moment and
    // the service can answer with what is newer.
    const { messagesList, lastSyncTime } = this.tree;
    try {
      const request = { sy_id: messagesList.getKey(), sy_ts: lastSyncTime, ...params };
      const answer = await this.client.send(path, request);
      // A lost answer leaves the tree and its sync time as they were. It is still returned, so
      // that the caller can count the write.
      if (answer.sync && !isLost) this.tree.updateTree(answer.sync);
      return answer;
    } catch {
      // The service was killed meanwhile.
      return undefined;
    }
  }

  async startAgain(): Promise<Member> {
    const other = new Member(this.service, this.email);
    // The cookies carry the session over, so the new member is the same person without another
    // log-in, but with an empty tree.
    for (const [name, value] of this.client.cookies) other.client.cookies.set(name, value);
    return other.start();
  }
}

const timezone = JSON.stringify({ name: 'Europe/Berlin', offset: -60 });
/**
 * Gives a full hour in UTC as "YYYY-MM-DD HH:MM". At 10:40, two hours ahead is floor(10.67 + 2) =
 * 12, so 12:00.
 */
const fromNow = (hours: number): string =>
  new Date(Math.floor(Date.now() / HOUR + hours) * HOUR).toISOString().slice(0, 16).replace('T', ' ');

/** Writes of every kind about one item, at random. */
function makeWrite(random: () => number, item: Item, everybody: Member[]): [path: string, params: object] | undefined {
  const { itemCode } = item;
  const upTo = (count: number): number => Math.floor(random() * count);
  // An empty list gives undefined, because upTo(0) is 0 and there is no entry there. The writes
  // below depend on this to notice that there is nothing to change.
  const pick = <T>(list: readonly T[]): T | undefined => list[upTo(list.length)];
  // Belongs to the write, not to the sending: a write that is sent twice carries the same id both
  // times.
  const insertId = `test_${random()}`;
  // From 200 hours ago to 199 hours ahead, so bookings fall in the past as well as in the future.
  const start = upTo(400) - 200;
  // Either no split at all or a random part of the item's users, which may also be nobody.
  const splits = [null, item.getUserCodes(false, true).filter(() => random() < 0.5)];
  const split = JSON.stringify(pick(splits) ?? null);
  const isNew = random() < 0.6;
  const booking = pick(item.getAllBookings());
  // The split goes in as a value here, because the whole form is turned into JSON by `data`. The
  // other forms send it as a JSON string of its own.
  const bookingForm = {
    shareCode: isNew ? -1 : booking?.data.shareCode,
    fromDate: fromNow(start),
    toDate: fromNow(start + 1 + upTo(30)),
    interval: pick([0, 0, 0, 11, 12]),
    interval_end: null,
    info: pick(['', 'Lake', '<b>Müller & Söhne</b>']),
    bookingType: 0,
    split: JSON.parse(split),
  };
  const cost = pick(item.costs.store.items);
  const costForm = {
    timezone,
    valuta: `${fromNow(-upTo(900))}:00`,
    value: upTo(20_000) / 100,
    costType: pick([1, 2, 99]),
    info: pick(['Diesel', '', '“Ölwechsel”']),
    split,
    pics: '[]',
    interval: pick([0, 0, 0, 1]),
  };
  const movement = pick(item.getAllMovements());
  const movementForm = { distance: upTo(9000) / 10, info: 'Trip', split };
  const note = pick(item.notes.objectNotes);
  const noteForm = { title: pick(['Keys', 'Insurance']), info: 'In the hall', sticky: upTo(2) };
  const member = pick(everybody)!;
  const data = (form: object): string => JSON.stringify({ [itemCode as Code]: [form] });
  // Each entry has a weight and a function. The function is run for the chosen entry alone and
  // gives undefined when it needs a booking, cost, movement or note that the item doesn't have.
  const writes: [number, () => [path: string, params: object] | undefined][] = [
    [
      4,
      () => [
        'calendarData',
        { action: isNew ? 'insert' : 'update', itemCode, timezone, insertId, data: data(bookingForm) },
      ],
    ],
    [2, () => booking && ['calendarData', { action: 'delete', itemCode, timezone, data: data({ ...booking.data }) }]],
    [4, () => ['itemCostsData', { action: 'insert', itemCode, insertId, ...costForm }]],
    [
      3,
      () =>
        cost && [
          'itemCostsData',
          {
            action: pick(['update', 'delete']),
            itemCode,
            ...costForm,
            costsCode: cost.data.costsCode,
            costsIntervalCode: cost.data.costsIntervalCode,
          },
        ],
    ],
    [3, () => ['itemMovementData', { action: 'insert', itemCode, insertId, ...movementForm }]],
    [
      2,
      () =>
        movement && [
          'itemMovementData',
          { action: pick(['update', 'delete']), itemCode, movementCode: movement.data.movementCode, ...movementForm },
        ],
    ],
    [2, () => ['itemNotesData', { action: 'insert', itemCode, noteCode: -1, insertId, ...noteForm }]],
    [
      2,
      () =>
        note && [
          'itemNotesData',
          {
            action: pick(['update', 'delete', 'comment']),
            itemCode,
            noteCode: note.data.noteCode,
            message: 'Fine',
            ...noteForm,
          },
        ],
    ],
    [2, () => ['chatDataUser', { action: 'insert', itemCode, chatUserCode: 1, message: 'Hello' }]],
    [
      1,
      () => [
        'chatDataUser',
        { action: 'insert', itemCode: 0, chatUserCode: member.tree.getUsers()[0]?.userCode, message: 'Hi' },
      ],
    ],
    [1, () => ['userData', { action: 'insert', name: `Somebody ${upTo(100)}` }]],
    [
      1,
      () => [
        'itemData',
        { action: 'balance', itemCode, targets: JSON.stringify([pick(['cost', 'movement', 'booking'])]) },
      ],
    ],
  ];
  // Every function is repeated as often as its weight says, which makes 27 entries in all, so a
  // new cost comes up in 4 of 27 draws.
  const chances = writes.flatMap(([weight, write]) => Array.from({ length: weight }, () => write));
  return pick(chances)!();
}

/** Everything that a screen could read from the tree. */
function describeTree(tree: TreeStore): unknown {
  // The trip through JSON turns the objects into plain data and drops undefined fields, so trees
  // from separate copies of the modules can be compared. The marks are cut out at every depth.
  return JSON.parse(JSON.stringify(readTree(tree), (key, value) => (MARKS.includes(key) ? undefined : value)));
}

/** What the last answer has changed, when the sums were made, and how a writer was called when his text came. */
const MARKS = ['objectDirty', 'noteChatDirty', 'from', 'fromUserName'];

function readTree(tree: TreeStore): unknown {
  // Sorts a copy by code, since a tree that grew step by step may hold its users, items and chats
  // in another order than a fresh one. Bookings, costs, movements and notes aren't sorted, so
  // their order is compared too.
  const byCode = <T>(list: readonly T[], code: (entry: T) => unknown): T[] =>
    [...list].sort((one, other) => String(code(one)).localeCompare(String(code(other))));
  return {
    users: byCode(tree.getUsers(), ({ userCode }) => userCode).map(({ userCode, name, deleted }) => [
      userCode,
      name,
      deleted,
    ]),
    items: byCode(tree.getItems(), ({ itemCode }) => itemCode).map((item) => ({
      itemCode: item.itemCode,
      name: item.name,
      members: byCode(item.getUsers(), ({ userCode }) => userCode).map(({ userCode, name, admin }) => [
        userCode,
        name,
        admin,
      ]),
      settings: item.config.getAllConfig(),
      bookings: item.getAllBookings(true).map(({ data }) => data),
      costs: item.costs.store.items.map(({ data }) => data),
      movements: item.getAllMovements().map(({ data }) => data),
      notes: item.notes.objectNotes.map(({ data }) => data),
      hours: item.getBookingsPerPersonAsObject(),
      distances: item.getMovementPerPersonAsObject(),
      balances: item.getCostsPerPersonAsObject(),
      badges: item.getBadges(),
    })),
    messages: byCode(Object.values(tree.messagesList.messages), (chat) => `${chat.itemCode} ${chat.toUserCode}`).map(
      ({ itemCode, toUserCode, messages }) => [
        itemCode,
        toUserCode,
        // Older ones come when somebody scrolls back.
        messages.slice(-5),
      ],
    ),
  };
}

/**
 * Reduces the newest sums of an item to the balance of each user, keyed by user code. The item
 * must be in the given tree.
 */
function readBalances(tree: TreeStore, itemCode: Code): Record<string, number> {
  const { users } = tree.getItem(itemCode)!.getCostsPerPersonAsObject().getNewest();
  return Object.fromEntries(Object.entries(users).map(([userCode, { balance }]) => [userCode, balance]));
}

test.each([1, 2])(
  'whatever several people write, all see what they would see after a new log-in (%i)',
  async (seed) => {
    const service = await Service.start();
    const random = makeRandom(seed);
    const everybody: Member[] = [];
    // One after another, because start resets the modules for the whole test file and parallel
    // starts would mix up their copies.
    for (const name of ['mia', 'anna', 'ben']) everybody.push(await new Member(service, `${name}@example.org`).logIn());
    let done = 0;
    for (let step = 0; step < STEPS; step++) {
      const member = everybody[Math.floor(random() * everybody.length)]!;
      const items = member.tree.getItems(true);
      const write = makeWrite(random, items[Math.floor(random() * items.length)]!, everybody);
      // The item had nothing that this kind of write could change, so the step passes without a
      // request.
      if (!write) continue;
      const isLost = random() < 0.1;
      if (step === STEPS / 2) {
        // Left unawaited, so that the kill comes while the request is under way. If the connection
        // breaks, ask returns undefined instead of throwing, and the same write is sent again
        // below once the service is back.
        const asked = member.ask(...write);
        await service.stop('SIGKILL');
        await service.restart();
        await asked;
      }
      const answer = await member.ask(...write, isLost);
      // Nobody knows whether it was done, so it is asked for once more.
      if (isLost) await member.ask(...write);
      // Lost answers count as well, since the service has done the work. The second sending isn't
      // counted.
      if (answer?.success) done++;
    }
    // At least 38 of the 150 steps must have succeeded, or the comparisons below would say little.
    expect(done).toBeGreaterThan(STEPS / 4);
    for (const member of everybody) {
      // Fetches what the others have written since this member's last answer. Without it the tree
      // would merely be late, not wrong. The e-mail address names the member in a failure.
      await member.ask('treeData');
      expect(describeTree(member.tree), member.email).toEqual(describeTree((await member.startAgain()).tree));
    }
    const [mia, ...others] = everybody.map(({ tree }) => tree);
    // Items can differ from person to person, so balances are compared for those that all three
    // have.
    const shared = mia!.getItems(true).filter(({ itemCode }) => others.every((tree) => tree.getItem(itemCode)));
    // With no shared item the loop below would run zero times and the test would pass without
    // checking anything.
    expect(shared.length).toBeGreaterThan(0);
    for (const { itemCode } of shared) {
      for (const tree of others) expect(readBalances(tree, itemCode!)).toEqual(readBalances(mia!, itemCode!));
    }
  },
);
