/*
 * Checks the boxes that show messages of the service, by reading what stands in the document and
 * pressing buttons by their text. The service and the screen controller are mocks, while the view
 * history is a real one. Much of it is about order: a message waits for those before it, and also
 * for hints from the instruction queue.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import './instruction-queue.ts';
import { lookup } from '../base/registry.ts';
import { registerFake } from '../base/testing/registry-fake.ts';
import { until } from '../base/testing/until.ts';
import { AppRes } from '../core/texts.ts';
import { ServerMessageBoxes } from './server-message-boxes.ts';
import { ViewHistory } from './view-history.ts';

const send = vi.fn();
const showView = vi.fn();
const history = new ViewHistory();
let boxes: ServerMessageBoxes;

beforeEach(() => {
  for (const mock of [send, showView]) mock.mockReset();
  registerFake('controllerApp', { send });
  registerFake('controllerViews', { showView });
  registerFake('viewport', { getActiveView: () => undefined });
  registerFake('StoreViewHistory', history);
  AppRes.load({ lang: { yes: 'Yes', no: 'No', show: 'Show' }, langCode: 1, version: '1' });
  boxes = new ServerMessageBoxes();
});

afterEach(() => document.body.replaceChildren());

/**
 * Covers message boxes and floating hints alike, and runs title, message and buttons together:
 * title "A", message "b" and the button give "AbOK".
 */
const texts = (): string[] =>
  [...document.querySelectorAll('.x-msgbox, .ux-floating-overlay')].map((el) => el.textContent);
/**
 * Compares the whole list, so a second box on screen at the same time fails, and a call without
 * arguments waits until none is left.
 */
const sees = (...expected: string[]): Promise<void> => until(() => expect(texts()).toEqual(expected));
const press = (text: string): void =>
  [...document.querySelectorAll<HTMLElement>('.kv-button')].findLast((button) => button.textContent === text)?.click();

it('shows one message after the other, without what could do harm', async () => {
  boxes.showMessages({
    messages: [
      { title: 'A', msg: '<b>b</b><img src=x onerror=alert(1)>' },
      { title: 'C', msg: 'd' },
    ],
  });
  await sees('AbOK');
  expect(document.querySelector('.x-msgbox img')).toBeNull();
  // Arrives while A is still open and C is waiting, so it has to come third.
  boxes.showMessages({ messages: { title: 'E', msg: 'f' } });
  press('OK');
  await sees('CdOK');
  press('OK');
  await sees('EfOK');
  press('OK');
  await sees();
});

it('tells the service the answer, unless it is "cancel"', async () => {
  const buttons = [
    { text: 'yes', itemId: 'ok' },
    { text: 'no', itemId: 'cancel' },
  ];
  const message = { title: '', msg: 'Sure?', config: { buttons, returnCall: { address: 'bin/answer', key: '7' } } };
  boxes.showMessages({ messages: [message, message] });
  await sees('Sure?YesNo');
  const first = document.querySelector('.x-msgbox');
  press('No');
  // Both messages read the same, so only the removal of the first element proves that the second
  // box is now the one shown.
  await until(() => expect([first?.isConnected, texts()]).toEqual([false, ['Sure?YesNo']]));
  expect(send).not.toHaveBeenCalled();
  press('Yes');
  await sees();
  expect(send).toHaveBeenCalledExactlyOnceWith(
    expect.objectContaining({ url: 'bin/answer', commonUrl: true, backgroundRequest: true, params: { key: '7' } }),
  );
});

it('leads from a new version to what is new in it, and back to what the client says of itself', async () => {
  boxes.showMessages({ messages: { title: 'New', msg: '', config: { msgType: 1 } } });
  await sees('NewOKShow');
  press('Show');
  const changelog = expect.objectContaining({ view: 'panelChangelog' });
  await until(() => expect(showView).toHaveBeenCalledExactlyOnceWith(changelog));
  // The changelog is the only view opened; the about screen is merely put into the history, as the
  // place to go back to.
  expect(history.hasBack()).toMatchObject({ view: 'panelAbout' });
  await sees();
});

it('waits for hints, and hints wait for it', async () => {
  const queue = lookup('controllerInstructions');
  queue.showMessages({ messages: [{ text: 'one' }, { text: 'two' }] });
  boxes.showMessages({
    messages: [
      { title: 'A', msg: 'b' },
      { title: 'C', msg: 'd' },
    ],
  });
  await sees('oneOK');
  press('OK');
  await sees('twoOK');
  press('OK');
  await sees('AbOK');
  // Asked for while A is open, this hint still has to let C pass, since both messages came in one
  // call.
  queue.showMessages({ messages: { text: 'three' } });
  press('OK');
  await sees('CdOK');
  press('OK');
  await sees('threeOK');
  press('OK');
  await sees();
});
