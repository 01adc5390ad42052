/*
 * Checks how entries of the text table become plain text or markup: placeholders, plurals, markers
 * in texts of the service, and links in typed ones. The functions under test read the shared
 * `AppRes`, so a small table is loaded before each test, and the test of plurals loads its own
 * over it. `memoryLog` tells whether a missing text was reported or passed over in silence.
 */
import { beforeEach, describe, expect, test } from 'vitest';
import { markup } from '../base/markup.ts';
import { App } from './app.ts';
import { memoryLog } from './log.ts';
import { AppRes, countText, prepareTextForPrinting, replaceLanguageText, text, textMarkup } from './texts.ts';

const messages = (): string[] => memoryLog.records.map(({ data }) => data.message);

// The log outlives a test: without clearing it, a check for no messages would see those of an
// earlier one.
beforeEach(() => {
  App.config.lastError = undefined;
  memoryLog.clearStore();
  const lang = {
    yes: 'Yes',
    empty: '',
    joined: '{0} joined {1}',
    booked: '{0} has booked',
    link: '<span>Forgot your<br/>password?</span> &amp; more',
  };
  AppRes.load({ lang, langCode: 2, version: '7' });
});

describe('text', () => {
  // Values go in during a single pass through a replacer function, so a `{1}` or `$&` inside a
  // value stays as it is. A placeholder without a value stays, too.
  test.each<[string, unknown[] | undefined, string]>([
    ['yes', undefined, 'Yes'],
    ['joined', undefined, '{0} joined {1}'],
    ['joined', ['Ann', 'Boat'], 'Ann joined Boat'],
    ['joined', ['Ann'], 'Ann joined {1}'],
    ['joined', ['<b>{1}</b> $&', 'Boat'], '<b>{1}</b> $& joined Boat'],
    ['link', undefined, 'Forgot your\npassword? & more'],
  ])('%s with %j', (key, values, expected) => {
    expect(text(key, values)).toBe(expected);
  });

  test('a missing one shows its key and is logged, unless there is a fallback', () => {
    expect(text('gone', undefined, 'Missing internet connection')).toBe('Missing internet connection');
    // An empty entry counts as missing, and null is a fallback that gives an empty text; only
    // undefined means that there is none.
    expect(text('empty', undefined, null)).toBe('');
    expect(messages()).toEqual([]);
    expect(text('gone')).toBe('MIS_RES: gone');
    expect(messages()).toEqual(['AppRes: Could not find text with id: gone']);
  });
});

// For 0, English (1) takes the plural and French (3) the singular, hence "0 time".
test.each([
  [1, [0, 1, 2], ['0 times', '1 time', '2 times']],
  [3, [0, 1, 2], ['0 time', '1 time', '2 times']],
] as const)('language %i counts %j', (langCode, counts, expected) => {
  AppRes.load({ lang: { one: '{0} time', more: '{0} times' }, langCode, version: '7' });
  expect(counts.map((count) => countText(count, 'one', 'more'))).toEqual(expected);
});

test('as markup, values are escaped unless they are markup', () => {
  const { html } = textMarkup('joined', ['<i>Ann</i>', markup`<b>${'Boat & Car'}</b>`]);
  expect(html).toBe('&lt;i&gt;Ann&lt;/i&gt; joined <b>Boat &amp; Car</b>');
});

describe('markers in texts of the service', () => {
  // `gone` stays because the table has no such text, `a#b` because a marker can't contain `#`. The
  // table is asked before the text is fetched, so nothing is logged.
  test.each([
    ['###yes###, ###yes###!', 'Yes, Yes!'],
    ['###joined,user,item###', 'A#nn joined Boat'],
    ['###gone### and ###a#b###', '###gone### and ###a#b###'],
    ['', ''],
  ])('%s', (source, expected) => {
    expect(replaceLanguageText(source, { user: 'A#nn', item: 'Boat' })).toBe(expected);
    expect(messages()).toEqual([]);
  });
});

describe('texts for the page', () => {
  // Ends with the space that is added when other text directly follows an address; the rows trim
  // it where the address ends the source or has given back its punctuation.
  const link = (address: string, host: string): string =>
    `<a href="${address}" target="_blank" rel="noopener noreferrer">${host}</a> `;

  // The end of `A_(b)“)!` is cut sign by sign: `!`, then `)` because two close and one opens, then
  // `“`; the last `)` has its partner and stays. A marker inside an address belongs to the address
  // and isn't replaced.
  test.each([
    ['a < b & "c" > \'d\'', 'a &lt; b &amp; &quot;c&quot; &gt; &#39;d&#39;'],
    [
      'see HTTPS://example.com/a?b=1&c=2\nor',
      `see ${link('HTTPS://example.com/a?b=1&amp;c=2', 'example.com')} <br/>or`,
    ],
    ['https://x.com/"onclick="alert(1)', link('https://x.com/&quot;onclick=&quot;alert(1)', 'x.com').trim()],
    ['See https://x.com/van.', `See ${link('https://x.com/van', 'x.com').trim()}.`],
    ['„https://x.com/A_(b)“)!', `„${link('https://x.com/A_(b)', 'x.com').trim()}“)!`],
    ['###booked,user###: <3', '&lt;i&gt;Ann&lt;/i&gt; has booked: &lt;3'],
    ['https://x.com/###yes### ###yes###', `${link('https://x.com/###yes###', 'x.com')} Yes`],
    ['typed ###anything###', 'typed ###anything###'],
  ])('%s', (source, expected) => {
    const values = { user: '<i>Ann</i>' };
    expect(prepareTextForPrinting(source, { values, lineBreaks: true }).html).toBe(expected);
    expect(messages()).toEqual([]);
  });

  test('an address named by a value makes no link, and one without link shows its host alone', () => {
    const values = { user: 'https://x.com' };
    // Addresses are looked for in the source, before markers are filled.
    expect(prepareTextForPrinting('###booked,user###', { values }).html).toBe('https://x.com has booked');
    expect(prepareTextForPrinting('at https://x.com/a now', { links: false }).html).toBe('at x.com now');
  });

  test('what is no text is nothing', () => {
    expect([null, undefined, 5, ''].map((value) => prepareTextForPrinting(value).html)).toEqual(['', '', '', '']);
  });
});
