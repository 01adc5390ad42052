/*
 * Runs the preview in a real page, with fakes in the registry for the message controller and the
 * one that sends requests. The first two tests go through showItemPreview: the fake answers with
 * whatever `answer` holds, and the message that would be shown is caught in `showMessages`. The
 * third creates an ItemPreview directly from a config, without an item. Each test leaves its
 * component in `preview`, if it has one, for the cleanup.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { registerFake } from '../../base/testing/registry-fake.ts';
import { answerRequest } from '../../base/testing/requests.ts';
import { until } from '../../base/testing/until.ts';
import { App } from '../../core/app.ts';
import type { InstructionMessage } from '../../core/instruction-message.ts';
import type { ItemAnswer, ItemPreview as ItemData } from '../../core/protocol.ts';
import { Position } from '../../model/location.ts';
import { StillMap } from '../map/still-map.ts';
import { ItemPreview } from './item-preview.ts';
import { showItemPreview } from './show-item-preview.ts';

/**
 * Spread first into each user below, so that an entry names only what sets it apart.
 */
const member = { invitation_accepted: true, request_accepted: true, admin: 0, costsReceiver: 0, picture: null };
/**
 * The three users are what the preview counts as activeUsers, those with userCode 0 and no name
 * included.
 */
const itemData = {
  itemCode: 10,
  name: '<b>Tent</b>',
  info: 'For four',
  picture: { displayPic: 'tent.jpg', object: [{ pictureId: '1', reference: 'tent.jpg', displayPic: 1 }] },
  users: [
    { ...member, userCode: 2, name: 'Anna' },
    { ...member, userCode: 0, name: '' },
    { ...member, userCode: 0, name: '' },
  ],
  config: [
    { name: 'isPublic', value: 2.5 },
    { name: 'hasLocation', value: 1 },
  ],
  location: { object: { itemLocationLat: 52.52, itemLocationLng: 13.405 }, objectHist: [] },
} as unknown as ItemData;

const showMessages = vi.fn<(options: { messages: InstructionMessage }) => void>();
let answer: ItemAnswer;
let preview: ItemPreview | undefined;

beforeEach(() => {
  registerFake('controllerInstructions', { showMessages });
  // Reads `answer` when a request is sent, so a test has to set it before it calls
  // showItemPreview.
  registerFake('controllerApp', { send: (request) => answerRequest(request, answer) });
});
afterEach(() => {
  preview?.destroy();
  // App.config outlives a test. A position left there would give the later previews a line about
  // the distance.
  App.config.myPosition = undefined;
  vi.clearAllMocks();
});

test('an item that the user doesn’t have is fetched and shown in a message', async () => {
  // Same latitude as the item and 0.015 degrees further east, so roughly one kilometre away.
  App.config.myPosition = { lat: 52.52, lng: 13.42 };
  answer = { success: true, itemData };
  const onLoad = vi.fn();
  showItemPreview(10, { abuse: true, onLoad, createButtons: () => [{ text: 'Ask to join' }] });
  // The fake answers within the call, so onLoad has already run here, while the message still
  // waits for its delay of 250 ms.
  expect(onLoad).toHaveBeenCalledOnce();
  await until(() => expect(showMessages).toHaveBeenCalledOnce());
  const { items = [], buttonConfig } = showMessages.mock.lastCall![0].messages;
  preview = items[0] as ItemPreview;
  preview.render(document.body);
  // The button from createButtons, and the closing one that showMessage puts after it.
  expect(buttonConfig).toHaveLength(2);
  expect(preview.config).toMatchObject({ activeUsers: 3, exactPosition: false });
  // The name holds markup, and has to come out as the letters that were typed.
  expect(preview.el.querySelector('.title')?.textContent).toBe('<b>Tent</b>');
  expect(preview.el.querySelector('img')?.src).toContain('kvi/item/large/tent.jpg');
  await until(() => expect(preview?.el.querySelector('.mapArea')).not.toBeNull());
});

test('without an answer nothing is shown, and the caller goes on', async () => {
  answer = { success: false };
  const onLoad = vi.fn();
  // Has to come before the call, so that a delayed message would be started on the fake clock and
  // runAllTimers would bring it out.
  vi.useFakeTimers();
  showItemPreview(10, { onLoad });
  vi.runAllTimers();
  vi.useRealTimers();
  expect(onLoad).toHaveBeenCalledOnce();
  expect(showMessages).not.toHaveBeenCalled();
});

test('a place alone is a map that shows all the given points', async () => {
  const [berlin, paris] = [new Position(52.52, 13.405), new Position(48.86, 2.35)];
  // There is no mapZoom, so the zoom is worked out from the two points.
  const config = { hasLocation: true, location: berlin, mapZoomByPoints: [berlin, paris], exactPosition: true };
  preview = ItemPreview.create({ config, showVisibility: false }).render(document.body);
  const map = preview.find((component) => component instanceof StillMap) as StillMap;
  // The zoom is set after the layout, once the map has a width, hence the wait.
  await until(() => expect(map.zoom).toBeLessThan(6));
  // Only the map: without pictures or an owner the card stays empty and isn't added, and without
  // prices there are no facts.
  expect(preview.items).toHaveLength(1);
});
