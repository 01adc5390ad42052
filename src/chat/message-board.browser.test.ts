/*
 * Tests the message board in a real browser, because much of it depends on measured positions:
 * where it opens, what stays in place while older messages load, and what is visible at the end.
 * createChat fills a conversation and fakes the TreeStore, showScreen displays the board, and
 * client records requests and messages to the user. The later tests follow a message after "Send":
 * onSendMessage receives the board, the words and a temporary key, and the test plays the service
 * by calling afterSubmitMessage with that key. What differs is the answer and what happens before
 * it.
 */
import { expect, test, vi } from 'vitest';
import { lookup } from '../base/registry.ts';
import { registerFake } from '../base/testing/registry-fake.ts';
import { until } from '../base/testing/until.ts';
import { registerView } from '../base/views.ts';
import { App } from '../core/app.ts';
import type { InstructionMessage } from '../core/instruction-message.ts';
import { SAMPLE_ITEM_CODE } from '../core/protocol.ts';
import { Item } from '../model/item.ts';
import { Messages } from '../model/messages.ts';
import { MessagesList } from '../model/messages-list.ts';
import { User } from '../model/user.ts';
import { tellRemoved } from '../net/removed-items.ts';
import type { ClientAnswer } from '../net/request.ts';
import { Panel } from '../toolkit/panel.ts';
import { client, press, showScreen, type } from '../toolkit/testing/screen.ts';
import { ViewMessages } from './message-board.ts';

const ANNA = 2;

/** What Anna has written since the log-in: much longer messages among short ones, or short ones in one go. */
function createChat(badges = 0, count = 3000, minutesApart = 60): Messages {
  // User 1 is the one at the screen, so messages from Anna are those of somebody else.
  Object.assign(App.config, { myUserCode: 1, appStatus: 2 });
  // Keeps what the present fake can do and replaces just what the board needs here. Tests that
  // want another rotate or getItem must register it after createChat, or it is overwritten.
  registerFake('TreeStore', {
    ...lookup('TreeStore'),
    messagesList: new MessagesList(),
    fireEventInternal: () => {},
    // Answers at once that the news were fetched, so a check for a lost message is settled within
    // the same call.
    rotate: (callback) => callback?.({ success: true }),
    getItem: () => new Item({ itemCode: 10, name: 'Van' }),
  });
  // The lengths look random but are the same in each run: 7919 leaves 62 when divided by 97, so
  // the first messages repeat the phrase 0, 62, 27 and 89 times. With minutesApart at 0 the repeat
  // count is 0 too, and the messages are short and share one time.
  const messages = Array.from({ length: count }, (_, index) => ({
    chatCode: index + 1,
    fromUserCode: ANNA,
    text: `No. ${index + 1}. ${'More of it. '.repeat(minutesApart && (index * 7919) % 97)}`,
    createTime: new Date(Date.UTC(2026, 0, 1, 0, index * minutesApart)),
  }));
  // Messages are handed over newest first. hasMore says that the service has still older ones.
  return new Messages({ itemCode: 10, messages: messages.reverse(), badges, hasMore: true });
}

const rowsOf = ({ el }: ViewMessages): HTMLElement[] => [...el.querySelectorAll<HTMLElement>('.message-text')];
/**
 * Measured from the upper edge of the list. A row that isn't rendered gives NaN, which fails the
 * comparisons below instead of passing by chance.
 */
const topOf = (board: ViewMessages, start: string): number => {
  const row = rowsOf(board).find(({ textContent }) => textContent?.startsWith(start));
  return row ? row.getBoundingClientRect().top - board.list.el.getBoundingClientRect().top : Number.NaN;
};
/**
 * The first row that begins below the upper edge of the window. A row cut off by the edge is
 * passed over.
 */
const firstSeen = (board: ViewMessages): string =>
  rowsOf(board).find((row) => row.getBoundingClientRect().top > 0)?.textContent ?? '';

test('a client that was open for days shows the newest messages, and older ones when somebody scrolls up', () => {
  const content = createChat();
  const board = showScreen(ViewMessages, { content });
  // Of 3000 messages only 50 are in the store at first; scrolling up brings in more.
  expect(board.list.store.getCount()).toBe(50);
  const { scroller } = board.list;
  while (board.list.store.getCount() < 200) {
    // The row is remembered before each step. Scrolling up by 200 pixels must move it down by as
    // much, give or take 10, even if older rows of unknown height were added above it in the
    // meantime.
    const seen = firstSeen(board);
    const top = topOf(board, seen);
    const { y } = scroller.getOffset();
    // Near the top there may be less than 200 pixels left to scroll.
    const step = Math.min(200, y);
    scroller.scrollTo({ y: y - step });
    expect(Math.abs(topOf(board, seen) - top - step)).toBeLessThan(10);
  }
  // The service is asked only for what the client doesn't have.
  expect(client.requests).toEqual([]);

  // Somebody who comes back from a profile reads on where he was.
  const seen = firstSeen(board);
  const left = topOf(board, seen);
  // The position is kept in viewConfig, which the second board is given; restoreActiveElement then
  // reads it from there.
  board.setActiveElement(null, '', scroller);
  const again = showScreen(ViewMessages, board.viewConfig);
  again.restoreActiveElement();
  // With 0 digits, toBeCloseTo allows less than half a pixel of difference.
  expect(topOf(again, seen)).toBeCloseTo(left, 0);
});

test('back from somebody’s profile his message stands where it was, without the line above what was new', async () => {
  // The click below opens this view, so something has to be registered under its name.
  registerView('panelSearchUserProfile', Panel as never);
  const content = createChat(5, 100);
  const board = showScreen(ViewMessages, { content });
  const left = topOf(board, 'No. 97.');
  // Row 97 is among the five unread ones, 96 to 100, so the line that marks what is new stands
  // above it.
  board.list.getNode(board.list.store.findRow(97)!)!.querySelector<HTMLElement>('[name=user]')!.click();
  await until(() => expect(client.shown).toHaveLength(1));
  // Read in the meantime. The second board therefore lacks the line, and the rows below it would
  // sit higher by its height if the old scroll offset were simply used again.
  content.badges = 0;
  const again = showScreen(ViewMessages, board.viewConfig);
  again.restoreActiveElement();
  expect(again.el.querySelector('.unreadMessagesItem')).toBeNull();
  expect(topOf(again, 'No. 97.')).toBeCloseTo(left, 0);
});

test('when all that the client has doesn’t fill the screen, the service is asked for more', () => {
  // Written in one go, they are a single bubble.
  showScreen(ViewMessages, { content: createChat(0, 18, 0) });
  // 1 is the code of the oldest message the client has; the service is asked for what came before
  // it.
  expect(client.requests).toMatchObject([{ url: 'chatData', oldestMessage: 1 }]);
});

test('what somebody has written without a pause is seen to its end', () => {
  const content = createChat(5, 100, 1);
  // One-line messages a minute apart, all from Anna, so that the whole run of them is short.
  for (const message of content.messages) message.text = `No. ${message.chatCode}.`;
  const board = showScreen(ViewMessages, { content });
  const end = rowsOf(board).at(-1)!.getBoundingClientRect().bottom;
  // The last row must end above the lower edge of the list, not be cut off by it.
  expect(end).toBeLessThan(board.list.el.getBoundingClientRect().bottom);
});

test('it opens where the unread messages begin, however many they are', () => {
  const content = createChat(2000);
  const board = showScreen(ViewMessages, { content });
  // With 2000 of 3000 unread, the first unread message is number 1001. It should begin a little
  // below the upper edge, which leaves room for the line above it and some of what was read
  // before.
  expect(topOf(board, 'No. 1001.')).toBeGreaterThan(100);
  expect(topOf(board, 'No. 1001.')).toBeLessThan(250);
  // Although 2000 messages follow, fewer than 50 are in the document.
  expect(rowsOf(board).length).toBeLessThan(50);
  // Soon they count as read; the line above them stays.
  content.badges = 0;
  // Scrolling to the top makes the board load older rows, which builds the list anew around the
  // line; the line must survive that although badges is 0 by now.
  board.list.scroller.scrollTo({ y: 0 });
  expect(board.list.store.findRow(960)).toBeDefined();
  expect(board.el.querySelector('.unreadMessagesItem')).not.toBeNull();
  // The end is far from what has been rendered so far, so this has to bring in the newest rows and
  // not just scroll.
  board.setScrollerToBottom();
  const end = rowsOf(board).at(-1)!;
  expect(end.textContent).toContain('No. 3000.');
  expect(end.getBoundingClientRect().bottom).toBeLessThan(board.list.el.getBoundingClientRect().bottom);
});

test('what there is counts as read once somebody is there, and not when he leaves at once', async () => {
  for (const isGone of [true, false]) {
    const board = showScreen(ViewMessages, { content: createChat(5, 100), pullService: true } as never);
    // Set right after the board is shown, before its delayed request for the unread messages can
    // run.
    board.isGone = isGone;
    // Gives that request time to happen; without the wait the first round would pass even if it
    // were sent.
    await new Promise((done) => setTimeout(done, 20));
    expect(client.requests.map(({ action }) => action)).toEqual(isGone ? [] : ['pullUnReadMessages']);
  }
});

test('a screen reader says what others write while the conversation is open', () => {
  const board = showScreen(ViewMessages, { content: createChat(0, 3) });
  const heard = (): string => board.el.querySelector('[role=status]')!.textContent!;
  // What was there when the conversation opened is not read out.
  expect(heard()).toBe('');
  const createTime = new Date(Date.UTC(2026, 0, 2));
  board.addNewMessages([{ chatCode: 5001, fromUserCode: 1, text: 'My own', createTime }]);
  // User 1 knows what he wrote himself, so his own message stays silent.
  expect(heard()).toBe('');
  board.addNewMessages([{ chatCode: 5002, fromUserCode: ANNA, text: 'The keys are in the hall', createTime }]);
  // toContain leaves room for more than the words. The next message from the same person must be
  // read as its words alone.
  expect(heard()).toContain('The keys are in the hall');
  board.addNewMessages([{ chatCode: 5003, fromUserCode: ANNA, text: 'Have fun', createTime }]);
  // The text is replaced, not extended; otherwise the earlier message would be heard a second
  // time.
  expect(heard()).toBe('Have fun');
  const together = ['Call me', 'when you are back'].map((text, index) => ({
    chatCode: 5004 + index,
    fromUserCode: ANNA,
    text,
    createTime,
  }));
  board.addNewMessages(together);
  // Messages that arrive together are joined, so the second doesn't push the first out before it
  // is heard.
  expect(heard()).toBe('Call me\nwhen you are back');
  // The same words from another person, under new codes. They must be read again, and each of them
  // once.
  board.addNewMessages(together.map((message) => ({ ...message, chatCode: message.chatCode + 9, fromUserCode: 3 })));
  expect(heard().match(/Call me|when you are back/g)).toEqual(['Call me', 'when you are back']);
});

test('who types on at once after "Send" has sent what stood there before', async () => {
  const onSendMessage = vi.fn();
  const { el } = showScreen(ViewMessages, { content: createChat(), chatable: true, onSendMessage });
  type('Message', 'Are you there?');
  press('Send');
  // Typed before the message has been passed on, which happens later than the press. What is sent
  // must be the words from the moment of the press, and the new ones must stay in the field.
  type('Message', 'And');
  await until(() => expect(onSendMessage).toHaveBeenCalled());
  expect(onSendMessage.mock.calls[0]?.[1]).toBe('Are you there?');
  expect(el.querySelector('textarea')?.value).toBe('And');
});

test('only in the chat of the sample item is nothing sent, and then the words stay', async () => {
  // The active item and the item of the chat are set apart on purpose: first the sample is active
  // but the chat belongs to item 10, afterwards it is the other way round. Only the item of the
  // chat may decide.
  App.config.activeItemCode = SAMPLE_ITEM_CODE;
  const onSendMessage = vi.fn();
  const content = createChat();
  const write = (words: string): ViewMessages => {
    const board = showScreen(ViewMessages, { content, chatable: true, onSendMessage });
    type('Message', words);
    press('Send');
    return board;
  };
  write('To Anna');
  await until(() => expect(onSendMessage).toHaveBeenCalled());
  App.config.activeItemCode = undefined;
  content.itemCode = SAMPLE_ITEM_CODE;
  const { el } = write('To all');
  await until(() => expect(client.messages).toHaveLength(1));
  // Still one call, from the first round. The second gave a message on screen and left the words
  // in the field.
  expect([onSendMessage.mock.calls.length, el.querySelector('textarea')?.value]).toEqual([1, 'To all']);
});

test('who has left hears whose message was not sent; it is sent again, or becomes the draft', async () => {
  const onSendMessage = vi.fn();
  const content = createChat();
  content.itemName = 'Boat';
  const showMessages = vi.spyOn(lookup('controllerInstructions'), 'showMessages');
  const board = showScreen(ViewMessages, { content, chatable: true, onSendMessage });
  type('Message', 'Are you there?');
  press('Send');
  await until(() => expect(onSendMessage).toHaveBeenCalled());
  // Still in the field when the board is destroyed, so it has to become the draft of the
  // conversation.
  type('Message', 'I am late');
  board.destroy();
  const fail = (): InstructionMessage => {
    // The board is gone, but the answer still comes to it. The third argument of onSendMessage is
    // the key by which it finds the message.
    board.afterSubmitMessage({ success: false, noAnswer: true }, onSendMessage.mock.calls[0]?.[2]);
    return showMessages.mock.lastCall![0].messages as InstructionMessage;
  };
  // The message is failed twice, and one button is taken from each: sending again from the first,
  // cancelling from the second. flat serves because buttonConfig may be one button or a list.
  const [sendAgain, cancel] = [0, 1].map((index) => [fail().buttonConfig].flat()[index]!);
  expect(client.messages.at(-1)).toMatchObject({ title: 'Boat', text: expect.stringContaining('Are you there?') });
  sendAgain!.callback?.(board);
  expect(onSendMessage).toHaveBeenCalledTimes(2);
  // The message sent again fails as well, under the same key, before it is cancelled.
  fail();
  cancel!.callback?.(board);
  // The words that weren't sent come before those typed later, and nothing is left waiting to be
  // sent.
  expect([content.tempMessage, content.getUnsent()]).toEqual(['Are you there?\nI am late', []]);
});

test('messages that two people write at once stand in the same order for both', async () => {
  const onSendMessage = vi.fn();
  const content = createChat(0, 3);
  const board = showScreen(ViewMessages, { content, chatable: true, onSendMessage });
  type('Message', 'Mine');
  press('Send');
  await until(() => expect(onSendMessage).toHaveBeenCalled());
  const createTime = new Date(Date.UTC(2026, 0, 2));
  // Hers arrives while Mine is still without a code from the service. The answer then gives Mine
  // the code 5, after her 4, so the order follows the codes and not who pressed first on this
  // device.
  board.addNewMessages(content.addMessages([{ chatCode: 4, fromUserCode: ANNA, text: 'Hers', createTime }]));
  board.afterSubmitMessage({ success: true, chatCode: 5 }, onSendMessage.mock.calls[0]?.[2]);
  const last = rowsOf(board).slice(-2);
  expect(last.map(({ textContent }) => textContent)).toEqual(['Hers', 'Mine']);
});

test('words that could not be sent go back into the field, before those typed meanwhile', async () => {
  const onSendMessage = vi.fn();
  const board = showScreen(ViewMessages, { content: createChat(), chatable: true, onSendMessage });
  type('Message', 'Are you there?');
  press('Send');
  await until(() => expect(onSendMessage).toHaveBeenCalled());
  type('Message', 'I am late');
  const showMessages = vi.spyOn(lookup('controllerInstructions'), 'showMessages');
  board.afterSubmitMessage({ success: false }, onSendMessage.mock.calls[0]?.[2]);
  const { buttonConfig } = showMessages.mock.lastCall![0].messages as InstructionMessage;
  // The last button is the one that cancels and gives the words back.
  [buttonConfig].flat().at(-1)?.callback?.(board);
  expect(board.el.querySelector('textarea')?.value).toBe('Are you there?\nI am late');
});

test.each([
  [
    'somebody who was removed from the item',
    { getItem: () => undefined },
    'Item removed',
    /^<p>Van has been.*<p><q>Still/,
  ],
  [
    'somebody who writes to a deleted account',
    { getUser: () => Object.assign(new User(ANNA, 'Anna'), { deleted: true }) },
    'Sorry',
    /^Anna no longer/,
  ],
])('%s reads why his words weren’t sent, and isn’t offered to send them again', async (_who, tree, title, words) => {
  const onSendMessage = vi.fn();
  const content = createChat();
  // A case that brings getUser is about a person, so the conversation is made a direct one with
  // Anna.
  if ('getUser' in tree) content.toUserCode = ANNA;
  showScreen(ViewMessages, { content, toolbar: { title: 'Van' }, chatable: true, onSendMessage });
  type('Message', 'Still there?');
  press('Send');
  await until(() => expect(onSendMessage).toHaveBeenCalled());
  const [board, , key] = onSendMessage.mock.lastCall!;
  // Replaced only after sending, since the item or the account has to vanish while the message is
  // on its way.
  registerFake('TreeStore', { ...lookup('TreeStore'), ...tree });
  const showMessages = vi.spyOn(lookup('controllerInstructions'), 'showMessages');
  board.afterSubmitMessage({ success: false }, key);
  expect(client.messages).toEqual([{ title, text: expect.stringMatching(words) }]);
  // No buttons at all: sending again could not succeed, so the words are only quoted or the reason
  // given.
  expect(showMessages.mock.lastCall![0].messages).toMatchObject({ buttonConfig: [] });
});

test('what somebody was writing when he was removed from the item is quoted', () => {
  const content = createChat(0, 3);
  showScreen(ViewMessages, { content, chatable: true });
  // Passes the item and the written words on to the real tellRemoved, so the text the user reads
  // is tested too.
  registerFake('controllerApp', { itemRemoved: ({ item, written }) => tellRemoved(item, written) });
  type('Message', 'Still <there>? ');
  client.tree.fireEvent('AppStoreItemRemoved', new Item({ itemCode: 10, name: 'Van' }));
  // The words are escaped before they are quoted, and the space at their end is gone.
  const text = expect.stringMatching(/^<p>Van has been.*<p><q>Still &lt;there&gt;\?<\/q>/);
  expect(client.messages).toEqual([{ title: 'Item removed', text }]);
});

/** A message that the service has, though its answer is still to come. */
async function askAnna() {
  const onSendMessage = vi.fn();
  const content = createChat();
  const board = showScreen(ViewMessages, { content, chatable: true, onSendMessage });
  type('Message', 'Are you there?');
  press('Send');
  await until(() => expect(onSendMessage).toHaveBeenCalled());
  const temporaryKey = onSendMessage.mock.calls[0]?.[2];
  const arrive = (): void => {
    // With 3000 messages in the chat, "Hello" gets 3001 and the user's own message 3002.
    const chatCode = Number(content.getNewestMessageKey() ?? 0) + 1;
    const createTime = new Date();
    const before = { chatCode, fromUserCode: 3, text: 'Hello', createTime };
    // tempKey ties this message to the one still waiting for its answer, so that it takes its
    // place instead of standing beside it.
    const message = { chatCode: chatCode + 1, text: 'Are you there?', createTime, tempKey: temporaryKey };
    // Newest first, as createChat hands them over; the board must still show "Hello" above.
    board.addNewMessages(content.addMessages([message, before]));
  };
  return { board, content, temporaryKey, arrive };
}

test('nobody reads that his message could not be sent when only its answer was lost', async () => {
  const { board, content, temporaryKey, arrive } = await askAnna();
  const rotate = (callback?: (news: ClientAnswer) => void): void => {
    // The message has to be in the conversation before the callback runs, because that is when the
    // board looks whether it is still unsent.
    arrive();
    callback?.({ success: true });
  };
  // Must follow askAnna, which registers its own rotate through createChat.
  registerFake('TreeStore', { ...lookup('TreeStore'), rotate });
  board.afterSubmitMessage({ success: false, noAnswer: true }, temporaryKey);
  expect([client.messages, content.getUnsent()]).toEqual([[], []]);
  const texts = [...board.el.querySelectorAll('.message-text')].map(({ textContent }) => textContent);
  expect(texts.slice(-2)).toEqual(['Hello', 'Are you there?']);
});

test('whoever logs out before it is known whether his message has arrived leaves nobody his words', async () => {
  const { board, temporaryKey } = await askAnna();
  const rotate = (callback?: (news: ClientAnswer) => void): void => {
    // The log-out happens while the news are being fetched. The callback comes after it and must
    // show nothing, as the words would be read by whoever is at the screen next.
    App.config.appStatus = 0;
    callback?.({ success: false, noAnswer: true });
  };
  registerFake('TreeStore', { ...lookup('TreeStore'), rotate });
  board.afterSubmitMessage({ success: false, noAnswer: true }, temporaryKey);
  expect(client.messages).toEqual([]);
});

test('what may have arrived stays in the chat until somebody can tell, and only then becomes words to be changed', async () => {
  const { board, content, temporaryKey } = await askAnna();
  const showMessages = vi.spyOn(lookup('controllerInstructions'), 'showMessages');
  // One object for both rounds; changing its success below changes what the next rotate reports.
  const news = { success: false };
  registerFake('TreeStore', { ...lookup('TreeStore'), rotate: (callback) => callback?.(news) });
  const cancel = (): unknown[] => {
    board.afterSubmitMessage({ success: false, noAnswer: true }, temporaryKey);
    const { buttonConfig } = showMessages.mock.lastCall![0].messages as InstructionMessage;
    [buttonConfig].flat().at(-1)?.callback?.(board);
    return [board.el.querySelector('textarea')?.value, content.getUnsent().length];
  };
  // The news couldn't be fetched, so it is unknown whether the message has arrived. Giving the
  // words back could lead to the same message twice; it stays in the chat as unsent and the field
  // stays empty.
  expect(cancel()).toEqual(['', 1]);
  expect(client.messages).toEqual([{ title: 'No answer', text: expect.stringContaining('we can’t tell') }]);
  news.success = true;
  // Now the news are there and the message isn't among them, so it is certain that it was not
  // sent, and its words may return to the field.
  expect(cancel()).toEqual(['Are you there?', 0]);
});

test('words whose answer was lost, but which have arrived, don’t go back into the field', async () => {
  const { board, content, temporaryKey, arrive } = await askAnna();
  const showMessages = vi.spyOn(lookup('controllerInstructions'), 'showMessages');
  board.afterSubmitMessage({ success: false }, temporaryKey);
  // Arrives while the question is still open, so the button must look at the present state and not
  // at the one when the question was asked.
  arrive();
  const { buttonConfig } = showMessages.mock.lastCall![0].messages as InstructionMessage;
  [buttonConfig].flat().at(-1)?.callback?.(board);
  expect(board.el.querySelector('textarea')?.value).toBe('');
  expect(content.getUnsent()).toEqual([]);
  // Two parts mean that the words occur once: the arrived message has replaced the waiting one.
  expect(board.el.textContent?.split('Are you there?')).toHaveLength(2);
});
