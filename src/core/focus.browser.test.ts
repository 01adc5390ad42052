/*
 * Runs removeFocus on real page elements and checks the wait it answers, whether the event is
 * stopped and where the focus ends.
 */
import { expect, test } from 'vitest';
import { removeFocus } from './focus.ts';

test('the focus leaves a text field and nothing else', () => {
  document.body.innerHTML = '<textarea></textarea><input type="text"><button>OK</button>';
  for (const [selector, expected] of [
    ['textarea', 10],
    ['input', 10],
    ['button', 0],
  ] as const) {
    const field = document.querySelector<HTMLElement>(selector);
    field?.focus();
    // Only a cancelable event can report defaultPrevented as true.
    const event = new Event('tap', { cancelable: true });
    expect(removeFocus(event)).toBe(expected);
    expect(event.defaultPrevented).toBe(expected === 10);
    expect(document.activeElement === field).toBe(expected === 0);
  }
});
