/*
 * Sends cost entries in batches, as a client does that has gathered them while it had no answer,
 * and checks what the service has kept. The first test repeats and deletes entries by the id that
 * the client gave them. The second lets two devices change the same cost and expects the later
 * change of a field to win, whichever arrives first. Both read the result through a fresh start of
 * the client, so they compare what the service hands out and not what the sender remembers.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { startService, TestUser } from '../testing/client.ts';
import { cost, shareItem } from '../testing/items.ts';

// The second test sets the clock to 2031, which would otherwise stay in force for whatever runs
// next.
afterEach(() => void vi.useRealTimers());

test('a cost that a client has sent without hearing of it is added once, changed and deleted by its id', async () => {
  const running = await startService();
  const mia = await TestUser.signUp(running, 'Mia');
  const itemCode = await shareItem(mia, []);
  const send = async (...entries: object[]): Promise<unknown> => {
    // The numbers begin at 1 in each batch, and the answer names entries by them. Only insertId
    // ties an entry to one in an earlier batch.
    const list = entries.map((entry, index) => ({ ...cost('insert', itemCode, entry), offlineId: index + 1 }));
    const { successList } = await mia.ask('itemCostsData', { action: 'batch', list: JSON.stringify(list) });
    return successList;
  };
  const read = async () => {
    const { items } = await mia.startAgain();
    const [costs] = items.get(itemCode)!.costs as { value: number; costsCode: number }[][];
    return costs!;
  };
  // Sorted, so that the order of the list doesn't matter. The default sort compares text, which
  // suits values of two digits.
  const values = async (): Promise<unknown[]> => (await read()).map(({ value }) => value).sort();
  // The entry with the value 0 isn't confirmed, so 2 is missing from the answer.
  expect(await send({ insertId: 'a', value: 20 }, { insertId: 'b', value: 0 }, { insertId: 'c', value: 30 })).toEqual([
    1, 3,
  ]);
  expect(await send({ insertId: 'a', value: 25 })).toEqual([1]);
  expect(await values()).toEqual([25, 30]);
  // No entry had the id "late" so far. Its deletion is confirmed all the same, and the insert that
  // comes after it must add nothing.
  expect(await send({ action: 'delete', insertId: 'a' }, { action: 'delete', insertId: 'late' })).toEqual([1, 2]);
  expect(await send({ insertId: 'a' }, { insertId: 'late' }), 'the request was slower').toEqual([1, 2]);
  expect(await values()).toEqual([30]);

  // Only the cost of 30 is left here, so the first one is that of "c". It is deleted by its
  // costsCode, and the repeated insert must not bring it back.
  const [last] = await read();
  await mia.ask('itemCostsData', cost('delete', itemCode, { costsCode: last!.costsCode }));
  expect(await send({ insertId: 'c', value: 30 }), 'deleted on another device').toEqual([1]);
  expect(await values()).toEqual([]);
});

/**
 * The hour counts from the start of the test and says when the change was made. The other keys are
 * the changed fields, so one that is left out counts as untouched.
 */
interface Change {
  hour: number;
  value?: number;
  info?: string;
}

/** The phone sends its change in the ninth hour. The tablet sends its own at once or, when that waits too, in the eighth. */
test.each<[string, Change, Change, boolean, unknown[]]>([
  ['a later one of the same field', { hour: 2, value: 70.5 }, { hour: 3, value: 60.6 }, false, [60.6, 'Diesel']],
  ['an earlier one of the same field', { hour: 3, value: 70.5 }, { hour: 2, value: 60.6 }, false, [70.5, 'Diesel']],
  ['a later one of another field', { hour: 2, value: 70.5 }, { hour: 3, info: 'Petrol' }, false, [70.5, 'Petrol']],
  ['an earlier one that waited too', { hour: 3, value: 70.5 }, { hour: 2, value: 60.6 }, true, [70.5, 'Diesel']],
])('a change that has waited meets %s from another device', async (_name, phone, tablet, isLate, expected) => {
  const start = Date.UTC(2031, 0, 6, 8);
  // Only Date is replaced. Timers keep running, since the requests to the service may depend on
  // them.
  const at = (hour: number) => vi.useFakeTimers({ toFake: ['Date'], now: start + hour * 3_600_000 });
  at(0);
  const mia = await TestUser.signUp(await startService(), 'Mia');
  const itemCode = await shareItem(mia, []);
  const find = async () => {
    const [costs] = (await mia.startAgain()).items.get(itemCode)!.costs as Record<string, unknown>[][];
    return costs![0]!;
  };
  const first = { valuta: '2031-01-06 07:00:00', value: 50, info: 'Diesel' };
  await mia.ask('itemCostsData', cost('insert', itemCode, first));
  const { costsCode } = await find();
  const send = async (insertId: string, { hour, ...changes }: Change, hasWaited: boolean): Promise<void> => {
    const changedFields = JSON.stringify(Object.keys(changes));
    // A change that waited brings its own time in seconds, for hour 3 the start plus 10800, and
    // the state it was based on. One that is sent at once has neither, so the clock must stand at
    // its hour.
    const waiting = hasWaited ? { before: JSON.stringify(first), changeTime: start / 1000 + hour * 3600 } : {};
    // The entry is complete: a tablet that changes only info still sends the old value 50. Since
    // changedFields names info alone, the phone's 70.5 must survive.
    const entry = { ...first, ...changes, costsCode, insertId, changedFields, ...waiting, offlineId: 1 };
    const list = JSON.stringify([cost('update', itemCode, entry)]);
    expect(await mia.ask('itemCostsData', { action: 'batch', list })).toMatchObject({ successList: [1] });
  };
  at(isLate ? 8 : tablet.hour);
  await send('tablet', tablet, isLate);
  // The phone comes last in each case. If arrival decided, it would win the first case too, where
  // the tablet's 60.6 from hour 3 must beat 70.5 from hour 2.
  at(9);
  await send('phone', phone, true);
  const { value, info } = await find();
  expect([value, info]).toEqual(expected);
});
