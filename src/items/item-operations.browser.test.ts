/*
 * Runs the item operations in a browser, with real panels that are found in the DOM and clicked.
 * The controller that would send requests is a fake: a test reads the request from the mock and,
 * where it needs an answer, calls the request's callbackFunction itself. The mock named done is
 * the caller's callback and shows what the operation reported. Since the panels share one document
 * and the app's configuration is global, setup and cleanup have to put both back between the
 * tests.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { setRecords } from '../model/testing/records.ts';
import '../core/screen-services.ts';
import '../net/tree.ts';
import '../shell/instruction-queue.ts';
import { userEvent } from 'vitest/browser';
import { lookup } from '../base/registry.ts';
import { registerFake } from '../base/testing/registry-fake.ts';
import { until } from '../base/testing/until.ts';
import { App } from '../core/app.ts';
import { loadTexts } from '../core/testing/texts.ts';
import { Item } from '../model/item.ts';
import type { ClientAnswer, ServerRequest } from '../net/request.ts';
import { balanceValues, deleteItem, switchItemOwner, transerWishToItem } from './item-operations.ts';

const ME = 1;
const ANNA = 2;
/**
 * Has to equal SAMPLE_ITEM_CODE, or the cases for the sample item would take the ordinary path.
 */
const SAMPLE = 216;
const send = vi.fn<(request: ServerRequest) => undefined>();
const done = vi.fn();

// The active item has the code that makeItem gives by default, because balanceValues goes by the
// active item.
beforeEach(() => {
  loadTexts();
  Object.assign(App.config, { myUserCode: ME, activeItemCode: 10, hasConnection: true });
  registerFake('controllerApp', { send });
});
// The mocks are cleared only once no panel is shown, so that a late call to done isn't counted in
// the next test.
afterEach(async () => {
  lookup('controllerInstructions').abort();
  await until(() => expect(shown()).toBeUndefined());
  vi.clearAllMocks();
  lookup('TreeStore').clearAppData();
});

/**
 * The names contain angle brackets on purpose: they must turn up as plain text in the questions,
 * not as elements.
 */
function makeItem(itemCode = 10, userCode = ME): Item {
  const item = new Item({ itemCode, userCode, name: 'Van <1>', request_accepted: true });
  setRecords(item, { members: [ME, ANNA].map((code) => ({ userCode: code, name: `<b>${code}</b>` })) });
  for (const setting of ['hasCosts', 'hasBookings', 'hasMovement']) item.setConfig(setting, 1, true);
  return item;
}

/**
 * One cost and one booking, both by ME. The cost of 1234.5 is split between two, so either side is
 * 617.25 away from even. The booking runs from 0 to 5400 seconds, which is 1.50 h. There is no
 * movement, so a reset offers two rows although hasMovement is on.
 */
function addRecords(item: Item, value = 1234.5): void {
  const cost = {
    costsCode: 1,
    userCode: ME,
    costType: 1,
    split: [ME, ANNA],
    value,
    valuta: 100,
    modifyTime: 100,
  };
  const booking = { shareCode: 1, userCode: ME, fromDate: 0, toDate: 5400, bookingType: 0 };
  setRecords(item, { costs: [cost], bookings: [booking] });
  item.finishUpdate();
}

/**
 * The last visible panel counts, since an earlier one may still be in the document while it fades.
 * Without any it is undefined, which the cleanup waits for.
 */
const shown = (): HTMLElement | undefined =>
  [...document.querySelectorAll<HTMLElement>('.ux-floating-overlay:not(.x-hidden-display)')].at(-1);
const titleOf = (panel = shown()): string | null | undefined =>
  panel?.querySelector('.ux-floating-overlay-title')?.textContent;
const rows = (): HTMLElement[] => [...(shown()?.querySelectorAll<HTMLElement>('.x-list-item') ?? [])];

/**
 * Waits for the button, as the panel appears some time after the operation was called. The label
 * must match the whole text of the button.
 */
async function press(label: string): Promise<void> {
  const find = (): HTMLButtonElement | undefined =>
    [...(shown()?.querySelectorAll<HTMLButtonElement>('.kv-button') ?? [])].find(
      (button) => button.textContent === label,
    );
  await until(() => expect(find()).toBeDefined());
  await userEvent.click(find()!);
}

test('a reset closes only what the user chooses of what is not balanced', async () => {
  const item = makeItem();
  addRecords(item);
  balanceValues(item, done);
  await until(() => expect(rows()).toHaveLength(2));
  expect(rows().map(({ textContent }) => textContent?.replace(/\s+/g, ' ').trim())).toEqual([
    expect.stringContaining('1,234.50'),
    expect.stringContaining('1.50 h'),
  ]);
  // The reset button comes first, as OK stands before CANCEL in the configuration.
  const reset = [...shown()!.querySelectorAll<HTMLButtonElement>('.kv-button')][0]!;
  const isDisabled = (): boolean => reset.ariaDisabled === 'true';
  expect(isDisabled()).toBe(false);
  // Every row is selected at the start, so one click on each deselects it, and with nothing chosen
  // the reset is disabled.
  for (const row of rows().reverse()) await userEvent.click(row);
  await until(() => expect(isDisabled()).toBe(true));
  // Row 1 is the booking; chosen alone, it makes the targets '["booking"]'.
  await userEvent.click(rows()[1]!);
  await until(() => expect(isDisabled()).toBe(false));
  await userEvent.click(reset);
  await until(() => expect(send).toHaveBeenCalledOnce());
  const { url, params, timeout, callbackFunction } = send.mock.lastCall![0];
  expect([url, params, timeout]).toEqual([
    'itemData',
    expect.objectContaining({ action: 'balance', itemCode: 10, targets: '["booking"]' }),
    120_000,
  ]);
  callbackFunction?.({ success: true }, undefined, {});
  expect(done.mock.calls).toEqual([[true]]);
});

// With 0.01 split between two, each share is 0.005. The cost is still listed as not balanced,
// hence two rows in both cases, but the advice to settle first is left out.
test.each([
  ['are to be settled before a reset', 1234.5, true],
  ['of half a cent, which nobody can settle, are reset as they are', 0.01, false],
])('balances %s', async (_case, value, isTold) => {
  const item = makeItem();
  addRecords(item, value);
  balanceValues(item, done);
  await until(() => expect(rows()).toHaveLength(2));
  expect(shown()?.textContent?.includes('settle them first')).toBe(isTold);
});

test('a reset that somebody is about to choose is called off by news of what it would close', async () => {
  const item = makeItem();
  addRecords(item);
  balanceValues(item, done);
  await until(() => expect(rows()).toHaveLength(2));
  // The booking is on offer in the open panel, so its removal makes the list outdated. The panel
  // closes, and the caller hears false without any request.
  setRecords(item, { bookings: [] });
  await until(() => expect(shown()?.textContent).toContain('just changed'));
  await until(() => expect(done.mock.calls).toEqual([[false]]));
  expect(send).not.toHaveBeenCalled();
});

/**
 * The two operations share one signature and differ in the button that confirms them, so one table
 * can cover both.
 */
const reset = { operation: balanceValues, button: 'Reset' };
const wish = { operation: transerWishToItem, button: 'Yes' };
test.each<typeof reset & { answer: ClientAnswer; told: string; asked?: string }>([
  { ...reset, answer: { success: true }, told: 'Reset' },
  { ...wish, answer: { success: true }, told: 'Your wish has come true!' },
  { ...reset, answer: { success: false }, told: 'Sorry' },
  { ...wish, answer: { success: false }, told: 'Sorry' },
  { ...reset, answer: { success: false, noAnswer: true }, told: 'No answer', asked: 'treeData' },
])('$button, answered with $answer: the user reads $told', async ({ operation, button, answer, told, asked }) => {
  const item = makeItem();
  addRecords(item);
  // A failure is told only while the tree still has the item, so the cases that expect "Sorry"
  // need it there.
  lookup('TreeStore').addItem(item);
  operation(item, done);
  await press(button);
  await until(() => expect(send).toHaveBeenCalledOnce());
  // Kept so that the test can wait until another panel has taken the place of the question.
  const question = shown();
  // What was done comes back as news, also at once.
  if (answer.success) setRecords(item, { costs: [] });
  send.mock.lastCall![0].callbackFunction?.(answer, undefined, {});
  await until(() => expect(shown()).not.toBe(question));
  await until(() => expect(titleOf()).toBe(told));
  // Had the reset gone on listening after OK, its own news would show up here as an outdated list.
  expect(shown()!.textContent).not.toContain('just changed');
  expect(done.mock.calls).toEqual([[answer.success]]);
  // The first request is the operation's own. Only a request without an answer is followed by
  // another one, for the tree.
  expect(send.mock.calls.slice(1).map(([{ url }]) => url)).toEqual(asked ? [asked] : []);
});

test.each([
  ['when everybody is even', makeItem, 10],
  ['in the sample item', makeItem, SAMPLE],
])('there is nothing to reset %s', async (_case, make, activeItemCode) => {
  // Only the active code makes the second case the sample: the item itself has code 10 in both.
  // Nothing is recorded in it, so the first case finds everybody even.
  App.config.activeItemCode = activeItemCode;
  balanceValues(make(), done);
  await until(() => expect(titleOf()).toBeTruthy());
  expect(done.mock.calls).toEqual([[false]]);
  expect(send).not.toHaveBeenCalled();
});

// The items in this table are made while the file loads, before beforeEach has run for the first
// time.
test.each([
  ['the owner deletes it for all', makeItem(), 'itemData', { action: 'delete', itemCode: 10 }],
  ['a member leaves it', makeItem(10, ANNA), 'itemUserData', { action: 'delete', itemCode: 10 }],
  ['the sample item goes from the account', makeItem(SAMPLE), 'userData', { action: 'setDemo', itemCode: '' }],
])('%s, after a question', async (_case, item, url, params) => {
  deleteItem(item, done);
  await until(() => expect(titleOf()).toContain('Van <1>'));
  await press('No');
  await until(() => expect(done.mock.calls).toEqual([[false]]));
  expect(send).not.toHaveBeenCalled();

  // Without confirmation the request goes out during the call itself, so nothing has to be
  // awaited, and it carries no wait text.
  deleteItem(item, done, true);
  expect(send.mock.lastCall![0]).toMatchObject({ url, params });
  expect(send.mock.lastCall![0].wait).toBeUndefined();
});

const HAND_OVER = 'hand the item over first';
/**
 * Half of the 1234.5 from addRecords.
 */
const BALANCE = 'Your balance of 617.25';
/**
 * Laid over the item, this makes ANNA the owner and leaves ME a full member, as makeItem has
 * already set request_accepted.
 */
const OTHERS = { userCode: ANNA, invitation_accepted: true };
test.each<[who: string, advice: string | undefined, item: Partial<Item>]>([
  ['a member who is owed money', BALANCE, OTHERS],
  ['one who is only invited', undefined, { ...OTHERS, invitation_accepted: false }],
  ['one who has only asked to join', undefined, { ...OTHERS, request_accepted: false }],
  ['somebody in the sample item', undefined, { ...OTHERS, itemCode: SAMPLE }],
  ['an owner who shares it', HAND_OVER, {}],
])('before the item goes, %s reads: %s', async (_who, advice, data) => {
  const item = Object.assign(makeItem(), data);
  addRecords(item);
  deleteItem(item, done);
  await until(() => expect(titleOf()).toContain('Van <1>'));
  // Looks for both pieces of advice, so a case also fails when the wrong one appears beside the
  // right one.
  const told = [HAND_OVER, BALANCE].filter((words) => shown()?.textContent.includes(words));
  expect(told).toEqual(advice ? [advice] : []);
});

test('while a member is asked whether he leaves, the question follows his balance', async () => {
  const item = Object.assign(makeItem(), OTHERS);
  addRecords(item);
  deleteItem(item, done);
  await until(() => expect(shown()?.textContent).toContain(BALANCE));
  // Without the cost nobody owes anything, so the sentence about the balance must go while the
  // question itself stays open.
  setRecords(item, { costs: [] });
  item.finishUpdate();
  await until(() => expect(shown()?.textContent).not.toContain('balance'));
  expect(titleOf()).toContain('Van <1>');
});

test.each<[button: string, item: Partial<Item>, params: object]>([
  ['Withdraw request', { request_accepted: false }, { onlyRequest: true }],
  ['Decline invitation', { invitation_accepted: false }, { onlyInvitation: true }],
])('"%s" means only that, also when the user has become a member meanwhile', async (button, data, params) => {
  const item = Object.assign(makeItem(), OTHERS, data);
  deleteItem(item, done);
  await until(() => expect(shown()?.textContent).toContain(button));
  // The user is accepted while the question is open. The request must still carry the flag from
  // the time when it was asked.
  Object.assign(item, { invitation_accepted: true, request_accepted: true });
  await press(button);
  await until(() => expect(send).toHaveBeenCalledOnce());
  expect(send.mock.lastCall![0].params).toMatchObject({ action: 'delete', ...params });
});

test('an item is handed only to one of its members', async () => {
  // Code 3 belongs to no member. Here and for the sample item the answer is false at once, and no
  // panel opens.
  expect(switchItemOwner(makeItem(), { userCode: 3, callback: done })).toBe(false);
  expect(switchItemOwner(makeItem(SAMPLE), { userCode: ANNA, callback: done })).toBe(false);
  expect(shown()).toBeUndefined();
  switchItemOwner(makeItem(), { userCode: ANNA, callback: done });
  await until(() => expect(shown()?.textContent).toContain('<b>2</b>'));
  // Title and confirming button have the same text, so the title serves to find the button.
  const title = titleOf()!;
  await press(title);
  await until(() => expect(send).toHaveBeenCalledOnce());
  expect(send.mock.lastCall![0]).toMatchObject({ url: 'itemData', params: { action: 'switchOwner', userCode: ANNA } });
});
