/*
 * Runs conversations between members in separate browsers and checks what each side sees:
 * messages, pictures, failures, read marks, notices and older history. `openChat` and `write` do
 * the steps, and `bubble` tells one's own messages on the right from others' on the left. Lost
 * connections are played by routes that abort a request before or after it has reached the
 * service. Where one page must see what the other sent, the sender's check mark or the receiver's
 * bubble is awaited first.
 */
import type { Locator, Page } from 'playwright';
import { expect, test } from 'vitest';
import { logIn, openBrowser, refuseHints, Service, SOON } from './journey.ts';

const PIXEL = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
  'base64',
);

/**
 * Needs a chat that already has a message, as it waits for the last row.
 */
async function openChat(page: Page, item: string): Promise<void> {
  await page.locator('#panelItems .x-list-item', { hasText: item }).click();
  await page.locator('#panelItem .itemIcon', { hasText: 'Chat' }).click();
  await page.locator('.viewMessages .x-list-item').last().waitFor();
  // Messages that can't be seen yet come when the screen stands.
  await expect.poll(() => page.locator('.x-switching').count(), SOON).toBe(0);
}

/**
 * Returns without waiting for the service. Callers wait for a bubble, a check mark or the failure.
 * The exact name keeps "Send again" out.
 */
async function write(page: Page, message: string): Promise<void> {
  await page.getByRole('textbox', { name: 'Message' }).fill(message);
  await page.getByRole('button', { name: 'Send', exact: true }).click();
}

/**
 * `hasText` compares with the text as shown, so a message with `<b>` in it is found only if the
 * tags appear as characters and aren't taken as markup.
 */
const bubble = (page: Page, side: 'left' | 'right', hasText: string) =>
  page.locator(`.message-${side} .message-text`, { hasText });

/**
 * Compares the lower edge of the message with the upper edge of the input area: with the input at
 * 600, a message ending at 590 is in view and one ending at 610 is hidden behind it.
 */
const isInView = (target: Locator): Promise<boolean> =>
  target.evaluate(
    (el) => el.getBoundingClientRect().bottom <= document.querySelector('.chatEl')!.getBoundingClientRect().top,
  );

/** An iPhone lays its keyboard over the page, and says only how much of it can still be seen. */
async function seeFieldAboveKeyboard(page: Page): Promise<void> {
  // Without a height the page gets its real one back: the own property is deleted and the
  // browser's getter shows through again.
  const setHeight = (height?: number) =>
    page.evaluate((value) => {
      const view = visualViewport!;
      Reflect.deleteProperty(view, 'height');
      // `configurable` is what allows the deletion above to work the next time.
      if (value) Object.defineProperty(view, 'height', { value, configurable: true });
      // Changing the property tells nobody, so the event that the app would get from the browser
      // is sent by hand.
      view.dispatchEvent(new Event('resize'));
    }, height);
  const getBottom = () => page.locator('.chatEl').evaluate((el) => Math.round(el.getBoundingClientRect().bottom));
  const below = await getBottom();
  await setHeight(500);
  await expect.poll(getBottom).toBe(500);
  // Moving the input up isn't enough; the last message has to come along and not vanish behind it.
  await expect.poll(() => isInView(page.locator('.message-right').last())).toBe(true);
  await setHeight();
  await expect.poll(getBottom).toBe(below);
}

test('two members talk, and what could not be sent is sent again', async () => {
  const service = await Service.start();
  const [mia, ben] = [await openBrowser(service), await openBrowser(service, 'tablet')];
  for (const [page, name] of [
    [mia, 'mia'],
    [ben, 'ben'],
  ] as const) {
    await logIn(page, `${name}@example.org`);
    await refuseHints(page);
    await openChat(page, 'Camper van');
  }
  // One message tests two things: markup must come through as text, and the many lines make the
  // field grow, after which the message must still be in view.
  await write(mia, 'Is <b>anybody</b> there?\nA long text makes the field higher.\n\n\n1\n2\n3');
  await expect.poll(() => isInView(mia.locator('.message-right').last())).toBe(true);
  await bubble(ben, 'left', 'Is <b>anybody</b> there?').waitFor();
  await seeFieldAboveKeyboard(mia);
  await ben.locator('.uploadButton input').setInputFiles({ name: 'a.png', mimeType: 'image/png', buffer: PIXEL });
  await mia.locator('.message-left').getByRole('button', { name: 'Picture' }).click();
  const photo = mia.locator('#panelPhoto img');
  // The `img` element is there before its data. A natural width above 0 means that the picture was
  // really loaded and decoded.
  await expect.poll(() => photo.evaluate((img: HTMLImageElement) => img.naturalWidth)).toBeGreaterThan(0);
  await mia.getByRole('button', { name: 'Done' }).click();

  await ben.route('**/chatDataUser*', (route) => route.abort());
  await write(ben, 'I am');
  // The same locator serves for both failures, since it searches anew each time it is awaited.
  const failure = ben.getByRole('alertdialog').getByText('Your message could not be sent.');
  await failure.waitFor();
  await ben.getByRole('button', { name: 'Cancel' }).click();
  // The words are in the field again, and nowhere else.
  await expect.poll(() => ben.getByRole('textbox', { name: 'Message' }).inputValue()).toBe('I am');
  expect(await bubble(ben, 'right', 'I am').count()).toBe(0);
  await ben.getByRole('button', { name: 'Send', exact: true }).click();
  await failure.waitFor();
  // The route is lifted before "Send again" is pressed; the other way round, the third attempt
  // could fail like the first two.
  await ben.unroute('**/chatDataUser*');
  await ben.getByText('Send again').click();
  await bubble(mia, 'left', 'I am').waitFor();
  await expect.poll(() => ben.locator('.message-right .check').count()).toBeGreaterThanOrEqual(2);
  // Three attempts were made, yet there may be only one bubble, and none marked as failed.
  expect([await bubble(ben, 'right', 'I am').count(), await ben.locator('.message-failed').count()]).toEqual([1, 0]);

  // Where there is a menu beside the screens, a notice covers none of them.
  await ben.getByRole('button', { name: 'Back' }).click();
  await write(mia, 'Then bring the keys');
  // The check mark shows that the service has the message. Only then is Ben's page prompted, or it
  // might ask too early and find nothing.
  await mia.locator('.message-right', { hasText: 'Then bring the keys' }).locator('.check').waitFor();
  await ben.evaluate(() => document.dispatchEvent(new Event('visibilitychange')));
  const notice = await ben.locator('.inAppNotification', { hasText: 'Then bring the keys' }).boundingBox();
  const screen = await ben.locator('#panelItem').boundingBox();
  expect(notice!.x + notice!.width).toBeLessThan(screen!.x);
});

test.each([
  ['Chat', 'chatDataUser'],
  ['Notes', 'itemNotesData'],
])('a picture whose answer was lost stands there once, as sent: %s', async (tile, path) => {
  const mia = await openBrowser(await Service.start());
  await logIn(mia, 'mia@example.org');
  await refuseHints(mia);
  await mia.locator('#panelItems .x-list-item', { hasText: 'Camper van' }).click();
  await mia.locator('#panelItem .itemIcon', { hasText: tile }).click();
  // Notes have their messages one level deeper, so a note is opened before the upload field can be
  // found.
  if (tile === 'Notes') await mia.locator('#panelItemNotes .x-list-item').first().click();
  const picture = mia.locator('.uploadButton input');
  await picture.waitFor({ state: 'attached' });
  // Picture uploads are recognised by the type inside the request body; everything else on this
  // path passes. The upload is really delivered by `fetch` and only its answer thrown away, so the
  // check mark below can't come from that answer.
  await mia.route(`**/${path}*`, async (route) => {
    const isSent = route.request().postDataBuffer()?.includes('image/png');
    if (!isSent) return route.fallback();
    await route.fetch();
    return route.abort();
  });
  await picture.setInputFiles({ name: 'a.png', mimeType: 'image/png', buffer: PIXEL });
  await mia.locator('.message-right .message-picture .check').waitFor();
  // One picture and no dialog: the client must neither show the upload twice nor report a failure
  // for something the service has.
  expect([await mia.locator('.message-picture').count(), await mia.getByRole('alertdialog').count()]).toEqual([1, 0]);
});

test('older messages come when somebody scrolls up, and he stays where he reads', async () => {
  const mia = await openBrowser(await Service.start());
  await logIn(mia, 'mia@example.org');
  await refuseHints(mia);
  await openChat(mia, 'Camper van');
  const rows = mia.locator('.viewMessages .x-list-item');
  // While it moves in, the screen has only the messages that can be seen.
  await mia.locator('.x-card-measured, .x-switching').waitFor({ state: 'detached' });
  const count = await rows.count();
  // The time of the oldest loaded message serves as its identity, because its place in the list
  // changes once older ones are put before it.
  const first = await rows.first().locator('.displayTime').getAttribute('data-time');
  await mia.locator('.viewMessages .x-list-body').hover();
  await mia.mouse.wheel(0, -20_000);
  await expect.poll(() => rows.count()).toBeGreaterThan(count);
  // A message that is no longer laid out has no box and becomes -1, which fails the check below.
  // Between 0 and 300 it is still near the top, where the reader had it.
  const top = (await mia.locator(`.viewMessages [data-time="${first}"]`).boundingBox())?.y ?? -1;
  expect(top).toBeGreaterThan(0);
  expect(top).toBeLessThan(300);
});

test('a chat with one person tells when it was read, and keeps what is not sent yet', async () => {
  const service = await Service.start();
  const [mia, anna] = [await openBrowser(service), await openBrowser(service)];
  for (const [page, name] of [
    [mia, 'mia'],
    [anna, 'anna'],
  ] as const) {
    await logIn(page, `${name}@example.org`);
    await refuseHints(page);
    await page.getByText('Chat', { exact: true }).click();
  }
  // Both users have a single direct chat here; with a second one, the clicks on this locator would
  // fail as ambiguous.
  const row = (page: Page) => page.locator('.directChats .x-list-item');
  await row(anna).click();
  await write(anna, 'See you at the boat');
  await bubble(anna, 'right', 'See you at the boat').waitFor();
  await anna.locator('.message-right .check').last().waitFor();
  // `dispatchEvent` returns false when a listener prevents the default, which is how a page asks
  // before it closes. The negation turns that into true for "it asks", and without `cancelable` it
  // could never be true.
  const asks = () => anna.evaluate(() => !window.dispatchEvent(new Event('beforeunload', { cancelable: true })));
  expect(await asks()).toBe(false);
  await anna.getByRole('textbox', { name: 'Message' }).fill('And bring');
  await anna.getByRole('button', { name: 'Back' }).click();
  expect(await asks(), 'the page may not go with it').toBe(true);
  await row(anna).getByText('You: See you at the boat').waitFor();

  await row(mia).click();
  await bubble(mia, 'left', 'See you at the boat').waitFor();
  await row(anna).click();
  expect(await anna.getByRole('textbox', { name: 'Message' }).inputValue()).toBe('And bring');
  // The check mark stands for sent but not yet read, so it goes away after Mia has opened the
  // chat.
  await expect.poll(() => anna.locator('.message-right .check').count(), SOON).toBe(0);
  await mia.getByRole('button', { name: 'Back' }).click();
  await row(mia).waitFor();
  await expect.poll(() => row(mia).locator('.newsIndicator').count()).toBe(0);

  // A notice over another list leads to the chat, and back to the chats.
  await mia.getByText('Items', { exact: true }).click();
  await write(anna, 'Did you hear?');
  await anna.locator('.message-right .check').last().waitFor();
  await mia.evaluate(() => document.dispatchEvent(new Event('visibilitychange')));
  await mia.locator('.inAppNotification').getByText('Did you hear?').click();
  await bubble(mia, 'left', 'Did you hear?').waitFor();
  await mia.getByRole('button', { name: 'Back' }).click();
  await row(mia).getByText('Did you hear?').waitFor();
});
