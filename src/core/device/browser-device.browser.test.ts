/*
 * Checks how BrowserDevice turns the Escape key into a back event and which addresses it opens.
 * Link clicks and window.open are mocked, so nothing leaves the test page and what would have
 * opened can be compared.
 */
import { expect, test, vi } from 'vitest';
import { until } from '../../base/testing/until.ts';
import { BrowserDevice } from './browser-device.ts';

test('Escape goes back, unless a field or a dialog takes it', async () => {
  const browser = new BrowserDevice();
  const back = vi.fn();
  browser.addListener('backbutton', back);
  browser.start();
  // A second start must add no listeners; otherwise one Escape would fire backbutton twice.
  browser.start();
  const press = (key: string): boolean =>
    document.body.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }));

  press('Enter');
  // Takes only the next key press, which is the first Escape, so that just the second one may
  // count.
  document.body.addEventListener('keydown', (event) => event.preventDefault(), { once: true });
  press('Escape');
  press('Escape');
  await until(() => expect(back).toHaveBeenCalled());
  expect(back).toHaveBeenCalledOnce();
});

test('opens addresses of the web outside the client, and none that runs code', () => {
  const browser = new BrowserDevice();
  const opened: [string, string][] = [];
  const click = vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(function (this: HTMLAnchorElement) {
    opened.push([this.href, this.target]);
  });
  for (const address of ['https://korvalta.example/contact', 'mailto:a@b.example', 'javascript:alert(1)', 'data:,x']) {
    browser.openAddress(address);
  }
  click.mockRestore();
  expect(opened).toEqual([
    ['https://korvalta.example/contact', '_blank'],
    ['mailto:a@b.example', ''],
  ]);
});

test('a window for an address that is still to come opens at once, and closes when none comes', async () => {
  const opened: { opener: unknown; location: { href: string }; close: () => void }[] = [];
  const open = vi.spyOn(window, 'open').mockImplementation(() => {
    opened.push({ opener: window, location: { href: '' }, close: vi.fn() });
    return opened.at(-1) as unknown as Window;
  });
  const browser = new BrowserDevice();
  const addresses = ['https://korvalta.example/', 'javascript:alert(1)', undefined];
  for (const address of addresses) browser.openAddress(Promise.resolve(address));
  // Checked before anything is awaited: the windows are there, cut off from this page, while their
  // addresses are still pending.
  expect(opened.map(({ opener }) => opener)).toEqual([null, null, null]);
  // The last window is dealt with after the other two, so all three are settled by then.
  await until(() => expect(opened[2]!.close).toHaveBeenCalled());
  open.mockRestore();
  expect(opened.map(({ location }) => location.href)).toEqual([addresses[0], '', '']);
  expect(opened[1]!.close).toHaveBeenCalled();
});
