import { expect, test, vi } from 'vitest';
import { BackStates } from './back-states.ts';
import { BrowserDevice } from './browser-device.ts';

test('Escape goes back, unless a field or a dialog takes it', async () => {
  const browser = new BrowserDevice();
  const back = vi.fn();
  browser.addListener('backbutton', back);
  browser.start();
  browser.start();
  const press = (key: string): boolean =>
    document.body.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }));

  press('Enter');
  document.body.addEventListener('keydown', (event) => event.preventDefault(), { once: true });
  press('Escape');
  press('Escape');
  await vi.waitFor(() => expect(back).toHaveBeenCalled());
  expect(back).toHaveBeenCalledOnce();
});

test('the history goes back to the page’s own state, but not while the page is being loaded anew', () => {
  const go = vi.spyOn(history, 'go').mockImplementation(() => {});
  const { state } = history;
  history.replaceState({ backStep: 2 }, '');
  const [first, second] = [new BackStates(() => {}), new BackStates(() => {})];
  first.setSteps(0);
  expect(go).toHaveBeenCalledExactlyOnceWith(-2);
  window.dispatchEvent(new Event('beforeunload'));
  second.setSteps(0);
  expect(go).toHaveBeenCalledOnce();
  go.mockRestore();
  history.replaceState(state, '');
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
