/*
 * Renders one text with three spans and counts the calls of two mock functions after each tap, so
 * every step shows which function ran and that the other did not.
 */
import { expect, it, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { markup } from '../base/markup.ts';
import { middle, swipe } from '../base/testing/finger.ts';
import { ClickableText } from './clickable-text.ts';

it('runs the function of the link that is tapped, and none beside the links or while it is disabled', async () => {
  const functions = [vi.fn(), vi.fn()];
  const calls = () => functions.map(({ mock }) => mock.calls.length);
  const html = markup`<div>Read the</div><span>licence</span> or the <span id="1">rules</span>, <span id="7">or not</span>`;
  const text = ClickableText.create({ html, functions });
  text.render(document.body);
  const [licence, rules, nothing] = text.el.querySelectorAll('span');
  await swipe(middle(licence as Element));
  await swipe(middle(text.el.querySelector('div') as Element));
  expect(calls()).toEqual([1, 0]);
  // Enter on a focused link has to count as a tap too.
  rules?.focus();
  await userEvent.keyboard('{Enter}');
  expect(calls()).toEqual([1, 1]);
  // Id 7 has no entry among the two functions: the error is caught, and the link still loses its
  // pressed look.
  await swipe(middle(nothing as Element));
  expect(text.el.querySelector('.clicked')).toBeNull();
  text.disable();
  await swipe(middle(licence as Element));
  expect(calls()).toEqual([1, 1]);
  text.destroy();
});
