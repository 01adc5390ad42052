/*
 * Drives a real ScreenLoader against a fake viewport and screens whose code arrives or fails
 * exactly when a test says so. A test calls `load`, then settles the late screen through its
 * `steps`, and polls with `until` because the loader goes on asynchronously. The active screen is
 * the shared variable `screen`, so replacing it plays a user who has moved on.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { registerFake, registerFakeView } from '../base/testing/registry-fake.ts';
import { until } from '../base/testing/until.ts';
import { registerViewLoader, type ScreenClass } from '../base/views.ts';
import { App } from '../core/app.ts';
import type { MessageButton } from '../core/instruction-message.ts';
import { AppRes } from '../core/texts.ts';
import { Panel } from '../toolkit/panel.ts';
import { ScreenLoader } from './screen-loader.ts';

const showMessages = vi.fn();
const showPlace = vi.fn();
const el = document.createElement('div');
let loader: ScreenLoader;
let screen = {};
let count = 0;

/** A screen that isn't here yet, and what lets its code come or keeps it away. */
function createLate(name = `panelLate${++count}`) {
  // The loader swaps these empty functions for working ones when it runs, so callers must read
  // them through `steps` at the moment of use; a copy taken before `load` would do nothing.
  const steps = { come: () => {}, fail: () => {} };
  registerViewLoader(
    [name],
    () =>
      new Promise<void>((resolve, reject) => {
        steps.come = () => {
          registerFakeView(name, class extends Panel {});
          resolve();
        };
        steps.fail = () => reject(new TypeError('no network'));
      }),
  );
  return { name, steps, show: vi.fn<(view: ScreenClass) => void>() };
}

beforeEach(() => {
  document.body.replaceChildren(el);
  registerFake('viewport', {
    el,
    // ScreenLoader compares the active screen by identity, so assigning a new empty object already
    // counts as another screen.
    getActiveView: () => screen,
    isSourceView: (name: string) => name === 'panelFirst',
    menu: { leadsTo: () => false },
    showPlace,
  });
  registerFake('controllerInstructions', { showMessages });
  AppRes.load({ lang: { 'offline.title': 'Offline', 'app.update.title': 'New version' }, langCode: 1, version: '1' });
  App.config.view.waitForWaitScreen = 20;
  showMessages.mockReset();
  showPlace.mockReset();
  loader = new ScreenLoader();
});

afterEach(() => vi.unstubAllGlobals());

const isTurning = () => el.querySelector('.x-loading-spinner') !== null;

it('shows a screen when its code has come, with a ring while that takes time', async () => {
  const late = createLate();
  loader.load(late.name, late.show);
  await until(() => expect(isTurning()).toBe(true));
  late.steps.come();
  await until(() => expect([late.show.mock.calls.length, isTurning()]).toEqual([1, false]));
  // The class is registered by now, so `load` calls `show` before it returns and the count is 2
  // without waiting.
  loader.load(late.name, late.show);
  expect(late.show).toHaveBeenCalledTimes(2);
});

it('shows nothing to who has gone on to another screen', async () => {
  const [first, second, third] = [createLate(), createLate(), createLate()];
  loader.load(first.name, first.show);
  // This request ends the wait for the first one, whose code still arrives but is no longer
  // wanted.
  loader.load(second.name, second.show);
  first.steps.come();
  second.steps.come();
  await until(() => expect(second.show).toHaveBeenCalledOnce());
  loader.load(third.name, third.show);
  screen = {};
  third.steps.come();
  await until(() => expect(isTurning()).toBe(false));
  expect([first.show, third.show].map((show) => show.mock.calls.length)).toEqual([0, 0]);
});

it('shows what is asked for over the first screen of all after that one', async () => {
  const [first, detail] = [createLate('panelFirst'), createLate()];
  const order: string[] = [];
  loader.load(first.name, () => order.push('first'));
  // The loader only keeps this request while the first screen is coming, so the detail's own
  // `steps.come` works only after "first" has been shown.
  loader.load(detail.name, () => order.push('detail'));
  first.steps.come();
  await until(() => expect(order).toEqual(['first']));
  detail.steps.come();
  await until(() => expect(order).toEqual(['first', 'detail']));
});

it.each([
  ['without a connection', () => Promise.reject(new TypeError()), 'Offline'],
  ['after an update of the service', () => Promise.resolve(new Response('<script src="/new.js">')), 'New version'],
])('tells the user what is wrong %s, and that he can try again', async (_when, answer, title) => {
  // Goes to the very front of the head so that the loader's search for the start script finds this
  // one; its address doesn't occur in the answered page, which therefore counts as a new build.
  document.head.insertAdjacentHTML('afterbegin', '<script type="module" src="data:text/javascript,"></script>');
  vi.stubGlobal('fetch', vi.fn(answer));
  const late = createLate();
  loader.load(late.name, late.show);
  late.steps.fail();
  await until(() => expect(showMessages).toHaveBeenCalledOnce());
  // The row that was tapped looks pressed no longer.
  expect(showPlace).toHaveBeenCalledOnce();
  document.head.firstElementChild?.remove();
  const { messages } = showMessages.mock.calls[0]![0];
  expect(messages.title.text).toBe(title);
  // The button for a new version reloads the page, which would end the test run itself.
  if (title !== 'Offline') return;
  (messages.buttonConfig as MessageButton[])[0]?.callback?.({} as never);
  late.steps.come();
  await until(() => expect(late.show).toHaveBeenCalledOnce());
});
