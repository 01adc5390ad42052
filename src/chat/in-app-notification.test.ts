/*
 * Runs the queue of notices against a fake banner and fake controllers, without any real screen.
 * Each announced notice is collected in shown, and answer plays the part of the user: it calls
 * returnFn and then fires hide, upon which the queue may tell the next one. Navigation is recorded
 * in opened, in the order in which it happens. The queue, both lists and the settings start afresh
 * for each test.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { Observable } from '../base/observable.ts';
import { lookup } from '../base/registry.ts';
import { registerFake } from '../base/testing/registry-fake.ts';
import { App } from '../core/app.ts';
import type { InAppNote } from '../net/in-app-notes.ts';
import { MENU } from '../shell/menu-entries.ts';
import { InAppNotificationQueue } from './in-app-notification.ts';
import type { Notice, NoticeAnswer } from './notice-banner.ts';

/**
 * vi.mock is moved above the imports, so the mock it returns has to be created by vi.hoisted to
 * exist by then.
 */
const playSound = vi.hoisted(() => vi.fn());
vi.mock('../core/sound.ts', () => ({ playSound }));
/** What the banner shows; it is gone at once. */
let shown: Notice[] = [];
// create hands back the very banner that answer fires hide on. It is read only when create is
// called, which is after the constant below has its value.
vi.mock('./notice-banner.ts', () => ({
  InAppNotification: { create: () => Object.assign(banner, { announce: (notice: Notice) => shown.push(notice) }) },
}));
const banner = new Observable<{ hide: [] }>();

const CAR = 12;
const ANNA = 2;
let queue: InAppNotificationQueue;
let opened: unknown[];
/**
 * What getActiveParams reports as the current screen; undefined leaves the decision to the
 * settings of the user.
 */
let openScreen: object | undefined;
/**
 * Its calls are not cleared in beforeEach. The last test is the one that answers with "show", so
 * it can count them from the start.
 */
const ask = vi.fn();

beforeEach(() => {
  shown = [];
  opened = [];
  openScreen = undefined;
  playSound.mockClear();
  // The banner is shared by the tests, and each queue adds its own hide listener. Without this,
  // queues of earlier tests would still react.
  banner.clearListeners();
  queue = new InAppNotificationQueue();
  App.config.appStatus = 2;
  Object.assign(App.config, { userConfig: { inAppNotification: 1, inAppNotificationSound: 0 } });
  registerFake('controllerViews', {
    getActiveParams: () => openScreen,
    closeFloating: () => void opened.push('floating closed'),
    showView: ({ view, config }) => void opened.push([view, (config as never as { viewConfig: object }).viewConfig]),
  });
  registerFake('StoreViewHistory', { clearHistory: () => void opened.push('home'), add: vi.fn() });
  registerFake('TreeStore', {
    // Codes other than that of the car find nothing, which is how a test plays an item that has
    // been removed.
    getItem: (itemCode) => (Number(itemCode) === CAR ? { itemCode } : undefined),
  });
  // Starts on another menu entry than the items, so that a change made by a tap can be seen.
  registerFake('viewport', { activeCode: MENU.profile, askToLeave: ask });
});

const note = (title: string, config: Partial<InAppNote['config']> = {}): InAppNote => ({
  message: { title, msg: '' },
  config: { msgType: 'newItem', code: CAR, ...config },
});
const answer = (given: NoticeAnswer): void => {
  // The answer comes before hide. The queue must have removed the note, and know whether it is
  // still asking about unsaved input, by the time hide makes it look for the next one.
  shown.at(-1)?.returnFn(given);
  banner.fireEvent('hide');
};
const titles = (): unknown[] => shown.map(({ title }) => title);

test('notices are told one after the other, the last five of many', () => {
  // Of seven in a list the last five stay, 3 to 7. The single 8 is added without trimming, so six
  // are told, and six answers empty the queue.
  queue.showMessages({ messages: ['1', '2', '3', '4', '5', '6', '7'].map((title) => note(title)) });
  queue.showMessages({ messages: note('8') });
  expect(titles()).toEqual(['3']);
  for (let step = 0; step < 6; step++) answer('cancel');
  expect(titles()).toEqual(['3', '4', '5', '6', '7', '8']);
  expect([queue.messages, opened]).toEqual([[], []]);
});

const chat = { view: 'viewMessages', viewObject: { viewConfig: { content: { itemCode: CAR, toUserCode: null } } } };
const thread = { data: { itemCode: CAR, noteCode: 4 } };
const notes = { view: 'viewItemNotesDetails', viewObject: { viewConfig: { content: thread } } };
const comment = { msgType: 'newItemMessage', itemMessageType: 'itemNoteChat', itemMessageCode: 4 } as const;

// The string code in the first case must equal the numeric one of the screen. The second has empty
// settings, yet is told, because an open chat decides before the settings are read. In the last
// case the screen has no viewObject, so reading its content throws, and the notice is dropped.
test.each<[what: string, isTold: boolean, Partial<InAppNote['config']>, screen?: object, userConfig?: object]>([
  ['a message of the open chat', false, { msgType: 'newItemMessage', code: `${CAR}` }, chat],
  ['one of another chat, whatever the settings', true, { msgType: 'newItemMessage', code: 13 }, chat, {}],
  ['one of a person, beside the chat of an item', true, { msgType: 'newMessage', code: ANNA }, chat],
  ['a comment on the open note', false, comment, notes],
  ['one on another note', true, { ...comment, itemMessageCode: 5 }, notes],
  ['something in the sample item', false, { code: 216 }],
  ['anything, once it is switched off', false, {}, undefined, { inAppNotification: 0 }],
  ['anything, when the screen is a broken one', false, { msgType: 'newMessage' }, { view: 'viewMessages' }],
])('%s: told %s', (_what, isTold, config, screen, userConfig) => {
  openScreen = screen;
  if (userConfig) Object.assign(App.config, { userConfig });
  queue.showMessages({ messages: [note('This', config)] });
  expect(titles()).toEqual(isTold ? ['This'] : []);
  // An unwanted note leaves the queue at once; one that is shown stays until it is answered.
  expect(queue.messages).toHaveLength(isTold ? 1 : 0);
});

test('an outdated client tells nothing, and nobody hears a sound without a notice', () => {
  Object.assign(App.config, { userConfig: { inAppNotification: 1, inAppNotificationSound: 1 } });
  queue.enableInAppMessages({ enabled: false });
  queue.showMessages({ messages: note('1') });
  expect([titles(), playSound.mock.calls]).toEqual([[], []]);
  queue.enableInAppMessages({ enabled: true });
  // Switching on again tells nothing by itself. Even an empty list makes the queue look, and it
  // finds the note that waited.
  queue.showMessages({ messages: [] });
  expect([titles(), playSound.mock.calls]).toEqual([['1'], [['inAppNotification.mp3']]]);
});

test('after a log-out nobody reads what was meant for the user', () => {
  queue.showMessages({ messages: [note('1'), note('2')] });
  // The second note was wanted when it arrived. It is checked again when its turn comes, and by
  // then nobody is logged in.
  App.config.appStatus = 0;
  answer('cancel');
  expect([titles(), queue.messages]).toEqual([['1'], []]);
});

test('a tap leads to what a notice is about, unless a screen holds unsaved input', () => {
  queue.showMessages({ messages: [note('1'), note('2'), note('3', { code: 99 }), note('4')] });
  answer('show');
  // No listener objects, so the target opens straight away: floating panels close first, then the
  // history is cleared, then the item is shown.
  expect(opened).toEqual(['floating closed', 'home', ['panelItem', { itemObject: lookup('TreeStore').getItem(CAR) }]]);
  expect(lookup('viewport').activeCode, 'the menu marks where that is').toBe(MENU.items);
  opened = [];
  queue.addListener('switchOnInAppTap', () => false);
  answer('show');
  // The listener refuses, so the user is asked. Until he answers, hide doesn't bring up the third
  // notice.
  expect([titles(), opened, ask.mock.calls.length]).toEqual([['1', '2'], [], 1]);
  // He stays where he is: nothing opens, the second notice is spent, and the queue goes on.
  ask.mock.calls[0]?.[0](false);
  expect([titles(), opened]).toEqual([['1', '2', '3'], []]);
  answer('show');
  // The item is gone meanwhile.
  ask.mock.calls[1]?.[0](true);
  expect([titles(), opened]).toEqual([['1', '2', '3', '4'], []]);
});
