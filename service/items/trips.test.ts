/*
 * Runs a real service and lets several logged-in clients record trips in one shared item, to check
 * who may end a trip, how long it becomes and who gets to see it. A trip is begun, reports its
 * distance any number of times and is ended, perhaps by another device, and late reports can still
 * change the entry. What members see is asked of the service, while the finished entries are read
 * straight from its database. Movement codes count up from 1 in each test, so the order of the
 * calls decides which number a later step has to use.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { PASSWORD, startService, TestClient, TestUser } from '../testing/client.ts';
import { itemForm, shareItem } from '../testing/items.ts';

// Without this, the next test would begin with the date that the last one has moved ahead.
afterEach(() => void vi.useRealTimers());

/** Lets the service's clock run ahead. */
function wait(days: number): void {
  // Only the date is faked: real timers keep running, so requests are still answered. The current
  // date may be a faked one already, so calls add up: twice 1.1 days makes 2.2.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + days * 24 * 60 * 60 * 1000 });
}

/** Anna has two devices, and shares a van with Mia. */
async function gather(settings: object = {}) {
  const running = await startService();
  const [mia, phone] = await Promise.all(['Mia', 'Anna'].map((name) => TestUser.signUp(running, name)));
  const itemCode = await shareItem(mia!, [phone!], settings);
  // A second log-in of Anna's account. The service has to tell it from the phone, though both are
  // the same user.
  const tablet = new TestClient(running.address);
  await tablet.logIn(phone!.email, PASSWORD);
  const { db } = running.app.service;
  const ask = (client: TestClient, action: string, params: object) =>
    client.send('itemMovementData', { action, itemCode, ...params });
  return {
    mia: mia!,
    phone: phone!,
    tablet,
    itemCode,
    start: (client: TestClient) => ask(client, 'startTracking', { track: '{"id":0,"lat":52,"lng":13}' }),
    /** Answers whether the trip is over. */
    async drive(client: TestClient, movementCode: number, distance: number): Promise<boolean> {
      // The distance is the whole way so far, not what was added since the last report. The
      // point's id grows with it: 3.1 gives 31.
      const trip = { movementCode, distance, tracking: [{ id: distance * 10, lat: 52, lng: 13 }] };
      const { endedTrips } = await ask(client, 'updateTracking', { track: JSON.stringify({ [itemCode]: trip }) });
      // The answer names ended trips only if there are some, so a missing field means that the
      // trip still runs.
      return endedTrips !== undefined;
    },
    end: (client: TestClient, movementCode: number, params: object) =>
      ask(client, 'finishTracking', { movementCode, ...params }),
    /** How far the trip has come that somebody sees. */
    async look(user: TestUser): Promise<number | undefined> {
      // The tree has to be fetched first, since the distance is read from what the client holds.
      // It is undefined when this user is shown no trip.
      await user.ask('treeData');
      return user.tree.items.get(itemCode)?.trip?.distance;
    },
    // Trips that are still recorded, or whose distance nobody knows yet, aren't among them.
    entries: () =>
      db.all<{ distance: number }>('SELECT distance FROM movements WHERE tracking = 0').map(({ distance }) => distance),
  };
}

test('a trip that is ended on another device is as long as the one says that has recorded it', async () => {
  // With this setting, entries are in miles while the devices report kilometres: 3.1 becomes 1.93,
  // 4 becomes 2.49 and 5 becomes 3.11.
  const { mia, phone, tablet, itemCode, start, drive, end, look, entries } = await gather({ valueMovementUnit: 1 });
  await start(phone);
  await drive(phone, 1, 3.1);
  expect(await look(mia)).toBe(3.1);
  // The tablet's own figure of 300 doesn't count: the entry gets the 3.1 that the phone has
  // reported.
  const chosen = JSON.stringify({ movement: { c: 1, d: 300 } });
  expect(await tablet.send('itemData', { a: 'sio', ic: itemCode, o: chosen })).toMatchObject({ success: true });
  expect(entries()).toEqual([1.93]);
  // The phone had no connection for a while.
  expect(await drive(phone, 1, 4)).toBe(true);
  expect(entries()).toEqual([2.49]);
  wait(0.01);
  const change = (form: object) =>
    phone.ask('itemMovementData', { action: 'update', itemCode, movementCode: 1, ...form });
  // Only the text was changed by hand, so the phone may still correct the distance afterwards.
  await change({ info: 'To the lake', changedFields: '["info"]' });
  await end(phone, 1, { distance: 5, save: 1 });
  expect(entries()).toEqual([3.11]);
  // Now the distance itself was set by hand, and the same late message from the phone leaves it at
  // 3.
  await change({ distance: 3 });
  await end(phone, 1, { distance: 5, save: 1 });
  expect(entries()).toEqual([3]);
});

test('a trip that turns out longer gives the rest back to whoever has read the meter since', async () => {
  const { mia, phone, itemCode, start, drive, end, entries } = await gather({
    hasMovementCounter: 1,
    valueMovementCounter: 100,
  });
  // The distance of 1 that is sent along gives way to the meter: an entry gets what the reading
  // leaves after the trips already known.
  const read = (reading: number) => mia.ask('itemMovementData', { action: 'insert', itemCode, reading, distance: 1 });
  await start(phone);
  await end(phone, 1, { distance: 2, save: 1 });
  await start(mia);
  await end(mia, 2, { distance: 5, save: 1 });
  expect(await read(135)).toMatchObject({ success: true });
  // The meter went from 100 to 135. Of these 35, the trips have 2 and 5, which leaves 28 for the
  // reading.
  expect(entries()).toEqual([2, 5, 28]);
  await drive(phone, 1, 7);
  await drive(phone, 1, 10);
  // The phone's trip grew from 2 to 10, and the 8 come off the reading's 28. The sum stays 35.
  expect(entries()).toEqual([10, 5, 20]);
  // By the meter it can't have been that long.
  await drive(phone, 1, 50);
  expect(await read(136)).toMatchObject({ success: true });
  expect(entries()).toEqual([10, 5, 20, 1]);

  // Nobody knew of any way when this one ended.
  await start(phone);
  // Code 5, as the two trips and the two readings have taken 1 to 4.
  await end(phone, 5, { distance: 0, save: 1 });
  expect(await read(166)).toMatchObject({ success: true });
  await drive(phone, 5, 0);
  await drive(phone, 5, 12);
  expect(await read(167)).toMatchObject({ success: true });
  // The reading of 166 had 30 to itself until the trip before it turned out to be 12 long, which
  // leaves 18. The entry before both keeps its 1.
  expect(entries()).toEqual([10, 5, 20, 1, 12, 18, 1]);
});

test('a trip that ends before anybody knows how far it went becomes an entry when its driver says so', async () => {
  const { mia, phone, tablet, itemCode, start, drive, end, look, entries } = await gather();
  const save = async (client: TestClient, c: number) => {
    const chosen = JSON.stringify({ movement: { c, d: 0 } });
    expect(await client.send('itemData', { a: 'sio', ic: itemCode, o: chosen })).toMatchObject({ success: true });
  };
  await start(phone);
  await save(tablet, 1);
  // Saved without a distance, the trip is over for everybody, but there is no entry yet.
  expect([await look(mia), await look(phone), entries()]).toEqual([undefined, undefined, []]);
  expect(await start(mia), 'the item is free').toMatchObject({ movementCode: 2 });
  // Whoever gives up a trip that was saved deletes neither it nor the one that runs.
  await end(phone, 1, { distance: 1.34, save: 0 });
  // The 0 that Anna sees is Mia's running trip. Her own is over, and giving it up with 1.34 has
  // made no entry of it.
  expect([await look(phone), await drive(phone, 1, 0), entries()]).toEqual([0, true, []]);
  wait(2);
  expect([await drive(phone, 1, 1.34), entries()]).toEqual([true, [1.34]]);
  // Three points were sent, but the first report had the same id 0 as the start, so two are left.
  expect(await phone.ask('itemMovementData', { action: 'getTrack', itemCode, movementCode: 1 })).toMatchObject({
    track: [{}, {}],
  });

  // Mia's trip has been silent for two days, so it doesn't stand in the way and this one gets code
  // 3.
  await start(phone);
  await save(tablet, 3);
  await end(phone, 3, { distance: 5, save: 1 });
  // That is 2.4 hours. The report of 8 still replaces the 5 with which the phone itself had
  // finished.
  wait(0.1);
  expect([await drive(phone, 3, 8), entries()], 'after more than an hour').toEqual([true, [1.34, 8]]);
});

test('the driver’s other devices follow his trip, and end it without keeping it', async () => {
  const { phone, tablet, start, drive, end, entries } = await gather();
  const news = async (client: TestClient, since: number) => {
    // Looks into the raw text of the answer: "null" means that the trip is over, an object that it
    // runs, and undefined that there was no news of it.
    const { sync } = await client.send('treeData', { sy_ts: since });
    return JSON.stringify(sync).match(/"activeTracking":(null|{[^}]*"distance":[\d.]*)/)?.[1];
  };
  await start(phone);
  await phone.ask('treeData');
  const since = phone.tree.syncTime;
  await drive(phone, 1, 3.1);
  expect(await news(tablet, since)).toContain('"distance":3.1');
  // The phone isn't told what it has reported itself.
  expect(await news(phone, since)).toBeUndefined();
  await end(tablet, 1, { distance: 0.3, save: 0 });
  // The phone learns of the end both from the news and from the answer to its next report, and the
  // 4 it sends then makes no entry.
  expect([await news(phone, since), await drive(phone, 1, 4), entries()]).toEqual(['null', true, []]);
});

test('only the log-in that records a trip begins it anew or has lost it', async () => {
  const { mia, phone, tablet, start, drive, end, look, entries } = await gather();
  await start(phone);
  expect(await start(tablet)).toMatchObject({
    success: false,
    trackingAlreadyActive: [{ userCode: phone.userCode }],
  });
  // Without a distance, this says that the trip is lost. The tablet hasn't recorded it, so it goes
  // on, and Mia still sees it.
  await end(tablet, 1, { save: false });
  expect(await look(mia)).toBe(0);
  // There was no answer.
  expect(await start(phone)).toMatchObject({ success: true, movementCode: 2 });
  await drive(phone, 2, 3);
  // Another tab had not yet heard of it.
  expect(await start(phone)).toMatchObject({ success: true, movementCode: 3 });
  // Beginning anew keeps what was driven: trip 2 becomes an entry of 3, while trip 1 had come to
  // nothing and leaves none.
  expect(entries()).toEqual([3]);
  await end(phone, 3, { save: false });
  expect(await look(mia)).toBeUndefined();
});

test('a trip that has been silent for a day keeps nobody from recording, and loses nothing', async () => {
  const { mia, phone, tablet, start, drive, end, look, entries } = await gather();
  await start(phone);
  await drive(phone, 1, 3);
  expect(await look(mia)).toBe(3);
  wait(1.1);
  await end(tablet, 1, { save: false });
  // After more than a day of silence the others no longer see the trip, but its driver does, and
  // the tablet couldn't end it.
  expect([await look(mia), await look(phone)]).toEqual([undefined, 3]);
  // One report is enough to bring it back for everybody, as nobody has begun another trip
  // meanwhile.
  expect(await drive(phone, 1, 8)).toBe(false);
  expect(await look(mia)).toBe(8);

  wait(1.1);
  expect(await start(mia)).toMatchObject({ success: true, movementCode: 2 });
  // Mia's start ends the silent trip, which is kept with the 8 it last reported.
  expect(entries()).toEqual([8]);
  wait(1);
  // The phone hears that its trip is over, yet its longer distance still goes into the entry.
  expect([await drive(phone, 1, 90), entries()]).toEqual([true, [90]]);
  // This is Mia's trip, which has not moved yet.
  expect(await look(phone)).toBe(0);
});

test('whoever is on his way ends his trip also when the item was locked and trips were switched off', async () => {
  const { mia, phone, itemCode, start, drive, entries } = await gather();
  await start(phone);
  await drive(phone, 1, 3);
  expect(await mia.ask('itemData', itemForm(mia, itemCode, { isLocked: 1, hasMovement: 0 }))).toMatchObject({
    success: true,
  });
  const finish = async (chosen: object) => {
    const { success, error } = await phone.ask('itemData', { a: 'sio', ic: itemCode, o: JSON.stringify(chosen) });
    return [success, error?.errorCode];
  };
  const trip = { movement: { c: 1, d: 3000 } };
  // A lock lets nothing through but the end of the trip itself: with a position added, the whole
  // request is refused, and the trip goes on.
  expect(await finish({ ...trip, position: { latLng: { lat: 52, lng: 13 } } })).toEqual([false, 1]);
  expect(await finish({ movement: { d: 3 } })).toEqual([false, 1]);
  // After the refusals the trip can still be ended, once. A request that chooses nothing is
  // accepted and changes nothing.
  expect([await finish(trip), await finish({}), entries()]).toEqual([[true, undefined], [true, undefined], [3]]);

  const other = await shareItem(phone, []);
  await phone.ask('itemMovementData', { action: 'insert', itemCode: other, distance: 5 });
  // Code 2 belongs to the entry in the other item, so it can't be used to get past the lock of
  // this one.
  expect(await finish({ movement: { c: 2, d: 3000 } }), 'a trip with something else').toEqual([false, 1]);
});
