/*
 * These tests check how a conversation's messages are joined into rows, in one pass and message by
 * message. Messages are built by small helpers that set time, author and object, and rows are read
 * back as short strings to compare. The counter for message codes runs on through all tests, so no
 * test expects a particular code.
 */
import { expect, test } from 'vitest';
import { App } from '../core/app.ts';
import { codesOf, toNewerRows, toRows } from './board-rows.ts';

const ANNA = 2;
const BEN = 3;
let code = 0;
/** A message at so many seconds after noon. */
const write = (seconds: number, text: string, more: object = {}) => ({
  chatCode: ++code,
  fromUserCode: ANNA,
  text,
  object: '',
  createTime: new Date(2026, 2, 27, 12, 0, seconds),
  ...more,
});
/**
 * The object goes in as JSON text, although comments are grouped by fields of a parsed object, so
 * these cases also rely on the record model reading it.
 */
const comment = (seconds: number, noteCode: number, fromUserCode = ANNA) =>
  write(seconds, '', { fromUserCode, object: JSON.stringify({ type: 'itemNoteChat', newNoteChat: { noteCode } }) });
/**
 * A joined bubble reads as "a+b", a single message as its text, and a row without text as its
 * object.
 */
const read = (messages: Parameters<typeof toRows>[0], unread?: number) =>
  toRows(messages, unread).map(({ data }) => data.compressText?.join('+') || data.text || (data.object as object));

// Time counts from the first message of a bubble: 180 seconds after "a", "c" still belongs to it,
// while "d" at 181 begins another, though only a second after "c".
test.each([
  [
    'what one writes within three minutes',
    [write(0, 'a'), write(90, 'b'), write(180, 'c'), write(181, 'd')],
    ['a+b+c', 'd'],
  ],
  ['another one in between', [write(0, 'a'), write(1, 'b', { fromUserCode: BEN }), write(2, 'c')], ['a', 'b', 'c']],
  ['emoji begin a bubble', [write(0, 'a'), write(1, '🎉👍'), write(2, 'b')], ['a', '🎉👍+b']],
  [
    'a picture ends one',
    [write(0, 'a'), write(1, '', { object: 'chatPicture||x||0||1' }), write(2, 'b')],
    ['a', 'chatPicture||x||0||1', 'b'],
  ],
  [
    'what could not be sent stands alone',
    [write(0, 'a'), write(1, 'b', { temporary: 'error' }), write(2, 'c')],
    ['a', 'b', 'c'],
  ],
])('%s', (_case, messages, rows) => {
  expect(read(messages)).toEqual(rows);
});

test('comments on one note are one card, and each keeps its author', () => {
  const rows = toRows([comment(0, 7), comment(5, 7, BEN), comment(6, 8)]);
  expect(rows.map((row) => codesOf(row).length)).toEqual([2, 1]);
  expect(rows[0]?.data.object).toMatchObject({ compressed: [{ fromUserCode: ANNA }, { fromUserCode: BEN }] });
});

test('what comes while the conversation is open looks as it does when it is opened again', () => {
  const messages = [write(0, 'a'), write(1, 'b'), comment(2, 7), comment(5, 7, BEN), comment(6, 7), write(8, 'c')];
  const rows = toRows(messages.slice(0, 1));
  // A message that joins changes the last row in place and yields no new one, so the last row is
  // looked up afresh each time.
  for (const message of messages.slice(1)) rows.push(...toNewerRows([message], rows.at(-1)));
  expect(rows.map(({ data }) => data)).toEqual(toRows(messages).map(({ data }) => data));
});

test('unread messages stand below a line of their own, unless all are unread', () => {
  App.config.myUserCode = BEN;
  const own = write(0, 'mine', { fromUserCode: BEN });
  // Counting back from the end skips the user's own message: with two unread, "c" and "b" count,
  // and the line goes above "b". With three, the first message is unread and no line is added.
  const messages = [...['a', 'b', 'c'].map((text) => write(0, text)), own];
  expect(read(messages, 2)).toEqual(['a', { type: 'unreadMessages', count: 2 }, 'b+c', 'mine']);
  expect(read(messages, 3)).toEqual(['a+b+c', 'mine']);
});
