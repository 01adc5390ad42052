/*
 * Checks how an item takes in what the service sends: texts, pictures, notes and trips. Each test
 * builds its own Item, feeds it through its public methods and compares what the getters, the
 * events or the tracking state then show. The user's code and the time zone are set before every
 * test, since trips and note times depend on them.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { App } from '../core/app.ts';
import type { MovementNode, NoteComment, NotesNode } from '../core/protocol.ts';
import { AppRes } from '../core/texts.ts';
import { Item } from './item.ts';

const ME = 1;
const ANNA = 2;

beforeEach(() => {
  // The expected note times are one hour later than the given ones, 09:00 becoming 10:00, which is
  // Berlin's winter offset from UTC. In the machine's own zone they could differ.
  vi.stubEnv('TZ', 'Europe/Berlin');
  App.config.myUserCode = ME;
});
afterEach(() => vi.unstubAllEnvs());

test('a name that the service gives as a text of the client stays one when the item changes', () => {
  AppRes.load({ lang: { car: 'Demo car' }, langCode: 1, version: '1' });
  const item = new Item({ name: '###car###' });
  item.takeOwnFields({ name: '###car###', info: 'Yours' });
  expect([item.name, item.info]).toEqual(['Demo car', 'Yours']);
});

test.each([
  ['a file of the service', 'my van.jpg', '/kvi/item/large/my%20van.jpg', '/kvi/item/small/my%20van.jpg'],
  [
    'a picture from the device',
    'data:image/png;base64,AAAA',
    'data:image/png;base64,AAAA',
    'data:image/png;base64,AAAA',
  ],
])('shows its main picture: %s', (_case, reference, large, small) => {
  const item = new Item();
  expect(item.getPicture()).toBeUndefined();
  item.setPictures({
    object: [
      { pictureId: '1', reference: 'other.jpg', displayPic: '0' },
      { pictureId: '2', reference, displayPic: '1' },
    ],
  });
  expect([item.getPicture(true), item.getPicture()]).toEqual([large, small]);
  // A number here, although the picture's id is the text '1': both must name the same picture.
  item.setDisplayPicture(1);
  expect(item.getPicture()).toBe('/kvi/item/small/other.jpg');
});

test('notes stand in the order of what happened last, sticky ones first', () => {
  const note = (noteCode: number, createTime: string, commentTimes: string[] = [], sticky = 0) => ({
    noteCode,
    sticky,
    createTime,
    noteChat: { objectNotes: commentTimes.map((time) => ({ itemNoteChatCode: 5, createTime: time }) as NoteComment) },
  });
  // Note 2 is older than note 1, but its comment of 3 January puts it ahead. Note 4 has no chat,
  // so its createTime counts.
  const objectNotes = [
    note(1, '2027-01-02 09:00:00'),
    note(2, '2027-01-01 09:00:00', ['2027-01-01 10:00:00', '2027-01-03 09:00:00']),
    note(3, '2026-01-01 09:00:00', [], 1),
    { ...note(4, '2027-01-02 08:00:00'), noteChat: null },
  ];
  const item = new Item({ itemCode: 10 });
  item.setNotes({ objectDirty: true, objectNotes } as NotesNode);
  const sorters: [string, number][] = [];
  item.forEachNote(({ sorter, noteCode }) => sorters.push([sorter, noteCode]));
  // Sorted downwards here, so the test checks the sorter keys and not the order in which
  // forEachNote visits the notes.
  expect(sorters.sort().reverse()).toEqual([
    ['1_20260101100000', 3],
    ['0_20270103100000', 2],
    ['0_20270102100000', 1],
    ['0_20270102090000', 4],
  ]);
  expect(item.getNote('2')?.getMessages()).toMatchObject([{ chatCode: 5 }, { chatCode: 5 }]);
  item.setNotes();
  expect(item.getNote(2)).toBeUndefined();
});

test('a trip is followed, whoever records it', () => {
  const item = new Item({ itemCode: 10 });
  const heard: string[] = [];
  for (const event of ['TrackingStarted', 'ForeignItemTrackingActive', 'ForeignItemTrackingStopped'] as const) {
    item.addListener(event, () => void heard.push(event));
  }
  const hear = (activeTracking?: object): unknown[] => {
    // Drops what was heard before, such as TrackingStarted, so each result names only the events
    // of this one report.
    heard.length = 0;
    item.setMovement({ objectDirty: false, objectTrackingDirty: true, activeTracking } as MovementNode);
    const { active, status, distance, points } = item.tracking;
    return [heard.join(), active, status, distance, points.length];
  };
  const tracks = [{ lat: 52.5, lng: 13.4 }];
  expect(hear({ userCode: ANNA, movementCode: 5, status: 10, distance: 2.5, tracks })).toEqual([
    'ForeignItemTrackingActive',
    true,
    10,
    2500,
    1,
  ]);
  expect([item.isTracking(), item.isTracking(ANNA), item.isTracking(ME)]).toEqual([true, true, false]);
  expect(hear()).toEqual(['ForeignItemTrackingStopped', false, 'stopped', 0, 0]);

  item.startTracking(52.5, 13.4, 6);
  item.addTrack({ coords: { latitude: 52.6, longitude: 13.4 }, distanceDelta: 120 });
  // The service lags behind with 0.05 km and one point, against 120 m and the two points from
  // startTracking and addTrack. The client's figures must stay.
  const known = { userCode: ME, movementCode: 6, status: 10, distance: 0.05, tracks };
  expect(hear(known)).toEqual(['ForeignItemTrackingActive', true, 'running', 120, 2]);
  // The service has ended the user's own trip; what he drove is still to be saved.
  expect(hear()).toEqual(['', false, 'running', 120, 2]);
});
