/*
 * Tries requests to an item as six people, from a stranger up to its owner, and compares who
 * succeeded with who is named for it. `gather` starts a service with one item, `tryAll` sends each
 * request as each of the people, and `expected` brings the table into the form of its results. The
 * requests of a table run in order on the same item, so what one leaves behind is there for the
 * next, and deleting the item has to come last. The last two tests do without a table and follow
 * check lists that several administrators change.
 */
import { expect, test } from 'vitest';
import { startService, TestUser } from '../testing/client.ts';
import { booking, cost, hoursFromNow, invite, itemForm, shareItem } from '../testing/items.ts';

/** Each of them may do what the ones before may, but for entries: those are the writer's. */
const ROLES = ['stranger', 'invited', 'member', 'writer', 'admin', 'owner'] as const;
type Role = (typeof ROLES)[number];

type Request = [path: string, params: Record<string, unknown>];

interface Row {
  /** What the writer enters before each try. */
  entry?: () => Request;
  /** The table of that entry: its code is the newest one there. */
  table?: string;
  /**
   * Gets 0 where there is no `table`. It is called anew for each role, so a time or place that it
   * picks differs from try to try.
   */
  ask: (code: number) => Request;
  /** Who may. */
  by: string;
}

async function gather(settings: object = {}) {
  const running = await startService();
  const people = {} as Record<Role, TestUser>;
  for (const role of ROLES) people[role] = await TestUser.signUp(running, role);
  const { owner, admin, writer, member, invited } = people;
  const itemCode = await shareItem(owner, [admin, writer, member]);
  await owner.ask('itemData', itemForm(owner, itemCode, { itemAdmins: [admin.userCode], ...settings }));
  await invite(owner, itemCode, invited);
  return { people, itemCode, db: running.app.service.db };
}

/** Who may do each thing, as it turns out. */
async function tryAll({ people, db }: Awaited<ReturnType<typeof gather>>, rows: Record<string, Row>) {
  const results: [string, string][] = [];
  for (const [name, { entry, table, ask }] of Object.entries(rows)) {
    const allowed: Role[] = [];
    for (const role of ROLES) {
      // A new entry for each role: those who may delete would otherwise leave nothing for the next
      // one to try, who would then fail for the wrong reason.
      if (entry) expect(await people.writer.ask(...entry()), `the entry for ${name}`).toMatchObject({ success: true });
      const code = table ? db.get<{ code: number }>(`SELECT max(rowid) AS code FROM ${table}`)!.code : 0;
      // Taken after the entry, whose own change must not count against the role.
      const before = db.revision;
      const { success } = await people[role].ask(...ask(code));
      if (success) allowed.push(role);
      else expect(db.revision, `${role} changed something by ${name}`).toBe(before);
    }
    // The names stand in the order of `ROLES`, and the texts are compared as they are: `by` has to
    // be "admin owner", as "owner admin" would fail.
    results.push([name, allowed.join(' ')]);
  }
  return Object.fromEntries(results);
}

function expected(rows: Record<string, Row>): Record<string, string> {
  return Object.fromEntries(Object.entries(rows).map(([name, { by }]) => [name, by]));
}

/**
 * Counts on from test to test and is never set back. The places below draw on it, too, for a new
 * latitude.
 */
let hour = 24;
/** A time that nobody else has booked. */
function freeTime(): { fromDate: string; toDate: string } {
  // The first call gives the hours 26 to 27, the second 28 to 29: an hour stays free between them,
  // so no booking is refused because of the one before.
  hour += 2;
  return { fromDate: hoursFromNow(hour), toDate: hoursFromNow(hour + 1) };
}

const MEMBERS = 'member writer admin owner';
const WRITER = 'writer';
const WRITER_AND_ADMINS = 'writer admin owner';
const ADMINS = 'admin owner';

test('everybody may do what his part in an item allows, and leaves no trace otherwise', async () => {
  const scene = await gather();
  const { itemCode, people } = scene;
  const checklist = JSON.stringify({ id: -1, name: 'List', list: [{ text: 'One' }] });
  const note = { itemCode, title: 'Keys', info: '' };
  const movement = { itemCode, distance: 5 };
  const userCode = people.invited.userCode;

  const addBooking = (): Request => ['calendarData', booking('insert', itemCode, freeTime())];
  const addCost = (): Request => ['itemCostsData', cost('insert', itemCode)];
  const addMovement = (): Request => ['itemMovementData', { action: 'insert', ...movement }];
  const addNote = (): Request => ['itemNotesData', { action: 'insert', ...note }];
  // String keys keep their order, and the rows rely on it: the invited one looks at the item
  // before he is removed, and the item is deleted last.
  const rows: Record<string, Row> = {
    book: { ask: addBooking, by: MEMBERS },
    'block time': {
      ask: () => ['calendarData', booking('insert', itemCode, { ...freeTime(), bookingType: 1 })],
      by: ADMINS,
    },
    'change a booking': {
      entry: addBooking,
      table: 'bookings',
      ask: (shareCode) => ['calendarData', booking('update', itemCode, { shareCode, ...freeTime() })],
      by: WRITER,
    },
    'delete a booking': {
      entry: addBooking,
      table: 'bookings',
      ask: (shareCode) => ['calendarData', booking('delete', itemCode, { shareCode })],
      by: WRITER_AND_ADMINS,
    },
    'enter a cost': { ask: addCost, by: MEMBERS },
    'change a cost': {
      entry: addCost,
      table: 'costs',
      ask: (costsCode) => ['itemCostsData', cost('update', itemCode, { costsCode, value: 7 })],
      by: WRITER,
    },
    'delete a cost': {
      entry: addCost,
      table: 'costs',
      ask: (costsCode) => ['itemCostsData', cost('delete', itemCode, { costsCode })],
      by: WRITER_AND_ADMINS,
    },
    'enter a trip': { ask: addMovement, by: MEMBERS },
    'change a trip': {
      entry: addMovement,
      table: 'movements',
      ask: (movementCode) => ['itemMovementData', { action: 'update', ...movement, distance: 6, movementCode }],
      by: WRITER,
    },
    'delete a trip': {
      entry: addMovement,
      table: 'movements',
      ask: (movementCode) => ['itemMovementData', { action: 'delete', itemCode, movementCode }],
      by: WRITER_AND_ADMINS,
    },
    'write a note': { ask: addNote, by: MEMBERS },
    'change a note': {
      entry: addNote,
      table: 'notes',
      ask: (noteCode) => ['itemNotesData', { action: 'update', ...note, info: 'New', noteCode }],
      by: WRITER,
    },
    'delete a note': {
      entry: addNote,
      table: 'notes',
      ask: (noteCode) => ['itemNotesData', { action: 'delete', itemCode, noteCode }],
      by: WRITER,
    },
    'comment on a note': {
      entry: addNote,
      table: 'notes',
      ask: (noteCode) => ['itemNotesData', { action: 'comment', itemCode, noteCode, message: 'Yes' }],
      by: MEMBERS,
    },
    'move the item': {
      // The rows above have called `freeTime` 30 times, so `hour` is 84 here and the latitudes run
      // from 8.4 for the stranger to 8.9 for the owner: nobody sends the place that is there
      // already.
      ask: () => ['itemData', { action: 'insert', data: 'itemLocation', itemCode, lat: hour++ / 10, lng: 9 }],
      by: MEMBERS,
    },
    'write to all': {
      ask: () => ['chatDataUser', { action: 'insert', itemCode, chatUserCode: 1, message: 'Hello' }],
      by: MEMBERS,
    },
    'choose notices': {
      ask: () => ['itemUserSettings', { action: 'emailNotification', itemCode, value: 0 }],
      by: MEMBERS,
    },
    'look at it': { ask: () => ['itemData', { action: 'getItem', itemCode }], by: `invited ${MEMBERS}` },
    'save settings': {
      // Whoever sends it, the form names the admin again. Without him in `itemAdmins`, saving
      // could take away the right that the rows below still try.
      ask: () => ['itemData', itemForm(people.owner, itemCode, { itemAdmins: [people.admin.userCode] })],
      by: ADMINS,
    },
    'remove a picture': { ask: () => ['itemData', { action: 'addPicture', itemCode, pictureId: 1 }], by: ADMINS },
    'set a check list': { ask: () => ['itemData', { action: 'addchecklist', ic: itemCode, checklist }], by: ADMINS },
    // Without a time, nobody asks what he has seen.
    balance: { ask: () => ['itemData', { action: 'balance', itemCode, targets: '["cost"]', sy_ts: '' }], by: ADMINS },
    'invite somebody': {
      ask: () => ['itemUserData', { action: 'add', itemCode, users: '[{"name":"Eva","id":"eva@example.org"}]' }],
      by: ADMINS,
    },
    'remove somebody': {
      // The invited one may withdraw himself, and he comes first in the order. Admin and owner
      // then remove somebody who is gone already, which still counts as a success.
      ask: () => ['itemUserData', { action: 'delete', itemCode, userCode }],
      by: `invited ${ADMINS}`,
    },
    'look after groups': { ask: () => ['userGroupData', { action: 'insert', name: 'Family' }], by: '' },
    'hand the item over': {
      // He hands it to himself, so he is still the owner when the next row deletes it.
      ask: () => ['itemData', { action: 'switchOwner', itemCode, userCode: people.owner.userCode }],
      by: 'owner',
    },
    'delete the item': { ask: () => ['itemData', { action: 'delete', itemCode }], by: 'owner' },
  };
  expect(await tryAll(scene, rows)).toEqual(expected(rows));
});

test.each([
  ['locked', { isLocked: 1 }, { book: ADMINS, pay: ADMINS, drive: ADMINS, note: ADMINS, move: ADMINS, write: MEMBERS }],
  [
    'used by people who are hidden from each other',
    { isAnonymized: 1 },
    { book: MEMBERS, pay: MEMBERS, drive: MEMBERS, note: ADMINS, move: MEMBERS, write: ADMINS },
  ],
  [
    'kept by its administrators',
    { hasNotesAll: 0, hasCostsAll: 0, hasLocationUserChange: 0, hasMovement: 0 },
    { book: MEMBERS, pay: ADMINS, drive: '', note: ADMINS, move: ADMINS, write: MEMBERS },
  ],
])('an item that is %s', async (_, settings, by) => {
  const scene = await gather(settings);
  const { itemCode, people } = scene;
  const rows = {
    book: { by: by.book, ask: (): Request => ['calendarData', booking('insert', itemCode, freeTime())] },
    pay: { by: by.pay, ask: (): Request => ['itemCostsData', cost('insert', itemCode)] },
    drive: { by: by.drive, ask: (): Request => ['itemMovementData', { action: 'insert', itemCode, distance: 5 }] },
    note: { by: by.note, ask: (): Request => ['itemNotesData', { action: 'insert', itemCode, title: 'Keys' }] },
    move: {
      by: by.move,
      ask: (): Request => ['itemData', { action: 'insert', data: 'itemLocation', itemCode, lat: hour++ / 10, lng: 9 }],
    },
    write: {
      by: by.write,
      ask: (): Request => ['chatDataUser', { action: 'insert', itemCode, chatUserCode: 1, message: 'Hello' }],
    },
  };
  expect(await tryAll(scene, rows)).toEqual(expected(rows));
  // Only the locked case has this key. For it, the reason of the refusal is checked as well, with
  // a time that is still free.
  if ('isLocked' in settings) {
    const refused = await people.member.ask(...rows.book.ask());
    expect(refused.error).toEqual({ errorCode: 1 });
  }
});

// The list goes from Lights, Doors, Fuel to Doors, Fuel, Windows by the owner, and then to Fuel,
// Keys, Windows by the admin, whose form still showed the first state.
test('two administrators edit a check list, and each keeps what he has added and taken away', async () => {
  const { people, itemCode } = await gather();
  const entries = (...texts: string[]) => texts.map((text) => ({ text }));
  const set = (user: TestUser, form: object, insertId?: string) => {
    const checklist = JSON.stringify({ id: 1, ...form });
    return user.ask('itemData', { action: 'addchecklist', ic: itemCode, checklist, insertId });
  };
  await set(people.owner, { id: -1, name: 'New', list: entries('Lights', 'Doors', 'Fuel') });
  const changes = { added: ['Windows'], removed: ['Lights'], changedFields: ['name'] };
  await set(people.owner, { name: 'Old', list: entries('Doors', 'Fuel', 'Windows'), ...changes });
  // The admin's form still has the old name and Lights. With no changed fields the name is
  // ignored, and Lights, which is not among `added`, must not come back.
  const opened = { name: 'New', list: entries('Fuel', 'Lights', 'Keys'), changedFields: [] };
  const keys = { ...opened, added: ['Keys'], removed: ['Doors'] };
  await set(people.admin, keys);
  await people.owner.ask('treeData');
  const checklist = { id: 1, name: 'Old', list: entries('Fuel', 'Keys', 'Windows') };
  expect(people.owner.tree.checklists).toEqual({ 1: checklist });

  // The first answer is lost, and the second time there is another entry.
  const renamed = { ...keys, name: 'Renamed', changedFields: ['name'] };
  await set(people.admin, renamed, 'a');
  await set(people.owner, { ...checklist, name: 'Last', added: [], removed: [], changedFields: ['name'] });
  // The same insertId as before, now with Oil as well. Its new name has been applied once and must
  // not replace the owner's later one.
  await set(people.admin, { ...renamed, list: entries('Fuel', 'Keys', 'Oil'), added: ['Keys', 'Oil'] }, 'a');
  await people.owner.ask('treeData');
  expect(people.owner.tree.checklists?.[1]?.name).toBe('Last');
});

test('a check list of several items belongs to those who administer them all, others change it for their own', async () => {
  const { people, itemCode } = await gather();
  const { owner, admin } = people;
  // Here the parts are swapped: admin owns this item, and owner is a mere member of it.
  const other = await shareItem(admin, [owner]);
  const set = (user: TestUser, ic: number, form: object) =>
    user.ask('itemData', { action: 'addchecklist', ic, checklist: JSON.stringify(form) });
  const write = (id: number, name: string) => ({ id, name, list: [{ text: 'Lights off' }] });
  const read = async (user: TestUser) => {
    await user.ask('treeData');
    return Object.values(user.tree.checklists ?? {}).map(({ id, name }) => `${id} ${name}`);
  };
  await set(admin, itemCode, write(-1, 'New'));
  // An id alone, without name or entries, puts the existing list on this item as well.
  await set(admin, other, { id: 1 });
  await set(admin, other, write(1, 'Both'));
  expect(await read(owner)).toEqual(['1 Both']);

  // The owner doesn't administer `other`, so his change makes list 2 for his own item. List 1
  // stays as it was and still reaches him through `other`.
  expect((await set(owner, itemCode, write(1, 'Own'))).success).toBe(true);
  expect(await read(owner)).toEqual(['1 Both', '2 Own']);
  await owner.ask('itemUserData', { action: 'delete', itemCode, userCode: admin.userCode });
  expect(await read(admin)).toEqual(['1 Both']);
  expect((await set(admin, other, { id: 2 })).success, 'that of an item that he has left').toBe(false);
});
