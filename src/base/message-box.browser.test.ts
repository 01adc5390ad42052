/*
 * Drives the shared `messageBox` with real clicks and keys, and compares the id and value that
 * reach `fn`. Closing may take time, because a panel is destroyed only when its own hide event
 * comes, so checks on what is gone wait with `until`. The answer itself doesn't wait for that:
 * `fn` runs right after the hiding has begun.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { markup } from './markup.ts';
import { messageBox } from './message-box.ts';
import { until } from './testing/until.ts';

// All tests use the same instance, so a panel left over would reach into the next one.
afterEach(async () => {
  messageBox.hide();
  await until(() => expect(document.querySelector('.x-msgbox')).toBeNull());
  document.body.replaceChildren();
});

/** One that is closing may still fade. */
const box = (): HTMLElement => [...document.querySelectorAll<HTMLElement>('.x-msgbox')].at(-1) as HTMLElement;
const press = (name: string): Promise<void> => page.getByRole('button', { name, exact: true }).click();

test('it shows title and text as given, covers the page and answers with the button', async () => {
  const fn = vi.fn();
  messageBox.show({
    title: 'Tom & <i>Jerry</i>',
    msg: markup`<b>Really?</b>`,
    buttons: [
      { text: 'Delete all', ui: 'decline' },
      { text: 'Keep', itemId: 'cancel' },
    ],
    fn,
  });
  expect(box().textContent).toContain('Tom & <i>Jerry</i>Really?');
  await until(() => expect(document.elementFromPoint(5, 5)?.className).toContain('x-mask'));
  await press('Delete all');
  await until(() => expect(fn.mock.calls).toEqual([['delete all', '']]));
  await until(() => expect(document.querySelector('.x-msgbox, .x-mask')).toBeNull());
});

test('a message without buttons can be closed, and the next one follows when it has gone', async () => {
  // During the first call `mock.calls` already holds that call, so its length is 1 and the second
  // message opens; the later hide opens none. `void` keeps the answer from being `false`, which
  // would count as a veto.
  const hide = vi.fn(() => void (hide.mock.calls.length === 1 && messageBox.show({ title: 'Second' })));
  const release = messageBox.addListener('hide', hide);
  messageBox.show({ title: 'First' });
  await press('OK');
  await until(() => expect(box().textContent).toContain('Second'));
  await press('OK');
  await until(() => expect(hide).toHaveBeenCalledTimes(2));
  release();
});

test('an empty text takes no room, and a number is shown', () => {
  messageBox.show({ title: 'Progress', msg: '' });
  const { offsetHeight } = box();
  messageBox.updateText(42);
  expect(box().textContent).toContain('42');
  expect(box().offsetHeight).toBeGreaterThan(offsetHeight);
  messageBox.updateText('');
  expect(box().offsetHeight).toBe(offsetHeight);
});

// Typing starts after the V. Enter in a single line takes the first id that isn't harmless, so
// "cancel" is skipped for "ok"; in a textarea it breaks the line and answers nothing.
test.each([
  ['prompt', 'Enter', 'ok', 'Van'],
  ['multiLine', 'Enter', undefined, undefined],
  ['multiLine', 'Escape', 'cancel', 'V\nan'],
])('a %s takes the keyboard; %s answers "%s"', async (kind, key, id, value) => {
  const fn = vi.fn();
  messageBox.show({ title: 'Name', [kind]: true, value: 'V', buttons: [{ text: 'Cancel' }, { text: 'OK' }], fn });
  const field = document.activeElement as HTMLInputElement;
  field.setSelectionRange(1, 1);
  if (kind === 'multiLine') await userEvent.keyboard('{Enter}');
  await userEvent.keyboard(`an{${key}}`);
  expect(fn.mock.calls).toEqual(id ? [[id, value]] : []);
});

test('Escape chooses the harmless answer or none, and the focus returns to where it was', async () => {
  const field = document.createElement('input');
  document.body.append(field);
  field.focus();
  const fn = vi.fn();
  // Neither "red" nor "blue" counts as a harmless id, so Escape leaves this box open.
  messageBox.show({ title: 'Choose', buttons: [{ text: 'Red' }, { text: 'Blue' }], fn });
  await userEvent.keyboard('{Escape}');
  expect(messageBox.isShown).toBe(true);
  messageBox.confirm('Discard?', 'It is lost.', fn);
  expect(box().contains(document.activeElement)).toBe(true);
  // Three steps are more than the two buttons, so the focus has to come round inside the box.
  for (let stops = 0; stops < 3; stops++) await userEvent.keyboard('{Tab}');
  expect(box().contains(document.activeElement)).toBe(true);
  await userEvent.keyboard('{Escape}');
  // One call in all: the choice that `confirm` replaced went without an answer.
  expect(fn.mock.calls).toEqual([['no', '']]);
  await until(() => expect(document.activeElement).toBe(field));
});
