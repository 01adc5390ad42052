/*
 * Puts a fake controller in the place of the service, so that the test itself decides when and how
 * the header's request is answered.
 */
import { expect, it, vi } from 'vitest';
import { registerFake } from '../base/testing/registry-fake.ts';
import { AppRes } from '../core/texts.ts';
import { HeaderElement } from './header-element.ts';

it('shows what the service tells, as text, and goes without an answer', () => {
  AppRes.load({ lang: { bookings: 'Bookings' }, langCode: 1, version: '1' });
  const send = vi.fn();
  registerFake('controllerApp', { send });
  const onload = vi.fn();
  const header = HeaderElement.create({ title: 'Van', infoFromUrl: { url: 'itemData' }, listeners: { onload } });
  const answer = send.mock.calls[0]![0].callbackFunction;
  // The title is a key of the texts loaded above; the tags in info must come out as plain
  // characters.
  answer({ success: true, data: [{ title: 'bookings', info: '<b>12</b>' }] });
  expect(header.el.querySelector('tr')?.textContent).toBe('Bookings<b>12</b>');
  expect(onload).toHaveBeenCalledOnce();
  // The same callback runs again, now as a failure, and must not fire onload.
  answer({ success: false });
  expect(header.hidden).toBe(true);
  expect(onload).toHaveBeenCalledOnce();
  header.destroy();
});
