/*
 * Checks how conversations keep their messages in order, replace temporary codes and count unread
 * ones. A new conversation enters itself in the list that the fake registry holds, so the tests
 * look at both the conversation and that list. Events are recorded in "heard", which makes their
 * order and their absence testable too.
 */
import { beforeEach, expect, test } from 'vitest';
import { registerFake } from '../base/testing/registry-fake.ts';
import { App } from '../core/app.ts';
import { Item } from './item.ts';
import { APPROVED, DECLINED } from './item-config.ts';
import type { Message, MessageData } from './message.ts';
import { Messages } from './messages.ts';
import { MessagesList } from './messages-list.ts';

const ME = 1;
const ANNA = 2;
const CAR = 10;

let all: MessagesList;
let heard: unknown[];

beforeEach(() => {
  App.config.myUserCode = ME;
  all = new MessagesList();
  heard = [];
  registerFake('TreeStore', {
    messagesList: all,
    // The first argument is the conversation itself; it is dropped, and messages are cut down to
    // their codes, which keeps the expected events short.
    fireEventInternal: (event, [, ...args]) => {
      heard.push([event.replace('AppStore', ''), ...args.map(toCodes)]);
    },
  });
});

const toCodes = (value: unknown): unknown => {
  if (Array.isArray(value)) return value.map(toCodes);
  return (value as Message).chatCode ?? value;
};
const from = (userCode: number, ...chatCodes: (number | string)[]): MessageData[] =>
  chatCodes.map((chatCode) => ({ chatCode, fromUserCode: userCode }));
const codesOf = ({ messages }: Messages): unknown[] => messages.map(({ chatCode }) => chatCode);

test('messages stand in their order, whatever order they come in', () => {
  // Loading counts both of Anna's messages, then the given number replaces that count; all of it
  // is silent, so nothing is heard.
  const chat = new Messages({ itemCode: CAR, messages: from(ANNA, 12, 9), badges: 1 });
  expect([chat.badges, heard]).toEqual([1, []]);
  chat.addMessages([{ chatCode: 'temp_2', temporary: 'temp_2' }], true);
  chat.addMessages([{ chatCode: 'temp_1', temporary: 'temp_1' }], true);
  // 12 is known and falls out. The rest is turned round to 13, 14, and only 14 was received, so
  // the badges go from 1 to 2. Older messages, as in the next call, leave the count alone.
  chat.addMessages([...from(ANNA, 14), ...from(ME, 13), ...from(ANNA, 12)]);
  chat.addMessages(from(ANNA, 8, 7), false, true);
  // Another answer brings the same once more.
  chat.addMessages(from(ANNA, 14));
  expect(codesOf(chat)).toEqual([7, 8, 9, 12, 13, 14, 'temp_1', 'temp_2']);
  expect(heard).toEqual([
    ['MessagesChanged', [13, 14], false],
    ['BadgesChanged', 2],
    ['MessagesChanged', [8, 7], true],
  ]);
  expect(chat.getNewestMessageKey()).toBe(14);
});

test('a message that was sent gets its code once, also when another answer has brought it already', () => {
  const chat = new Messages({ toUserCode: ANNA });
  expect([chat.temporary, all.getMessagesList()]).toEqual([true, {}]);
  chat.addMessages([{ chatCode: 'temp_1', temporary: 'temp_1' }], true);
  expect([all.getMessagesList(), chat.getNewestMessageKey(), chat.getUnReadKeys()]).toEqual([
    { '0||2': chat },
    undefined,
    [],
  ]);
  // 20 now stands beside "temp_1". Confirming takes the temporary one out and puts it in the place
  // of the known 20; the second call finds no "temp_1" and does nothing, not even fire.
  chat.addMessages(from(ME, 20), true);
  chat.confirmMessage('temp_1', 20);
  chat.confirmMessage('temp_1', 21);
  expect([codesOf(chat), heard]).toEqual([[20], [['MessageSent', 20]]]);
  expect(chat.getUnReadKeys()).toEqual([20]);
  // 99 is unknown here, so the event names 20 alone.
  all.setRead([20, 99]);
  expect([chat.getUnReadKeys(), heard.at(-1)]).toEqual([[], ['ReadMessages', [20]]]);
});

test('unread messages are counted by item and by kind of conversation', () => {
  const chats = [
    [CAR, 1, 3],
    [CAR, ANNA, 4],
    ['11', null, 5],
    ['0', ANNA, 6],
  ] as const;
  for (const [itemCode, toUserCode, badges] of chats) new Messages({ itemCode, toUserCode, badges });
  const count = () => [
    all.getTotalBadges(CAR),
    all.getTotalBadges('11'),
    all.getTotalBadges(true),
    all.getTotalBadges(false, true),
    all.getTotalBadges(),
  ];
  // The car has 3 + 4 = 7, all items 7 + 5 = 12, and with the direct chat's 6 that makes 18.
  expect(count()).toEqual([7, 5, 12, 6, 18]);
  // Nobody gets to the chat of an item that wasn't approved.
  const states = [APPROVED, DECLINED].map((isApproved) => {
    const car = new Item({ itemCode: CAR, request_accepted: true, invitation_accepted: true });
    car.setConfig('isApproved', isApproved, true);
    return car.getBadges();
  });
  expect(states).toEqual([7, 0]);
  // Keys are built as text, so "10" finds the chat of 10, and a missing user means the same as 1.
  // That leaves 4 for the car and 4 + 6 = 10 in all.
  all.getMessages(`${CAR}`)?.setBadges(0);
  all.removeMessages(11, 1);
  expect(count()).toEqual([4, 0, 4, 6, 10]);
  const kinds = chats.map(([itemCode, toUserCode]) => {
    const chat = new Messages({ itemCode, toUserCode });
    return [chat.isItemChat(), chat.isItemUserChat(), chat.isDirectChat()].indexOf(true);
  });
  expect(kinds).toEqual([0, 1, 0, 2]);
});
