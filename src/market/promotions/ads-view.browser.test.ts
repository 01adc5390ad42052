/*
 * Checks the promotion page in a real browser: when it can be closed, what a tap opens, what is
 * counted and what a preview allows. The viewport and the history are replaced by fakes that
 * record their calls, and requests are read from the test client. Each test opens its own page
 * through show, which builds a promotion around one target.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { registerFake } from '../../base/testing/registry-fake.ts';
import { until } from '../../base/testing/until.ts';
import { registerView } from '../../base/views.ts';
import { App } from '../../core/app.ts';
import { device } from '../../core/device/device.ts';
import type { PromotionLink } from '../../core/protocol.ts';
import { PromotionDetailsModel } from '../../model/promotion.ts';
import { Panel } from '../../toolkit/panel.ts';
import { answer, client, showScreen } from '../../toolkit/testing/screen.ts';
import { type AdsViewConfig, ViewAds } from './ads-view.ts';

// A real window would lie over the page of all other tests.
const opened = vi.spyOn(device, 'openAddress').mockImplementation(() => {});
const menu = { setMenuUsable: vi.fn(), addListener: () => () => {} };
/**
 * goBack answers true, so the page takes the way back as done and doesn't open the list of items.
 */
const history = { clearHistory: vi.fn(), add: vi.fn(), goBack: vi.fn(() => true) };

// One test makes the user a super user, for whom the locks are 0 and events aren't counted, so
// this is set back before each test. The opened addresses are cleared because tests read them by
// index.
beforeEach(() => {
  App.config.superUser = false;
  opened.mockClear();
  registerFake('viewport', menu);
  registerFake('StoreViewHistory', history);
});

const link = (target: string, changes: PromotionLink = {}): PromotionLink => ({
  text: { value: 'Every Sunday', color: '#ffffff' },
  click: { target, button: { text: 'Come', color: '#ffffff', bgColor: '#000000' } },
  ...changes,
});

/**
 * The data has no reference, so there is no picture to wait for and the shorter lock of 5000 ms
 * starts right after opening.
 */
function show(target: string, config: Partial<AdsViewConfig> = {}, changes: PromotionLink = {}): ViewAds {
  const data = { adCode: 3, adShowCode: 9, typeCode: 1 as const, link: link(target, changes) };
  return showScreen(ViewAds, { data, ...config });
}

/**
 * Lists the field names of each counted event in the order of sending, so that no test depends on
 * the time of day.
 */
const events = (): unknown[] =>
  client.requests.filter(({ url }) => url === 'adData').map((event) => Object.keys(event));
const closeButton = ({ el }: ViewAds): HTMLElement => el.querySelector<HTMLElement>('[aria-label="Back"]')!;

test('it can be closed after its lock and not before, and goes on with what it came in between', async () => {
  // Only these two timers are faked; everything else in the browser keeps running as usual.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const onCancelAction = vi.fn();
  const screen = show('item', { onCancelAction });
  const isOpen = (): boolean => !closeButton(screen).classList.contains('x-hidden-display');
  // 4900 ms is just before the end of the 5000 ms lock. The 200 ms further down bring it to 5100,
  // past this lock but well before the 8000 ms one.
  vi.advanceTimersByTime(4900);
  // Too early: the back action must neither close the page nor call onCancelAction.
  screen.onBackAction();
  expect([isOpen(), menu.setMenuUsable.mock.calls, onCancelAction.mock.calls.length]).toEqual([false, [[false]], 0]);
  vi.advanceTimersByTime(200);
  expect([isOpen(), menu.setMenuUsable.mock.calls]).toEqual([true, [[false], [true]]]);
  // After the lock the same action calls onCancelAction. That fake opens no screen, so the page is
  // still there and goes back through the history itself.
  screen.onBackAction();
  expect(onCancelAction).toHaveBeenCalledOnce();
  // It has shown nothing else.
  expect(history.goBack).toHaveBeenCalledOnce();
  vi.useRealTimers();
});

test('a page that goes before its lock has ended leaves the menu usable', () => {
  // The countdown never ends here. The menu is released by the cleanup that the page registers for
  // its own end.
  show('item').destroy();
  expect(menu.setMenuUsable.mock.calls).toEqual([[false], [true]]);
});

test('an address gets what it asks for, within the tap, and the taps count once', async () => {
  const screen = show('https://example.org/[os]/[lang]?[follow]', { onCancelAction: () => {} });
  await userEvent.click(screen.el.querySelector('.buttonAd')!);
  // The request for the key has gone out but has no answer yet, so the window checked next was
  // opened without knowing its address.
  await until(() => expect(client.requests.at(-1)).toMatchObject({ url: 'bin/link', action: 'key' }));
  // Before the key is there: later, the browser would open no window.
  expect(opened).toHaveBeenCalledOnce();
  // The key contains an ampersand to show the encoding: "tid=a&b" becomes "tid%3Da%26b" in the
  // address.
  answer({ keys: { key: 'a&b' } } as object);
  // The first call got a promise, hence the await. The second tap finds the key already there and
  // passes a plain string.
  expect(await opened.mock.calls[0]![0]).toBe('https://example.org/web/en?tid%3Da%26b');
  screen.doTap(false);
  expect(opened.mock.calls[1]![0]).toBe('https://example.org/web/en?tid%3Da%26b');
  // Two taps, but only two events in all: one for showing and one for the first tap, which carries
  // the key as tid.
  expect(events()).toEqual([expect.arrayContaining(['adShowTime']), expect.arrayContaining(['adTapTime', 'tid'])]);
});

// A target without a scheme gets https. The port in "example.org:8080" must not be mistaken for a
// scheme, while http and mailto stay as they are.
test.each([
  ['example.org/boats', 'https://example.org/boats'],
  ['example.org:8080', 'https://example.org:8080'],
  ['http://example.org', 'http://example.org'],
  ['mailto:mia@example.org', 'mailto:mia@example.org'],
])('"%s" opens %s', (target, address) => {
  show(target).doTap(true);
  expect(opened).toHaveBeenCalledWith(address);
});

// The columns are the screen, whether the user is a super user, and whether it opens. panelLinking
// opens for super users only; panelNowhere is not registered and opens for nobody.
test.each([
  ['panelFeedback', false, true],
  ['panelLinking', false, false],
  ['panelLinking', true, true],
  ['panelNowhere', true, false],
])('"inapp:%s" for a super user: %s', (view, superUser, isShown) => {
  App.config.superUser = superUser;
  for (const name of ['panelFeedback', 'panelLinking']) registerView(name as never, Panel as never);
  show(`inapp:${view}`).doTap(false);
  expect(client.shown.map((shown) => shown.view)).toEqual(isShown ? [view] : []);
  // The history is cleared only if a screen really opens, so a refused target leaves the way back
  // intact.
  expect(history.clearHistory).toHaveBeenCalledTimes(isShown ? 1 : 0);
});

test('no style of a promotion lies over the bar by which it is closed', () => {
  // This style would cover the whole window, the bar included, if it took effect outside the
  // page's own area.
  const style = 'position: fixed; inset: 0; z-index: 99999; background: red';
  const screen = show('item', { preview: true }, { style, text: { value: '<b>Sale</b>', style } });
  const { left, top, width, height } = closeButton(screen).getBoundingClientRect();
  // Asks the browser what lies on top in the middle of the close button. It may be something
  // inside the button, so contains is used instead of a comparison.
  const hit = document.elementFromPoint(left + width / 2, top + height / 2);
  expect(closeButton(screen).contains(hit)).toBe(true);
  // Tags in the text appear as written characters and don't become elements.
  expect(screen.el.querySelector('.adText')!.textContent).toBe('<b>Sale</b>');
});

test('a preview counts nothing, and lets the form choose its colours', async () => {
  const options = vi.fn();
  const chosen: { callback?: (color: string) => void }[] = [];
  registerFake('controllerViews', {
    showOptionSheet: options,
    showView: ({ config }) => void chosen.push((config as { viewConfig: object }).viewConfig),
  });
  const formValues = new PromotionDetailsModel({ buttonBGColor: '#000000' });
  const screen = show('https://example.org', { preview: { edit: true }, formValues });
  const offered = (): string[] => options.mock.lastCall![0].config.elements.map(({ text }: { text: string }) => text);
  await userEvent.click(screen.el.querySelector('.buttonAd')!);
  await until(() => expect(offered()).toEqual(['Open link', 'Change background colour', 'Change text colour']));
  // The button lies within the area that also listens for taps, so this makes sure that one click
  // opens one sheet and not two.
  expect(options).toHaveBeenCalledOnce();
  // Entry 1 is the background colour, after "Open link" at 0. Its handler opens the colour picker,
  // whose callback is then called as if a colour had been chosen.
  options.mock.lastCall![0].config.elements[1].handler();
  chosen[0]!.callback!('#123456');
  expect(formValues.data.buttonBGColor).toBe('#123456');
  expect(formValues.getChangedFields()).toEqual(['buttonBGColor']);
  // The picture has no colours to change, so only the link is offered.
  screen.el.querySelector<HTMLElement>('.imageBackground')!.click();
  await until(() => expect(offered()).toEqual(['Open link']));
  expect(client.requests).toEqual([]);
});

test('on a phone with a question of its own for a review, its end is a tap and closes the promotion', async () => {
  const askForReview = vi.fn<NonNullable<typeof device.askForReview>>();
  Object.assign(device, { askForReview });
  // The rate plugin asks for a review only if the device is ready and is an Apple one, so both are
  // faked.
  vi.spyOn(device, 'deviceReady', 'get').mockReturnValue(true);
  vi.spyOn(navigator, 'userAgent', 'get').mockReturnValue('iPhone');
  const onCancelAction = vi.fn();
  show('https://example.org', { onCancelAction }, { plugin: 'rate' });
  await until(() => expect(askForReview).toHaveBeenCalledOnce());
  const report = askForReview.mock.lastCall![0];
  // An end without a question before it doesn't count as a tap. Only "dismissed" after "shown"
  // closes the promotion.
  report('dismissed');
  expect(onCancelAction).not.toHaveBeenCalled();
  report('shown');
  report('dismissed');
  expect(onCancelAction).toHaveBeenCalledOnce();
  // The showing and the one tap.
  expect(events()).toHaveLength(2);
  // The device object is shared, so the added function has to be taken off again.
  Object.assign(device, { askForReview: undefined });
  vi.restoreAllMocks();
});
