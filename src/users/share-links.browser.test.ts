/*
 * Checks in a browser which links the sharing rows produce and what reaches the device, with a
 * fake device and a fake client. `share` renders a form and gives back the means to tap its rows;
 * a test then answers the request for a key by hand and compares the calls the device has
 * recorded. Since nothing is answered by itself, a test decides what happens while a key is still
 * on its way.
 */
import { expect, test } from 'vitest';
import { until } from '../base/testing/until.ts';
import { useDevice } from '../core/device/device.ts';
import { FakeDevice } from '../core/testing/fake-device.ts';
import type { Item } from '../model/item.ts';
import { answer, client } from '../toolkit/testing/screen.ts';
import { FormSharing } from './share-links.ts';

function share(viewConfig: FormSharing['viewConfig']) {
  const phone = new FakeDevice();
  useDevice(phone);
  const sharing = FormSharing.create({ viewConfig });
  sharing.render(document.body);
  const tap = (medium: string): void => sharing.el.querySelector<HTMLElement>(`.icon${medium}`)!.click();
  /** Until the rows that were tapped have asked for their link. */
  const waitForRows = (count: number) =>
    until(() => expect(sharing.el.querySelectorAll('[aria-disabled]')).toHaveLength(count));
  return { phone, tap, sharing, waitForRows };
}

const itemObject = { itemCode: 3, name: 'Van & boat', info: '' } as Item;

// The key is added as `tid`, after `i` where the answer has an item code: 'x y' becomes `i=x%20y`.
// An address that already has a query goes on with `&`, and 'app', which is no full address,
// becomes a page of this origin.
test.each([
  [{ targetURL: 'https://a.example/', itemObject }, 'x y', 'https://a.example/?i=x%20y&tid=k'],
  [{ targetURL: 'https://a.example/?b=1', itemObject }, 'x', 'https://a.example/?b=1&i=x&tid=k'],
  [{ targetURL: 'https://a.example/' }, undefined, 'https://a.example/?tid=k'],
  [{ targetURL: 'app' }, undefined, `${location.origin}/app?tid=k`],
])('what is shared has a link of its own: %j', async (viewConfig, itemCode, link) => {
  const { phone, tap } = share(viewConfig);
  tap('Twitter');
  await until(() => answer({ keys: { key: 'k', itemCode } } as object));
  const title = 'itemObject' in viewConfig ? 'Van%20%26%20boat' : '';
  // The link is encoded as a whole once more, since it is itself a parameter here; otherwise its
  // `&tid=k` would belong to the outer address.
  const address = `https://twitter.com/share?url=${encodeURIComponent(link)}&text=${title}`;
  await until(() => expect(phone.calls).toEqual([['openAddress', address]]));
});

test('a link is shown and copied; only where it says so, the next one is the same', async () => {
  for (const once of [true, false]) {
    // Both rounds share one client, and the number of requests is compared at the end of each.
    client.requests.length = 0;
    const { phone, tap } = share({ targetURL: 'https://a.example/', once });
    tap('Link');
    await until(() => answer({ keys: { key: '1' } } as object));
    await until(() => expect(phone.calls).toEqual([['copyText', 'https://a.example/?tid=1']]));
    tap('Link');
    if (!once) await until(() => answer({ keys: { key: '2' } } as object));
    await until(() => expect(phone.calls[1]).toEqual(['copyText', `https://a.example/?tid=${once ? 1 : 2}`]));
    expect(client.requests).toHaveLength(once ? 1 : 2);
  }
});

test('whoever taps a second way to share while the key of the link is on its way gets both', async () => {
  const { phone, tap, waitForRows } = share({ targetURL: 'https://a.example/' });
  tap('Twitter');
  tap('Link');
  // Both rows have to be waiting before the answer comes, or the second tap might start a request
  // of its own. The calls are sorted because either may come first.
  await waitForRows(2);
  answer({ keys: { key: 'k' } } as object);
  await until(() => expect(phone.calls.map(([call]) => call).sort()).toEqual(['copyText', 'openAddress']));
  expect(client.requests).toHaveLength(1);
});

test('a link comes to whoever still waits for it, and to nobody who has left', async () => {
  const left = share({ targetURL: 'https://a.example/' });
  left.tap('Link');
  await until(() => expect(client.requests).toHaveLength(1));
  left.sharing.destroy();
  const { phone, tap, waitForRows } = share({ targetURL: 'https://a.example/' });
  tap('Link');
  await waitForRows(1);
  answer({ keys: { key: 'k' } } as object);
  await until(() => expect(phone.calls).not.toEqual([]));
  // Exactly one call: the form that was destroyed while waiting has copied nothing.
  expect(phone.calls).toEqual([['copyText', 'https://a.example/?tid=k']]);
});
