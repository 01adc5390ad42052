/*
 * Checks in a real DOM the two ways to make `Markup`: the escaping template, and the cleaner that
 * parses text and strips it. `shown` puts content into an element, so those cases judge the parsed
 * result. The table compares the cleaner's serialized string instead.
 */
import { expect, it } from 'vitest';
import { cleanMarkup, escapeMarkup, Markup, markup, setContent } from './markup.ts';

const NASTY = '<img src=x onerror=alert(1)>';

function shown(content: Parameters<typeof setContent>[1]): HTMLElement {
  const el = document.createElement('div');
  setContent(el, content);
  return el;
}

it('shows what a person typed as typed, wherever it stands', () => {
  expect(shown(NASTY).textContent).toBe(NASTY);
  // Unescaped, the quote in the title value would end the attribute and let an `<i>` in. Null
  // leaves nothing, while 0 is printed.
  const row = shown(markup`<b title="${'"><i>'}">${NASTY}</b>${[markup`<i>1</i>`, 'a&b']}${null}${0}`);
  expect(row.querySelector('img')).toBeNull();
  expect(row.textContent).toBe(`${NASTY}1a&b0`);
  expect(row.querySelector('b')?.title).toBe('"><i>');
});

// The expected strings are what `innerHTML` writes back: a bare `&` in an address returns as
// `&amp;`, and `target` and `rel` follow the attributes that were kept.
it.each([
  ['simple formatting stays', '<b class="x">a</b><br>b &amp; c', '<b class="x">a</b><br>b &amp; c'],
  ['handlers, styles and ids go', '<b onclick="x()" style="color:red" id="y">a</b>', '<b>a</b>'],
  ['pictures and forms go, their text stays', '<form><img src=x onerror=alert(1)>a</form>', 'a'],
  ['scripts go with their content', 'a<script>alert(1)</script><svg onload=alert(1)><text>x</text></svg>', 'a'],
  [
    'an unsafe link is only text',
    '<a href="javascript:alert(1)">a</a>',
    '<a target="_blank" rel="noopener noreferrer">a</a>',
  ],
  [
    'a safe link opens outside',
    '<a href="https://example.org/?a=1&b">a</a>',
    '<a href="https://example.org/?a=1&amp;b" target="_blank" rel="noopener noreferrer">a</a>',
  ],
  [
    'what hides in an unknown tag is cleaned too',
    '<foo><a onclick=x>a</a><foo><script>1</script></foo></foo>',
    '<a target="_blank" rel="noopener noreferrer">a</a>',
  ],
])('%s', (_name, dirty, clean) => {
  expect(cleanMarkup(dirty).html).toBe(clean);
});

it('leaves a placeholder value that was escaped as it was typed', () => {
  // The `<b>` makes the cleaner parse, which decodes the entities into plain text; serializing
  // escapes them again, so no `<img>` arises.
  const text = `<b>${escapeMarkup(NASTY)}</b>`;
  expect(shown(cleanMarkup(text)).textContent).toBe(NASTY);
  expect(cleanMarkup('5 < 6')).toBeInstanceOf(Markup);
});
