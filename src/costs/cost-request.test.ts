/*
 * Checks how a cost becomes the request that the service gets and the entry that waits while there
 * is no connection. The tables change a few fields of one basic entry, pass it through the
 * functions that write requests and compare the fields a row names. The clock is held, because
 * today and the times written are read from it. The last test puts two changes into the offline
 * queue and looks at what is left.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { holdClock } from '../base/clock.ts';
import { registerFake } from '../base/testing/registry-fake.ts';
import { App } from '../core/app.ts';
import { MemoryStorage } from '../core/testing/memory-storage.ts';
import { CostsDetailsModel } from '../model/cost.ts';
import { offlineQueue } from '../net/offline-queue.ts';
import { toDeleteRequest, toQueuedEntry, toSaveRequest } from './cost-request.ts';

// Month 2 is March, as months count from 0. The 500 milliseconds must not show in the expected
// 14:07:09.
beforeEach(() => {
  holdClock(new Date(2024, 2, 5, 14, 7, 9, 500));
  App.config.myUserCode = 1;
});
afterEach(() => {
  holdClock();
  App.config.myUserCode = undefined;
});

/**
 * Fields in data win over the defaults, because they are spread last.
 */
const entry = (data: object): CostsDetailsModel =>
  new CostsDetailsModel({
    itemCode: 7,
    costType: 1,
    value: 12.5,
    split: [1, 2],
    valuta: '2024-03-05 08:00:00',
    insertId: 'a',
    ...data,
  });

const STORED = { costsCode: 3 };
const RECURRING = { costsIntervalCode: 4, interval: 1 };
/**
 * With an offlineId the action is taken from the entry itself, so this stays an insert although it
 * has a costsCode.
 */
const QUEUED = { offlineId: 9, action: 'insert', costsCode: -1 };
const LATE = { ...QUEUED, valuta: '2024-03-04 12:00:00', modifyTime: '2024-03-04 23:50:00' };

test.each([
  ['new, with the time of now', {}, { action: 'insert', interval: 0, insertId: 'a', valuta: '2024-03-05 14:07:09' }],
  ['of another day', { valuta: '2024-03-04 08:00:00' }, { action: 'insert', valuta: '2024-03-04 08:00:00' }],
  [
    'stored, with its own time',
    STORED,
    { action: 'update', costsCode: 3, interval: undefined, insertId: 'a', valuta: '2024-03-05 08:00:00' },
  ],
  ['for everybody, whoever that is by then', { isForAll: true }, { split: '[1]' }],
  ['recurring', RECURRING, { action: 'update', costsIntervalCode: 4, interval: 1 }],
  ['waiting, and made recurring', { ...QUEUED, interval: 2 }, { action: 'insert', interval: 2, insertId: 'a' }],
  ['whose members nobody may know', { split: [] }, { split: 'null' }],
])('saves an entry that is %s', (_, data, expected) => {
  const request = toSaveRequest(entry(data), []);
  expect(request).toMatchObject({ itemCode: 7, value: 12.5, pics: '[]', ...expected });
  // The service takes it for the code of an entry that it has.
  if (request.action === 'insert') expect(request).not.toHaveProperty('costsCode');
});

// The sorter starts with the kind, 10 for an expense, 20 for a payment, 30 for a recurring cost,
// then come item code and time. Times are compared as text: 2024-03-06 00:00:00 lies after now, so
// that entry gets costsIntervalCode -1 instead of costsCode.
test.each([
  ['paid', {}, { costsCode: -1, sorter: '10_7_2024-03-05 14:07:09' }],
  ['still to come', { valuta: '2024-03-06 00:00:00' }, { costsIntervalCode: -1 }],
  ['recurring', { interval: 1 }, { costsCode: -1, sorter: '30_7_2024-03-05 14:07:09' }],
  ['a payment', { costType: 2, split: [2] }, { sorter: '20_7_2024-03-05 14:07:09' }],
  ['changed', STORED, { action: 'update', costsCode: 3 }],
  ['for everybody who is there today', { isForAll: true }, { split: '[1,2,3]' }],
  ['changed while it waits', QUEUED, { action: 'insert', offlineId: 9, insertId: 'a', costsCode: -1 }],
  ['still of the day on which it was made', LATE, { modifyTime: '2024-03-04 23:50:00' }],
  ['moved to another day', { ...LATE, valuta: '2024-03-05 00:00:00' }, {}],
])('keeps an entry that is %s until there is a connection', (_, data, expected) => {
  // Asked for just in the row with isForAll, whose split [1] gives way to the members of today.
  registerFake('TreeStore', { getItem: () => ({ getUserCodes: () => [1, 2, 3] }) });
  const cost = entry(data);
  const queued = toQueuedEntry(toSaveRequest(cost, []), cost.data);
  expect(queued).toMatchObject({ userCode: 1, modifyTime: '2024-03-05 14:07:09', ...expected });
});

test.each([
  ['stored, also when a change of it waits, by its code', { ...STORED, action: 'update' }, 3],
  ['new by the id under which the service may know it', QUEUED, undefined],
])('deletes what is %s', (_, data, costsCode) => {
  // Both rows have an offlineId, so the action decides about the code: the update keeps its 3,
  // while the insert loses even the -1 of QUEUED.
  const cost = entry({ ...data, offlineId: 9 });
  const deletion = toQueuedEntry(toDeleteRequest(cost), cost.data);
  expect(deletion).toMatchObject({ action: 'delete', insertId: 'a', split: '[1,2]', valuta: '2024-03-05 08:00:00' });
  expect(deletion.costsCode).toBe(costsCode);
});

test('two changes that wait say together what the cost was before them, and when the newer one was made', () => {
  vi.stubGlobal('localStorage', new MemoryStorage());
  App.config.serverTimeDiff = 60_000;
  const change = (data: object, value: number, hour: number): void => {
    holdClock(new Date(2024, 2, 5, hour));
    const opened = entry({ ...STORED, ...data });
    const changed = entry({ ...STORED, ...data, value });
    offlineQueue.put(toQueuedEntry(toSaveRequest(changed, [], ['value'], opened), changed.data));
  };
  // The value goes from 12.5 to 60 at 15:00 and from 60 to 70 at 16:00. The second change names
  // offlineId 1, so it has to take the place of the first and still keep 12.5 as the value before.
  change({}, 60, 15);
  change({ value: 60, offlineId: 1, action: 'update' }, 70, 16);
  App.config.serverTimeDiff = 0;
  const [queued, ...others] = offlineQueue.getAll();
  expect(others).toEqual([]);
  // 16:00 on the device less the 60 seconds of serverTimeDiff is 15:59.
  expect(queued).toMatchObject({ value: 70, changeTime: new Date(2024, 2, 5, 15, 59).getTime() / 1000 });
  expect(JSON.parse(queued?.before ?? '')).toMatchObject({
    value: 12.5,
    split: '[1,2]',
    valuta: '2024-03-05 08:00:00',
  });
});
