/*
 * Runs a real viewport in a browser page and checks what a user would see of it: widths, visible
 * height, badges, the marked menu entry and the status bar. The tests share the variable
 * `viewport`, which `start` fills after setting the form factor; the hooks log a user in
 * beforehand and clear the page afterwards. Small fake screens stand in for the real ones, so that
 * switching between them needs no content. Layout and events arrive late, so many expectations are
 * polled with `until`.
 */
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import '../core/screen-services.ts';
import '../net/controller-app.ts';
import '../net/tree.ts';
import './instruction-queue.ts';
import './menu-toolbar.ts';
import './view-controller.ts';
import './view-history.ts';
import { page as browserPage } from 'vitest/browser';
import { lookup, register } from '../base/registry.ts';
import { registerFakeView } from '../base/testing/registry-fake.ts';
import { until } from '../base/testing/until.ts';
import { App, page } from '../core/app.ts';
import { device, useDevice } from '../core/device/device.ts';
import { MandantConfig } from '../core/tenant.ts';
import { FakeDevice } from '../core/testing/fake-device.ts';
import { Panel } from '../toolkit/panel.ts';
import { Viewport } from './viewport.ts';

class TopLevel extends Panel {
  override hasMenuToolbar = true;
}

// The class expression is evaluated in every round, so each name gets a class of its own.
for (const name of ['panelItems', 'panelMessagesList', 'panelProfile'])
  registerFakeView(name, class extends TopLevel {});

let viewport: Viewport;

/**
 * The form factor comes first because the viewport works out its tablet mode while it is created.
 * It must be registered before a screen is shown, as other code finds it by `lookup`.
 */
function start(form: 'phone' | 'tablet' | 'desktop'): void {
  page.config.formFactor = form;
  viewport = Viewport.create().render(document.body);
  register('viewport', viewport);
  viewport.initMenu(true, true);
  lookup('controllerViews').showView({ view: 'panelItems' });
}

// With any status but 2, `isSourceView` takes every screen for a top-level one and never asks the
// menu.
beforeEach(() => {
  App.config.appStatus = 2;
});

// The viewport puts classes on the body and its slideshow beside itself, so destroying it is
// followed by emptying both. The window returns to phone size for the next test.
afterEach(async () => {
  viewport.destroy();
  document.body.replaceChildren();
  document.body.className = '';
  vi.restoreAllMocks();
  await browserPage.viewport(390, 844);
});

// The columns are form, page width, full size, expected width of the viewport and of the menu. On
// a desktop with 1500 pixels the viewport stops at 1024, and 300 for the menu leave 724 for the
// screens. The rows with 699 and 700 pixels lie on both sides of the width at which a tablet gets
// its menu.
it.each([
  ['phone', 1000, false, 1000, 0],
  ['tablet', 699, false, 699, 0],
  ['tablet', 700, false, 700, 300],
  ['desktop', 1500, false, 1024, 300],
  ['desktop', 1500, true, 1500, 300],
] as const)(
  'a %s with a page of %i pixels (full size: %s) is %i wide, with a menu of %i',
  async (form, width, isFull, whole, menu) => {
    // Set before `start`, because `initMenu` calls `onResize`, which reads this value. Other names
    // are answered with false.
    vi.spyOn(MandantConfig, 'getConfigValue').mockImplementation(
      (name) => (name === 'viewportFullSize' && isFull) as never,
    );
    start(form);
    await browserPage.viewport(width, 800);
    await until(() => expect([viewport.el.offsetWidth, viewport.body.offsetWidth]).toEqual([whole, whole - menu]));
    const tabs = document.querySelector('.mainToolbar') as HTMLElement;
    // Menu and tab bar exclude each other. A missing menu panel would give undefined, which
    // doesn't equal false, so it has to exist on a phone, too.
    expect([document.querySelector('.menuPanel')?.checkVisibility(), tabs.checkVisibility()]).toEqual([
      menu > 0,
      menu === 0,
    ]);
  },
);

it('a keyboard that lies over the page hides nothing', async () => {
  start('phone');
  const onResize = vi.fn();
  viewport.addListener('resize', onResize);
  // 400 is less than `innerHeight`, so the viewport gets a fixed height. Once the real value is
  // back, the second event takes that height away again.
  const height = vi.spyOn(visualViewport!, 'height', 'get').mockReturnValue(400);
  visualViewport!.dispatchEvent(new Event('resize'));
  expect([viewport.el.offsetHeight, onResize.mock.calls.length]).toEqual([400, 1]);
  height.mockRestore();
  visualViewport!.dispatchEvent(new Event('resize'));
  expect(viewport.el.offsetHeight).toBe(innerHeight);
});

it('menu and tab bar count what is new, and mark the screen that is shown', async () => {
  const tree = lookup('TreeStore');
  const items = vi.spyOn(tree, 'getTotalBadges').mockReturnValue(3);
  // Without messages one badge is left, so the lists below have a single entry; empty badges of
  // the tab bar are filtered out.
  vi.spyOn(tree.messagesList, 'getTotalBadges').mockReturnValue(0);
  start('tablet');
  await browserPage.viewport(900, 800);
  const read = (selector: string): string[] =>
    [...document.querySelectorAll(selector)].map((el) => el.textContent.trim());
  const badges = () => [read('.menuPanel .newsIndicator'), read('.mainToolbar .x-badge').filter(Boolean)];
  await until(() => expect(badges()).toEqual([['3'], ['3']]));
  items.mockReturnValue(12);
  // A new count isn't noticed by itself: the event makes menu and tab bar read it again.
  tree.fireEvent('AppStoreBadgesChanged');
  await until(() => expect(badges()).toEqual([['12'], ['12']]));
  const marked = () => document.querySelectorAll('.menuPanel .selected');
  expect(marked()).toHaveLength(1);
  const before = marked()[0]?.textContent;
  viewport.onItemtap(10);
  await until(() => expect(viewport.getActiveView()?.viewName).toBe('panelMessagesList'));
  expect([marked().length, marked()[0]?.textContent === before]).toEqual([1, false]);
});

it('the entries of the menu have room for large letters', async () => {
  const { style } = document.documentElement;
  style.fontSize = '200%';
  // Registered before any expectation, so the large letters go even when the test fails.
  onTestFinished(() => void style.removeProperty('font-size'));
  start('tablet');
  await browserPage.viewport(900, 800);
  await until(() => {
    const names = [...document.querySelectorAll<HTMLElement>('.menuList .name')];
    // Without this an empty or hidden menu would pass, as nothing in it could be cut.
    expect(names[0]?.offsetWidth).toBeGreaterThan(0);
    const cut = names.filter(({ scrollHeight, parentElement }) => scrollHeight > parentElement!.offsetHeight);
    expect(cut.map(({ textContent }) => textContent)).toEqual([]);
  });
});

it('the status bar of a phone makes room for the screens, and in a browser nobody waits for it', async () => {
  // Keeps the present device, since the imported `device` changes with `useDevice`. The viewport
  // reads it on every call and so meets the fake one without being built anew.
  const browser = device;
  start('phone');
  const callback = vi.fn();
  viewport.hideStatusBar(callback);
  expect(callback).toHaveBeenCalledOnce();
  const phone = new FakeDevice();
  useDevice(phone);
  viewport.showStatusBar(true, callback);
  // After showing the bar the viewport waits 250 ms before it calls back, unlike the immediate
  // answer above.
  await until(() => expect(callback).toHaveBeenCalledTimes(2));
  expect(phone.statusBar.isVisible).toBe(true);
  useDevice(browser);
});
