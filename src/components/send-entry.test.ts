import { beforeEach, expect, test, vi } from 'vitest';
import { registerFake } from '../base/testing/registry-fake.ts';
import { App } from '../core/app.ts';
import { loadTexts } from '../core/testing/texts.ts';
import type { ClientAnswer } from '../net/request.ts';
import { sendEntry, sendForm, sentFromHere } from './send-entry.ts';

const showMessages = vi.fn();
const onEnd = vi.fn();

beforeEach(() => {
  loadTexts();
  vi.clearAllMocks();
  App.config.hasConnection = true;
  registerFake('TreeStore', { rotate: vi.fn() });
  registerFake('controllerInstructions', { showMessages });
});

const LOST = { success: false, noAnswer: true };
const tell = (): string => JSON.stringify(showMessages.mock.lastCall?.[0].messages);

test('whoever has left the form can send the same again when no answer has come', () => {
  const answers: ClientAnswer[] = [LOST, { success: true }];
  const send = vi.fn((callback) => callback(answers.shift()));
  sendEntry({ send, form: { isLeft: true }, onEnd });
  expect(tell()).toContain('nothing is entered twice');
  showMessages.mock.lastCall?.[0].messages[0].buttonConfig[0].callback();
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
  send.mockImplementationOnce((callback) => {
    screen = 'items';
    callback(LOST);
  });
  remove();
  expect(tell()).toMatch(/Van: Delete note.*whether this was deleted.*Try again/);
});

test.each([
  ['is still there', false, 'isn’t possible any more'],
  ['somebody has deleted', true, 'has been deleted'],
])('whoever can’t change a record that %s is told so', (_, isGone, message) => {
  sendEntry({ send: (callback) => callback({ success: false }), isGone: () => isGone, onEnd });
  expect(tell()).toContain(message);
});

test.each([{ success: false }, LOST])('whoever deletes what is gone by now has what he wanted (%j)', (answer) => {
  sendEntry({ send: (callback) => callback(answer), isDeletion: true, isGone: () => true, onEnd });
  expect(onEnd).toHaveBeenCalledExactlyOnceWith(true, answer);
  expect(showMessages).not.toHaveBeenCalled();
});

test.each([
  ['goes on', false, { success: true }, ['done']],
  ['can mend what was refused', false, { success: false }, ['failed']],
  ['is somewhere else once he has left it', true, { success: true }, []],
  ['goes on when a promotion has come in its place', true, { success: true, adObject: {} }, ['done']],
])('whoever saves a form %s', (_, isLeft, answer, next) => {
  const form = { isLeft, viewConfig: { insertId: 'first' }, showSaving: vi.fn() };
  const calls: string[] = [];
  sendForm(form as never, {
    send: (callback) => callback(answer as ClientAnswer),
    button: { setLoading: vi.fn() },
    onDone: () => calls.push('done'),
    onFailed: () => calls.push('failed'),
  });
  expect(calls).toEqual(next);
  expect(form.viewConfig.insertId, 'what is changed next is another change').toBe(answer.success ? undefined : 'first');
});
