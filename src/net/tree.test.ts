/*
 * Checks how the store treats the answers to its requests: when changes are applied, when the
 * caller hears, and what happens after a log-out, an error or a removal. A fake controller
 * collects what is sent, and each test plays the service by answering a request by its index.
 * Every test starts with a new store and an empty list of requests.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { registerFake } from '../base/testing/registry-fake.ts';
import { App } from '../core/app.ts';
import { tellFailure } from '../core/failures.ts';
import type { SyncEnvelope } from '../core/protocol.ts';
import { loadTexts } from '../core/testing/texts.ts';
import { tellRemoved } from './removed-items.ts';
import type { ClientAnswer, ServerRequest } from './request.ts';
import { TreeStore } from './tree.ts';

const requests: ServerRequest[] = [];
let tree: TreeStore;

const sync: SyncEnvelope = {
  force: false,
  data: [
    {
      code: 2,
      object: {
        modifiedObjects: [{ userCode: 7, name: 'Anna', picture: null, online: 0, deleted: 0, objectDirty: true }],
        deletedObjects: [],
        userGroups: {},
      },
    },
  ],
};

/**
 * Calls the callback that synchronize has wrapped around the caller's, so the store's own handling
 * runs too. The index counts in the order of sending; an index without a request does nothing.
 */
function answer(index: number, result: ClientAnswer): void {
  requests[index]?.callbackFunction?.(result, undefined, {});
}

beforeEach(() => {
  // Emptied in place, since the list is a constant that the fake and the tests share.
  requests.length = 0;
  registerFake('controllerApp', { send: (request: ServerRequest) => requests.push(request) });
  tree = new TreeStore();
});

test('the caller hears of an answer when its changes stand, or before with `delaySync`', () => {
  // The first callback runs before its changes are applied and finds no user 7, hence undefined.
  // The second answer is a failure, yet its changes are applied and its caller is called.
  const heard: (string | undefined)[] = [];
  const callbackFunction = (): void => void heard.push(tree.getUser(7)?.name);
  tree.synchronize({ url: 'a', delaySync: true, callbackFunction });
  answer(0, { success: true, sync });
  tree.synchronize({ url: 'b', callbackFunction });
  answer(1, { success: false, sync });
  expect(heard).toEqual([undefined, 'Anna']);
});

test.each([
  ['over the screen that has sent the request', 'form', ['panelAds'], []],
  ['not over another one, whose user goes on', 'chat', [], [undefined]],
])('a promotion comes %s', (_, shownThen, opened, heard) => {
  // The store compares screens by identity, so two empty objects are enough to tell them apart.
  const screens = { form: {}, chat: {} };
  let shown: object = screens.form;
  const views: string[] = [];
  registerFake('controllerViews', {
    getActiveParams: () => ({ view: 'any', viewObject: shown as never }),
    showView: ({ view }) => void views.push(view),
  });
  // On the same screen the callback waits for the promotion to be closed, which the fake never
  // does, so the list stays empty. On another one the promotion is dropped and the callback runs
  // at once, without an adObject.
  const answers: unknown[] = [];
  tree.synchronize({ url: 'calendarData', callbackFunction: ({ adObject }) => answers.push(adObject) });
  shown = screens[shownThen as 'form'];
  answer(0, { success: true, adObject: { promoCode: 3 } as never });
  expect([views, answers]).toEqual([opened, heard]);
});

test('an answer that comes after a log-out brings nothing of the former user back', () => {
  const heard: boolean[] = [];
  tree.synchronize({ url: 'itemData', callbackFunction: ({ success }) => heard.push(success) });
  // This raises the store's counter, so the answer no longer matches the one noted at sending: its
  // changes are dropped, but the caller still hears of the success.
  tree.clearAppData();
  answer(0, { success: true, sync });
  expect([heard, tree.getUsers()]).toEqual([[true], []]);
});

test('news are asked for again although an answer never comes, but not during a pause', () => {
  vi.useFakeTimers();
  Object.assign(App.config, { synchronizeIntervall: 60_000, pausing: false });
  tree.startFrequentSynchronize();
  vi.advanceTimersByTime(180_000);
  // Requests go out after 60, 120 and 180 seconds, because each round plans the next before it
  // sends.
  expect(requests.map(({ url }) => url)).toEqual(['treeData', 'treeData', 'treeData']);
  App.config.pausing = true;
  vi.advanceTimersByTime(180_000);
  // The round planned before the pause still runs at 240 seconds and sends the fourth request, but
  // plans no further one.
  expect(requests).toHaveLength(4);
  App.config.pausing = false;
  vi.useRealTimers();
});

test('a screen that fails to follow a change is reported, and the caller gets his answer', () => {
  const reports: (() => void)[] = [];
  // The store rethrows a listener's error in a microtask. Collecting these functions keeps the
  // error from surfacing as an uncaught one and lets the test call it below.
  vi.stubGlobal('queueMicrotask', (report: () => void) => reports.push(report));
  tree.addListener('AppStoreUserChanged', () => {
    throw new Error('broken screen');
  });
  const heard: boolean[] = [];
  tree.synchronize({ url: 'itemData', callbackFunction: ({ success }) => heard.push(success) });
  answer(0, { success: true, sync });
  vi.unstubAllGlobals();
  expect(heard).toEqual([true]);
  expect(reports[0]).toThrow('broken screen');
});

test.each([
  ['who is told by its screen', tellRemoved],
  ['whom its screen tells nothing, since he administers it', () => {}],
])('a request about an item that is gone ends in one message for a member %s', (_, onRemoved) => {
  loadTexts();
  const told: unknown[] = [];
  registerFake('controllerInstructions', {
    showMessages: ({ messages }) => told.push(...[messages].flat().map(({ title }) => title?.text)),
  });
  const item = { itemCode: 10, name: 'Van', objectDirty: true, config: [], users: { modifiedObjects: [] } };
  const change = (modifiedObjects: object[], deletedObjects: object[]) =>
    ({ force: false, data: [{ code: 1, object: { modifiedObjects, deletedObjects } }] }) as unknown as SyncEnvelope;
  tree.initTree(change([item], []));
  tree.addListener('AppStoreItemRemoved', onRemoved);
  // Drops whatever the filling has sent, so that index 0 is the request below.
  requests.length = 0;
  const callbackFunction = vi.fn(tellFailure);
  // The store looks up the items of a request when sending it, so item 10 must already be in the
  // tree here.
  tree.synchronize({ url: 'calendarData', params: { itemCode: [10] }, callbackFunction });
  answer(0, { success: false, sync: change([], [{ itemCode: 10 }]) });
  expect(callbackFunction).toHaveBeenCalledOnce();
  // In the first case tellRemoved is called twice, by the listener and by synchronize for the
  // refused request, and still only one message may appear. In the second only synchronize calls
  // it. In both, tellFailure must add nothing.
  expect(told).toEqual(['Item removed']);
});
