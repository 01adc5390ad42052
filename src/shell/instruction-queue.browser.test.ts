/*
 * Drives a real queue in a browser and judges it by what stands in the document. Each test gets
 * its own queue, hands it messages, and answers them through the OK button as a user would. The
 * first message appears within the call, so it can often be checked at once; later ones come after
 * the one before has faded, and those checks wait. Stored data, the configuration and the page are
 * shared by the tests, so they are reset around each.
 */
import { afterEach, beforeEach, expect, it } from 'vitest';
import { page } from 'vitest/browser';
import { Component } from '../base/component.ts';
import { type Markup, markup } from '../base/markup.ts';
import { DataRecord } from '../base/record.ts';
import { Store } from '../base/store.ts';
import { until } from '../base/testing/until.ts';
import '../core/screen-services.ts';
import { App } from '../core/app.ts';
import type { InstructionMessage } from '../core/instruction-message.ts';
import type { UserConfig } from '../core/protocol.ts';
import { MandantConfig } from '../core/tenant.ts';
import { List } from '../toolkit/list.ts';
import { TextFieldOption } from '../toolkit/option-row.ts';
import { InstructionQueue } from './instruction-queue.ts';

let queue: InstructionQueue;

/** The title that the user sees. */
const shown = (): string | undefined =>
  [...document.querySelectorAll('.ux-floating-overlay:not(.x-hidden-display) .ux-floating-overlay-title')].at(-1)
    ?.textContent ?? undefined;

/**
 * The least that makes a message; `more` adds to it or replaces the title.
 */
const titled = (name: string, more: Partial<InstructionMessage> = {}): InstructionMessage => ({
  title: { text: name },
  ...more,
});

/**
 * Done once the title has changed, or has gone with the last message. Two neighbours in a queue
 * therefore need different titles, or the wait fails.
 */
async function pressOK(): Promise<void> {
  const title = shown();
  const button = [...document.querySelectorAll<HTMLElement>('.floatingPanelButtons .kv-button')].at(-1);
  button?.focus();
  button?.click();
  await until(() => expect(shown()).not.toBe(title));
}

// What one test stores, such as a hint noted as seen, must not reach the next.
beforeEach(() => {
  localStorage.clear();
  queue = new InstructionQueue();
  MandantConfig.reset();
  App.config.userConfig = { userCode: 1, name: '', email: '', picture: null, demo: 1 } as UserConfig;
});

// `shown` searches the whole document, so a panel left behind would be taken for one of the next
// test.
afterEach(() => document.body.replaceChildren());

it('shows one message after the other, and its mask goes with the last', async () => {
  queue.showMessages({ messages: [titled('one'), titled('two')] });
  expect(shown()).toBe('one');
  await pressOK();
  // Both messages use the same layer, so its mask is neither taken away nor doubled between them:
  // exactly one remains.
  expect([shown(), document.querySelectorAll('#instructionsMask > .x-mask').length]).toEqual(['two', 1]);
  await pressOK();
  await until(() => expect(document.querySelector('#instructionsMask > .x-mask')).toBeNull());
  expect(queue.messageIsShowing).toBe(false);
});

it('lets a forced message push the others aside', async () => {
  queue.showMessages({ messages: [titled('one'), titled('two')] });
  // The forced message joins the end of the queue, then `two` is dropped and `one` is told to
  // hide. It can show only when `one` has gone, hence the wait.
  queue.showMessages({ messages: titled('forced', { force: true }) });
  await until(() => expect(shown()).toBe('forced'));
  // A forced message that is showing survives this. It left the waiting list when it was shown, so
  // that list is empty.
  queue.abort();
  expect(queue.messages).toEqual([]);
  expect(shown()).toBe('forced');
});

it('shows a name as it was typed', () => {
  queue.showMessages({ messages: titled('<img src=x onerror=alert(1)>', { text: '<b>x</b>' }) });
  // Had the name been parsed as HTML, it would have become an image, and the text content would be
  // empty.
  expect(shown()).toBe('<img src=x onerror=alert(1)>');
  expect(document.querySelector('.ux-floating-overlay-text')?.textContent).toBe('<b>x</b>');
});

it('leaves out what has lost its target, what is broken, and a hint that was seen', async () => {
  // Never put into the document, so it counts as a target that isn't there any more.
  const hidden = document.createElement('div');
  const broken = titled('broken', {
    showByEl: {
      fn: () => {
        throw new Error('broken');
      },
    },
  });
  const hint = titled('hint', { instructionKey: 'once' });
  // The first two are passed over within the same call, which leaves `hint` on the screen at once.
  // Showing it notes its key, so after OK its second copy is skipped too and `last` follows.
  queue.showMessages({ messages: [titled('gone', { showByEl: hidden }), broken, hint, hint, titled('last')] });
  expect(shown()).toBe('hint');
  await pressOK();
  expect(shown()).toBe('last');
});

it('closes a message by its id, also while it waits', async () => {
  queue.showMessages({
    messages: [titled('one'), titled('offline', { messageId: 'offlineMessage' }), titled('three')],
  });
  // Only the waiting message has this id. `one` has none and stays, and after it the queue goes
  // straight on to `three`.
  queue.hideMessage({ id: 'offlineMessage' });
  await pressOK();
  expect(shown()).toBe('three');
});

it('lights up what a message points at, and nothing for one that stands in the middle', async () => {
  const screen = document.createElement('div');
  const row = TextFieldOption.create({ label: 'Target' });
  const target = row.el;
  document.body.append(screen, target);
  // The first two messages share this layer, while `three` falls back to the default one.
  const onScreen = { renderTo: screen };
  queue.showMessages({
    messages: [titled('one', { showByEl: row, ...onScreen }), titled('two', onScreen), titled('three')],
    defaults: { highlight: 'box' },
  });
  await until(() => expect(shown()).toBe('one'));
  const spotlight = (): Element | null => document.querySelector('.spotlight');
  // Left edge and width are enough here, as the target is only moved sideways. The spotlight is
  // looked up anew on each try, because it may not be there yet.
  const isOn = (el: Element): boolean => {
    const [hole, box] = [spotlight(), el].map((node) => node?.getBoundingClientRect());
    return hole?.left === box?.left && hole?.width === box?.width;
  };
  await until(() => expect(isOn(target)).toBe(true));
  // Moves the target without telling the queue; the resize event is the sign to measure again.
  target.style.marginLeft = '100px';
  window.dispatchEvent(new Event('resize'));
  await until(() => expect(isOn(target)).toBe(true));
  await pressOK();
  // The default highlight is only applied to a message with a target, so `two` has no spotlight
  // although the default still holds.
  expect([shown(), spotlight()]).toEqual(['two', null]);
  await pressOK();
  // Going to another layer takes the mask off the one before.
  await until(() => expect([shown(), screen.querySelector('.x-mask')]).toEqual(['three', null]));
});

it('scrolls the row of a list that a message points at into view', async () => {
  const store = Store.create<Store>({ model: DataRecord });
  store.loadRecords(Array.from({ length: 40 }, (_, id) => ({ id })));
  const list = List.create<List>({ store, itemTpl: ({ id }: { id: number }) => markup`<p>${id}</p>` });
  list.el.style.height = '300px';
  list.render(document.body);
  // A function is asked for its element when the message's turn comes, not when it is queued.
  const findRow = (): HTMLElement => list.getNode(30) as HTMLElement;
  // Makes sure that the row starts out of view; otherwise the check at the end would prove
  // nothing.
  expect(list.isNodeVisible(30)).toBe(false);
  queue.showMessages({ messages: titled('one', { showByEl: { fn: findRow } }) });
  await until(() => expect(shown()).toBe('one'));
  expect(list.isNodeVisible(30)).toBe(true);
  list.destroy();
});

it('goes along with the row that a message points at when its list scrolls, and when it grows above the row', async () => {
  const store = Store.create<Store>({ model: DataRecord });
  store.loadRecords(Array.from({ length: 3 }, (_, id) => ({ id })));
  const notice = Component.create();
  const itemTpl = (): Markup => markup`<p>Row</p>`;
  const list = List.create<List>({ store, itemTpl, topElement: notice });
  list.el.style.height = '300px';
  list.render(document.body);
  const row = list.getNode(0) as HTMLElement;
  queue.showMessages({ messages: titled('one', { showByEl: row }) });
  // The space between the row's lower edge and the panel's upper one. It has to stay at 20 pixels
  // wherever the row goes.
  const gap = (): number =>
    document.querySelector('.ux-floating-overlay')!.getBoundingClientRect().top - row.getBoundingClientRect().bottom;
  await until(() => expect(gap()).toBe(20));
  // Pushes the row down without any scrolling.
  notice.setHeight(40);
  await until(() => expect(gap()).toBe(20));
  // Now the notice alone is higher than the list's 300 pixels, so there is something to scroll.
  // The scroller has to take in the new range before it is sent down.
  notice.setHeight(400);
  await until(() => expect(list.scroller.getAxis('vertical').range).toBeGreaterThan(100));
  list.scroller.scrollTo({ y: 380 });
  await until(() => expect(gap()).toBe(20));
  list.destroy();
});

// On a page 390 pixels high, the first target leaves 90 below it and nothing above, the second 60
// above and 80 below: little room for a long text on either side.
it.each([
  [0, 300],
  [60, 310],
])('on a phone on its side, a hint about what stands from %i to %i can be read and answered', async (top, bottom) => {
  await page.viewport(844, 390);
  const target = document.createElement('div');
  target.style.cssText = `position: fixed; top: ${top}px; height: ${bottom - top}px; width: 400px`;
  document.body.append(target);
  queue.showMessages({ messages: titled('one', { showByEl: target, text: 'It says a little more. '.repeat(9) }) });
  const boxOf = (part: string): DOMRect => document.querySelector(part)!.getBoundingClientRect();
  await until(() => {
    const [title, buttons] = [boxOf('.ux-floating-overlay-title'), boxOf('.floatingPanelButtons')];
    // The title isn't cut off at the top, more than 30 pixels remain for the text, and the buttons
    // end on the page.
    expect([title.top >= 0, buttons.top > title.bottom + 30, buttons.bottom <= 390]).toEqual([true, true, true]);
  });
});
