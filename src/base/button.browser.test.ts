/*
 * Taps real buttons in a browser page and compares what they have written into a log. Page and log
 * start empty for each test; `create` renders a button whose handler adds an entry, and simulated
 * fingers, clicks or keys press it. The handler runs from a timer 10 ms after the tap, so tests of
 * the handler wait with `until` instead of reading the log at once.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { Button } from './button.ts';
import type { Config } from './component.ts';
import { markup } from './markup.ts';
import { middle, swipe, touch } from './testing/finger.ts';
import { until } from './testing/until.ts';

let log: string[];

beforeEach(() => {
  log = [];
  document.body.replaceChildren();
});

afterEach(() => vi.useRealTimers());

function create(config: Config<Button> = {}): Button {
  // The spread comes last so that a test can replace the text or the handler.
  return Button.create({ text: 'Save', handler: () => log.push('handler'), ...config }).render(document.body);
}

test('a tap runs the handler and is told, after the pressed look has gone', async () => {
  const button = create({
    // The timer in `onPress` takes the pressed class away before it calls the handler, hence
    // "false" here.
    handler: ({ el }) => log.push(`handler, pressed: ${el.classList.contains('x-button-pressed')}`),
    listeners: { beforetap: () => log.push('beforetap'), tap: () => log.push('tap') },
  });
  button.el.addEventListener('tapstartmove', ({ currentTarget }) => log.push((currentTarget as Element).className));
  await swipe(middle(button.el));
  await until(() => expect(log).toEqual(['kv-button x-button-pressed', 'beforetap', 'handler, pressed: false', 'tap']));
});

test.each<[why: string, config: Config<Button>]>([
  ['it is disabled', { disabled: true }],
  ['a listener vetoes it', { listeners: { beforetap: () => false } }],
])('nothing happens on a tap when %s', async (_why, config) => {
  const button = create(config);
  const other = create({ text: 'Other', handler: () => log.push('other') });
  await swipe(middle(button.el));
  // Silence can't be waited for, so another button is tapped afterwards: its timer starts later,
  // and once "other" is logged, an entry of the first button would be there too.
  await swipe(middle(other.el));
  await until(() => expect(log).toEqual(['other']));
});

test('of two taps at once only the first counts', async () => {
  const button = create({ handler: () => log.push('save') });
  const other = create({ text: 'Other', handler: () => log.push('other') });
  // No timer can fire inside this loop, so the second click finds `isTapped` still set. The flag
  // belongs to one button, which is why the other one gets through.
  for (const { el } of [button, button, other]) el.click();
  await until(() => expect(log).toEqual(['save', 'other']));
});

test('a list takes the finger away from its buttons as soon as it moves on, a bar only when it leaves them', async () => {
  const list = document.createElement('div');
  list.className = 'x-scroller';
  list.style.minHeight = '0';
  document.body.append(list);
  const inList = create({ text: 'A long text in a list', handler: () => log.push('list') }).render(list);
  const inBar = create({ text: 'A long text in a bar', handler: () => log.push('bar') });
  for (const { el } of [inList, inBar]) {
    const [x, y] = middle(el);
    // The long text keeps the finger on the button even 20 px beside its middle, so only the list
    // has a reason to cancel.
    await swipe([x, y], [x + 20, y]);
  }
  await until(() => expect(log).toEqual(['bar']));
  expect(inList.el.className).toBe('kv-button');
});

test.each([
  [false, 0],
  [0, 0],
  [true, 100],
  [250, 250],
])('with the delay %s, the pressed look comes after %s ms', async (pressedDelay, time) => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const { el } = create({ pressedDelay });
  await touch([middle(el)]);
  if (time > 0) {
    // One millisecond short of the delay nothing may show: for `true` that is 99 of 100. Without a
    // delay the class is set directly in `onTapStart`, with no timer to advance.
    vi.advanceTimersByTime(time - 1);
    expect(el.className).toBe('kv-button');
    vi.advanceTimersByTime(1);
  }
  expect(el.className).toBe('kv-button x-button-pressed');
  await touch([]);
});

test('Enter and Space press it', async () => {
  create().el.focus();
  for (const [index, key] of ['{Enter}', ' '].entries()) {
    await userEvent.keyboard(key);
    // Until it has acted, another press wouldn't count.
    await until(() => expect(log).toHaveLength(index + 1));
  }
});

test('a busy button keeps its size and its text, and is enabled afterwards', () => {
  // It starts disabled to show that `setLoading(false)` enables the button whatever it was before.
  const button = create({ disabled: true, icon: '/icon.png', iconMask: true });
  const { width, height } = button.el.getBoundingClientRect();
  button.setLoading(true);
  expect(button.el.getBoundingClientRect()).toMatchObject({ width, height });
  expect(button.disabled).toBe(true);
  button.setText('Saved <3').setLoading(false);
  expect(button.disabled).toBe(false);
  // The spinner is hidden by now but still inside the button, so this also shows that it adds no
  // text.
  expect(button.el.textContent).toBe('Saved <3');
  expect(button.el.querySelector('.x-icon-mask')).not.toBeNull();
});

test('it can be touched on 44 px, also where it is drawn smaller', async () => {
  const bar = document.createElement('div');
  bar.className = 'x-toolbar';
  Object.assign(bar.style, { position: 'absolute', top: '100px' });
  document.body.append(bar);
  const { el } = create({ text: markup`<b>OK</b>` }).render(bar);
  const [x] = middle(el);
  const { top, bottom } = el.getBoundingClientRect();
  // Were it drawn 44 px high or more, the touches outside its edges would prove nothing about the
  // enlarged area.
  expect(bottom - top).toBeLessThan(44);
  await swipe([x, top - 5], [x, top - 6]);
  await swipe([x, bottom + 5], [x, bottom + 6]);
  await until(() => expect(log).toEqual(['handler', 'handler']));
});
