/*
 * Tests how the meter of a shared boat follows the entries for its trips. Each test gathers a new
 * boat at 100, saves entries as two users and compares the meter and the stored distances. The
 * last one runs a table of steps after a reading that was far too high, to see when a correction
 * may move the meter.
 */
import { expect, test } from 'vitest';
import { startService, TestUser } from '../testing/client.ts';
import { itemForm, shareItem } from '../testing/items.ts';

/** A boat whose meter stands at 100. */
async function gather() {
  const running = await startService();
  const [mia, ben] = await Promise.all(['Mia', 'Ben'].map((name) => TestUser.signUp(running, name)));
  const settings = { category: 2, valueMovementUnit: 2, hasMovementCounter: 1, valueMovementCounter: 100 };
  const itemCode = await shareItem(mia!, [ben!], settings);
  const { db } = running.app.service;
  const save = (user: TestUser, form: object) =>
    user.ask('itemMovementData', { action: 'insert', itemCode, distance: 1, counterChange: 1, ...form });
  // Neither query has a condition, so both count on the gathered boat being the only item.
  const read = () => ({
    meter: db.get<{ value: number }>("SELECT config ->> '$.valueMovementCounter' AS value FROM items")!.value,
    hours: db.all<{ distance: number }>('SELECT distance FROM movements').map(({ distance }) => distance),
  });
  return { mia: mia!, ben: ben!, itemCode, save, read };
}

test('what somebody reads on the meter is true, whatever reading his client knew before', async () => {
  const { mia, ben, itemCode, save, read } = await gather();
  await save(mia, { reading: 103, distance: 3, insertId: 'a' });
  await save(ben, { reading: 105, distance: 5 });
  // Ben's client claims 5, but from 103 to 105 it is 2, and that is what is stored.
  expect(read()).toEqual({ meter: 105, hours: [3, 2] });
  // The answer was lost.
  expect(await save(mia, { reading: 103, distance: 3, insertId: 'a' })).toMatchObject({ success: true });
  // The same insertId is taken as the same entry: sending it again succeeds and adds nothing.
  expect(read()).toEqual({ meter: 105, hours: [3, 2] });

  const end = { a: 'sio', ic: itemCode, o: JSON.stringify({ movement: { d: 5.5, reading: 105.5 } }) };
  await ben.ask('itemData', end);
  // Here too the reading wins: 5.5 was sent, 105.5 less 105 gives 0.5.
  expect(read()).toEqual({ meter: 105.5, hours: [3, 2, 0.5] });
  // The meter already stands at 105.5, so a reading that doesn't exceed it is refused on both ways
  // of saving.
  for (const refused of [await save(mia, { reading: 105.5 }), await ben.ask('itemData', end)]) {
    expect(refused).toMatchObject({ success: false, serverMessages: [{ text: expect.stringContaining('105.50') }] });
  }
  expect(read().hours).toHaveLength(3);
});

test('a client that says only how far it went moves the meter on, and who types a distance leaves it', async () => {
  const { mia, ben, save, read } = await gather();
  await save(mia, { distance: 3 });
  await save(ben, { distance: 2, counterChange: 0, insertId: 'a' });
  // 100 and 3 make 103. With counterChange 0 the 2 are stored but not added to the meter.
  expect(read()).toEqual({ meter: 103, hours: [3, 2] });
  // There was no answer, and he has looked at the meter since.
  await save(ben, { reading: 105, insertId: 'a' });
  // The repeated entry now has a reading: 105 less 103 gives 2 again, in the same entry, and the
  // meter moves.
  expect(read()).toEqual({ meter: 105, hours: [3, 2] });
});

type Step = (gathered: Awaited<ReturnType<typeof gather>>) => Promise<unknown>;
/**
 * Code 1 is the wrong reading, since the table's test saves it before any step.
 */
const correct = (distance: number): Step => {
  return ({ mia, save }) => save(mia, { action: 'update', movementCode: 1, distance, counterChange: 0 });
};
const remove: Step = ({ mia, save }) => save(mia, { action: 'delete', movementCode: 1 });
const readOn: Step = ({ ben, save }) => save(ben, { reading: 1305 });
const record: Step = async ({ ben, itemCode }) => {
  const track = '{"id":0,"lat":52,"lng":13}';
  const { movementCode } = await ben.ask('itemMovementData', { action: 'startTracking', itemCode, track });
  return ben.ask('itemMovementData', { action: 'finishTracking', itemCode, movementCode, distance: 5, save: 1 });
};
const set: Step = ({ mia, itemCode }) => mia.ask('itemData', itemForm(mia, itemCode, { valueMovementCounter: 102 }));

// The wrong reading of 1300 stores 1200 over the 100 before. Correcting it to 3 takes 1197 off,
// which gives 103. With two recorded trips of 5 the meter stands at 1310, so the corrections to 3
// and 4 lead to 113 and 114. After a later reading or a setting by hand, the entry changes but the
// meter doesn't.
test.each<[string, Step[], ReturnType<Awaited<ReturnType<typeof gather>>['read']>]>([
  ['goes back when its entry is deleted', [remove], { meter: 100, hours: [] }],
  ['goes along when its entry is corrected', [correct(3)], { meter: 103, hours: [3] }],
  ['goes along each time', [correct(3), correct(4), remove], { meter: 100, hours: [] }],
  [
    'goes along when trips were recorded since',
    [record, record, correct(3), correct(4)],
    { meter: 114, hours: [4, 5, 5] },
  ],
  ['stays when it was read since', [readOn, correct(3), remove], { meter: 1305, hours: [5] }],
  ['stays when an administrator has set it', [set, correct(3)], { meter: 102, hours: [3] }],
])('a wrong reading: the meter %s', async (_, steps, expected) => {
  const gathered = await gather();
  await gathered.save(gathered.mia, { reading: 1300, distance: 1200 });
  // The steps run one after another, as each builds on the state that the one before has left.
  for (const step of steps) expect(await step(gathered)).toMatchObject({ success: true });
  expect(gathered.read()).toEqual(expected);
});
