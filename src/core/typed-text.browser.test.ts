/*
 * Checks that a field is reported only after an input event, labelled by its placeholder, and that
 * password, one-time-code and search fields are left out even then.
 */
import { afterEach, expect, test } from 'vitest';
import { loadTexts } from './testing/texts.ts';
import { readTypedText } from './typed-text.ts';

afterEach(() => document.body.replaceChildren());

test.each<[typed: string, attributes: Record<string, string>]>([
  ['Note: abc', {}],
  ['Note: abc', { type: 'tel' }],
  ['', { type: 'password' }],
  ['', { type: 'tel', autocomplete: 'one-time-code' }],
  ['', { type: 'search' }],
])('of what was typed, %j is kept of a field with %j', (typed, attributes) => {
  loadTexts();
  const input = document.createElement('input');
  for (const [name, value] of Object.entries(attributes)) input.setAttribute(name, value);
  input.placeholder = 'Note';
  input.value = 'abc';
  document.body.append(input);
  expect(readTypedText()).toBe('');
  // Setting `value` by script fires no event; this one reaches the listener on `document` because
  // the field is attached.
  input.dispatchEvent(new InputEvent('input', { bubbles: true }));
  expect(readTypedText()).toBe(typed);
});
