/*
 * Runs `sendEntry` and `sendForm` with the message controller faked, and checks what the user
 * would read, what the callbacks hear and what the log keeps. `send` calls back at once with a
 * prepared answer, so everything has happened when the call returns and nothing is awaited. A
 * second try is made as a user makes it, through the callback of the message's first button.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { registerFake } from '../base/testing/registry-fake.ts';
import { App } from '../core/app.ts';
import { memoryLog } from '../core/log.ts';
import { loadTexts } from '../core/testing/texts.ts';
import type { ClientAnswer } from '../net/request.ts';
import { sendEntry, sendForm, sentFromHere } from './send-entry.ts';

const showMessages = vi.fn();
const onEnd = vi.fn();

// The spies are shared by the whole file: uncleared, `toHaveBeenCalledOnce` and `lastCall` would
// also see the messages of earlier tests.
beforeEach(() => {
  loadTexts();
  vi.clearAllMocks();
  App.config.hasConnection = true;
  registerFake('TreeStore', { rotate: vi.fn() });
  registerFake('controllerInstructions', { showMessages });
});

const LOST = { success: false, noAnswer: true };
/**
 * The whole message as one string, so that a pattern can span its title, text and buttons;
 * callbacks drop out of JSON. Undefined when nothing was shown.
 */
const tell = (): string => JSON.stringify(showMessages.mock.lastCall?.[0].messages);

test('whoever has left the form can send the same again when no answer has come', () => {
  const answers: ClientAnswer[] = [LOST, { success: true }];
  const send = vi.fn((callback) => callback(answers.shift()));
  sendEntry({ send, form: { isLeft: true }, onEnd });
  expect(tell()).toContain('nothing is entered twice');
  showMessages.mock.lastCall?.[0].messages[0].buttonConfig[0].callback();
  // The repeat uses the same `entry`, so `onEnd` runs again. The success returns before
  // `tellFailure`, which leaves it at one message.
  expect(onEnd.mock.calls.map(([isDone]) => isDone)).toEqual([false, true]);
  expect(showMessages).toHaveBeenCalledOnce();
});

test('whoever has gone on while something is deleted reads what it was, and can try again', () => {
  let screen = 'notes';
  registerFake('viewport', { getActiveView: () => screen as never });
  const send = vi.fn((callback) => callback(LOST));
  const remove = (): void => sendEntry({ send, isDeletion: true, form: sentFromHere('Van: Delete note'), onEnd });
  remove();
  expect(tell()).toContain('No answer');
  // The screen has to change between sending and answer: `sentFromHere` starts watching when
  // `remove` runs, and its `isLeft` is worked out anew whenever it is read.
  send.mockImplementationOnce((callback) => {
    screen = 'items';
    callback(LOST);
  });
  remove();
  expect(tell()).toMatch(/Van: Delete note.*whether this was deleted.*Try again/);
});

// Columns: the test's name, which is also the log prefix; additions to the entry; additions to a
// refusal; the expected message; the number of log records. An explained failure is still logged,
// since `logError` comes before that return, while `isTold` skips the log too.
test.each([
  ['the record is still there', {}, {}, /isn’t possible any more/, 1],
  ['somebody has deleted it', { isGone: () => true }, {}, /has been deleted/, 1],
  ['the service has failed', {}, { hasFailed: true }, /could not be saved/, 1],
  ['no answer has come, and his button is still there', {}, LOST, /^(?!.*Try again).*nothing is entered twice/, 1],
  ['his screen has told him', { isExplained: () => true }, {}, undefined, 1],
  ['he has just been told', {}, { isTold: true }, undefined, 0],
])('whoever can’t save something reads once why: %s', (log, entry, answer, message, logged) => {
  memoryLog.clearStore();
  const send = (callback: (answer: ClientAnswer) => void): void => callback({ success: false, ...answer });
  sendEntry({ send, tryAgain: 'general.save.failed.msg', log, ...entry, onEnd });
  expect(showMessages).toHaveBeenCalledTimes(message ? 1 : 0);
  if (message) expect(tell()).toMatch(message);
  expect(memoryLog.records).toHaveLength(logged);
});

test.each([{ success: false }, LOST])('whoever deletes what is gone by now has what he wanted (%j)', (answer) => {
  // `isGone` counts for any answer without success, so a lost one ends as done as well; `onEnd`
  // still gets the answer unchanged.
  sendEntry({ send: (callback) => callback(answer), isDeletion: true, isGone: () => true, onEnd });
  expect(onEnd).toHaveBeenCalledExactlyOnceWith(true, answer);
  expect(showMessages).not.toHaveBeenCalled();
});

const SAVED = { success: true };

test.each([
  ['goes on', {}, SAVED, ['saving', 'usable', 'done']],
  ['reads that its record is being deleted', { isDeletion: true }, SAVED, ['Delete entry', 'usable', 'done']],
  ['can mend what was refused', {}, { success: false }, ['saving', 'usable', 'failed']],
  ['is somewhere else once he has left it', { isLeft: true, isDestroyed: true }, SAVED, ['saving']],
  [
    'goes on when a promotion has come in its place',
    { isLeft: true },
    { ...SAVED, adObject: {} },
    ['saving', 'usable', 'done'],
  ],
])('whoever sends a form %s', (_, { isDeletion, ...state }: Partial<Record<string, boolean>>, answer, steps) => {
  const seen: string[] = [];
  // `sendForm` passes undefined for the words unless it deletes, and the default turns that into
  // "saving".
  const showSaving = (on: boolean, _button: unknown, words = 'saving') => seen.push(on ? words : 'usable');
  sendForm({ viewConfig: {}, showSaving, ...state } as never, {
    send: (callback) => callback(answer as ClientAnswer),
    isDeletion,
    button: { setLoading: vi.fn() },
    onDone: () => seen.push('done'),
    onFailed: () => seen.push('failed'),
  });
  expect(seen).toEqual(steps);
});

test('a form sends the same entry until that is saved, also from the message to whoever has left it', () => {
  const form = { isLeft: false, viewConfig: { insertId: 'first' }, showSaving: vi.fn() };
  const answers: ClientAnswer[] = [{ success: false }, LOST, SAVED];
  const send = vi.fn((callback) => callback(answers.shift()));
  const save = (): void => sendForm(form as never, { send, button: { setLoading: vi.fn() }, onDone: vi.fn() });
  save();
  // A refusal is an answer: `insertId` stays for the next try, and no doubt is noted.
  expect(form.viewConfig, 'refused').toEqual({ insertId: 'first' });
  form.isLeft = true;
  save();
  expect(form.viewConfig, 'nobody knows').toEqual({ insertId: 'first', isPerhapsSaved: true });
  showMessages.mock.lastCall?.[0].messages[0].buttonConfig[0].callback();
  // `insertId` is now set to undefined, which `toEqual` treats like a missing key.
  expect(form.viewConfig, 'what is changed next is another change').toEqual({ isPerhapsSaved: false });
});
