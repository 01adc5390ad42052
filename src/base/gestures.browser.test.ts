/*
 * Plays paths of fingers, mouse actions and keys against one control and compares the events that
 * it hears with an expected sequence. Listeners write to `log` in the order of arrival, so most
 * tests check order and number at once, and an event too many fails as surely as a missing one.
 * Each test gets a new control, an empty log and a `setTimeout` that stands still until the test
 * moves it on.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { until } from './testing/until.ts';
import './tokens.css';
import './base.css';
import './button.css';
import { cancelGestures, type GestureName, makeTappable, slideBetween } from './gestures.ts';
import { type Point, swipe, tapAt, touch } from './testing/finger.ts';

const TAPS = ['tap', 'tapstart', 'tapcancel', 'singletap', 'doubletap', 'taphold'] as const;

let log: string[];
let control: HTMLElement;

/** A control of 100 by 50 px whose left upper corner is at 100, 100. */
beforeEach(() => {
  log = [];
  document.body.replaceChildren();
  control = place(100, 100, 100, 50);
  makeTappable(control);
  // On a busy machine a tap may take as long as a finger that is held.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
});

afterEach(() => vi.useRealTimers());

function place(left: number, top: number, width: number, height: number): HTMLElement {
  const el = document.createElement('div');
  Object.assign(el.style, { position: 'fixed', background: '#ccc' });
  for (const [name, value] of Object.entries({ left, top, width, height })) el.style.setProperty(name, `${value}px`);
  document.body.append(el);
  return el;
}

function record(family: '' | 'region' | 'move', names: readonly GestureName[] = []): void {
  for (const name of [...TAPS.map((tap) => `${tap}${family}` as const), ...names]) {
    // The ending of the family is cut off, so that one expectation fits all three:
    // `tapstartregion` is logged as `tapstart`. With an empty family the pattern matches the last
    // letter and puts it back.
    control.addEventListener(name, () => log.push(name.replace(new RegExp(`(.)${family}$`), '$1')));
  }
}

const middle: Point = [150, 125];
const TAP = 'tapstart tap singletap';

// The paths lie just on either side of each limit. A plain tap survives 9 px and ends at 10, and
// coming back doesn't revive it. A move tap lives up to the edges of the control, at 200 and 150.
// A region tap reaches 100 px past the edge, so 299 is within and 301 is not; a finger that comes
// back begins it anew.
test.each<[family: '' | 'region' | 'move', path: Point[], events: string]>([
  ['', [middle], TAP],
  ['', [middle, [159, 125]], TAP],
  ['', [middle, [160, 125], middle], 'tapstart tapcancel'],
  ['move', [middle, [199, 149]], TAP],
  ['move', [middle, [202, 125], middle], 'tapstart tapcancel'],
  ['region', [middle, [299, 125]], TAP],
  ['region', [middle, [301, 125]], 'tapstart tapcancel'],
  ['region', [middle, [350, 125], [200, 125]], `tapstart tapcancel ${TAP}`],
])('taps of the kind "%s" along %j', async (family, path, events) => {
  record(family);
  await swipe(...path);
  expect(log.join(' ')).toBe(events);
});

// The second tap of a pair is a `doubletap`. For plain taps 250 ms apart a `singletap` follows it
// as well, at 150 ms it doesn't, and region taps 300 ms apart still do without. A third tap begins
// a new pair, though it is as close to the second as that was to the first.
test.each<[family: '' | 'region', times: number[], events: string]>([
  ['', [0, 150], 'tap singletap tap doubletap'],
  ['', [0, 250], 'tap singletap tap doubletap singletap'],
  ['', [0, 250, 500], 'tap singletap tap doubletap singletap tap singletap'],
  ['', [0, 900], 'tap singletap tap singletap'],
  ['region', [0, 300], 'tap singletap tap doubletap'],
])('taps of the kind "%s" at %j ms', async (family, times, events) => {
  record(family);
  const start = Date.now();
  // Each moment counts from the same start, so delays between the taps don't add up.
  for (const time of times) await tapAt(middle, start + time);
  expect(log.filter((name) => name !== 'tapstart').join(' ')).toBe(events);
});

test('two quick taps on two things are no double tap', async () => {
  const other = place(100, 200, 100, 50);
  // `record` listens on the control alone, so the other element needs a listener of its own.
  other.addEventListener('doubletap', () => log.push('doubletap'));
  record('');
  const start = Date.now();
  await tapAt(middle, start);
  // On one control 100 ms would be quick enough for a double tap; only the change of element
  // prevents it here.
  await tapAt([150, 225], start + 100);
  expect(log).not.toContain('doubletap');
});

// A finger that strays to 350 and comes back gets a new `tapstart`, but no `taphold`, however long
// it then rests.
test.each<[path: Point[], events: string]>([
  [[middle], 'tapstart taphold tap singletap'],
  [[middle, [350, 125], middle], 'tapstart tapcancel tapstart tap singletap'],
])('a finger held after %j', async (path, events) => {
  record('region');
  // Each point is one step with one finger. Without an empty step at the end the finger stays down
  // while the clock is moved on.
  await touch(...path.map((point) => [point]));
  vi.advanceTimersByTime(1000);
  // This comes to `[middle], []`: the finger is at the middle once more and is then lifted.
  await touch(path.map(() => middle).slice(0, 1), []);
  expect(log.join(' ')).toBe(events);
});

test('a stopped tap stays with the control that it hit', async () => {
  const inner = document.createElement('button');
  inner.textContent = 'A button as large as its control';
  control.append(inner);
  control.addEventListener('singletap', () => log.push('outside'));
  // Only `tap` is stopped, yet the `singletap` of the same touch doesn't reach the control either.
  inner.addEventListener('tap', (event) => event.stopPropagation());
  await swipe(middle);
  expect(log).toEqual([]);
});

test('whoever takes a drag over gets all of it, and no tap or click comes of it', async () => {
  const link = document.createElement('a');
  link.href = '#followed';
  link.textContent = 'A link as large as its control';
  control.append(link);
  record('region', ['dragstart', 'drag', 'dragend']);
  control.addEventListener('dragstart', (event) => event.preventDefault());
  // The first move is 6 px, past the threshold of 5, so it is the `dragstart`. A region tap would
  // survive all 10 px of this path; its `tapcancel` comes from the drag being taken over.
  await swipe([110, 105], [116, 105], [118, 105], [120, 105]);
  expect(log.join(' ')).toBe('tapstart dragstart tapcancel drag drag dragend');
  expect(location.hash).toBe('');
});

// A drag that is taken captures the pointer, so the touch outlives its row and ends with a lifted
// finger. Otherwise the browser breaks it off after the first `drag`, and the tap, still alive
// until then, is cancelled between `fingerup` and `dragend`.
test.each([
  [true, 'tapstart dragstart tapcancel drag drag fingerup dragend'],
  [false, 'tapstart dragstart drag fingerup tapcancel dragend'],
])('a row is drawn anew under a finger that somebody follows (%s)', async (isFollowed, events) => {
  const row = document.createElement('p');
  row.textContent = 'Row';
  control.append(row);
  record('', ['dragstart', 'drag', 'dragend', 'fingerup']);
  control.addEventListener('dragstart', (event) => isFollowed && event.preventDefault());
  // The row leaves the page here. Later events go to the nearest ancestor from the start of the
  // touch that is still connected, which is the control.
  control.addEventListener('drag', () => control.replaceChildren('Other rows'));
  await swipe([105, 125], [111, 125], [112, 125], [113, 125]);
  await until(() => expect(log.join(' ')).toBe(events));
});

// Exactly 20 px are enough. The second path passes that at 171 and goes on without a second swipe.
// The third is 15 px down and 2 px sideways at first, which rules a swipe out for the rest of the
// touch.
test.each<[path: Point[], direction: string | undefined]>([
  [[middle, [130, 125]], 'left'],
  [[middle, [160, 127], [171, 130], [190, 130]], 'right'],
  [[middle, [152, 140], [190, 140]], undefined],
])('a swipe along %j goes %s', async (path, direction) => {
  control.addEventListener('swipe', (event) => log.push(String(event.direction)));
  await swipe(...path);
  expect(log).toEqual(direction ? [direction] : []);
});

test('two fingers pinch, and the one that stays drags on from where it is', async () => {
  control.addEventListener('pinchstart', (event) => event.preventDefault());
  for (const name of ['pinchstart', 'pinch', 'pinchend'] as const)
    control.addEventListener(name, (event) => log.push(`${name} ${Math.round(event.distance)}`));
  for (const name of ['tap', 'drag', 'dragend'] as const)
    control.addEventListener(name, (event) => log.push(`${name} ${Math.round(event.deltaX)}`));
  // Each entry is one step and lists all fingers then on the page, so a finger that is no longer
  // listed has been lifted.
  await touch(
    [[110, 125]],
    [
      [110, 125],
      [150, 125],
    ],
    [
      [110, 125],
      [190, 125],
    ],
    [[110, 125]],
    [[120, 125]],
    [[130, 125]],
    [],
  );
  // The distances are 150 - 110 and 190 - 110. The finger that stays starts again at 110: the step
  // to 120 is a `dragstart`, which isn't logged, and 130 gives the 20. No tap comes of it, as the
  // pinch has cancelled both.
  expect(log).toEqual(['pinchstart 40', 'pinch 80', 'pinchend 80', 'drag 20', 'dragend 20']);
});

test('after all gestures were cancelled, the finger counts for nothing until it is lifted', async () => {
  record('', ['dragend', 'fingerup']);
  control.addEventListener('drag', () => cancelGestures());
  // The drag begins at 156 and is cancelled at 157. The later moves and the lifting add nothing,
  // so `fingerup` is heard once, from the cancelling.
  await swipe(middle, [156, 125], [157, 125], [158, 125], middle);
  expect(log.join(' ')).toBe('tapstart fingerup tapcancel dragend');
});

test('a finger slides over controls and taps the one on which it is lifted', async () => {
  const sheet = place(0, 300, 300, 200);
  for (const name of ['first', 'second', 'third']) {
    const row = document.createElement('button');
    row.textContent = name;
    Object.assign(row.style, { display: 'block', width: '300px', height: '50px' });
    row.addEventListener('tapstartmove', () => log.push(`+${name}`));
    row.addEventListener('tapcancelmove', () => log.push(`-${name}`));
    row.addEventListener('tapmove', () => log.push(name));
    sheet.append(row);
  }
  slideBetween(sheet, 'button', new AbortController().signal);
  // The rows begin at 300, 350 and 400. The step from 370 to 380 stays in the second and changes
  // nothing; 470 is below all rows, so none is pressed until the finger comes back to the third.
  await swipe([100, 320], [100, 370], [100, 380], [100, 470], [100, 420]);
  expect(log).toEqual(['+first', '-first', '+second', '-second', '+third', 'third']);
});

test.each(['{Enter}', ' '])('the key "%s" taps our controls and the browser\'s own, once', async (key) => {
  const button = document.createElement('button');
  document.body.append(button);
  for (const el of [control, button]) {
    el.addEventListener('tap', (event) => log.push(`${el.tagName} ${event.keyboard}`));
    el.focus();
    await userEvent.keyboard(key);
  }
  // The browser makes a click of its own from these keys on a real button, which must not count as
  // a second tap.
  expect(log).toEqual(['DIV true', 'BUTTON true']);
});

test('with the mouse, a control is tapped, a field keeps its text selection, and a drag follows no link', async () => {
  const field = document.createElement('input');
  field.value = 'Some text in a field';
  const link = document.createElement('a');
  link.href = '#followed';
  link.textContent = 'A link';
  control.append(link);
  document.body.append(field);
  record('');
  field.addEventListener('dragstart', () => log.push('drag in a field'));
  link.addEventListener('dragstart', (event) => event.preventDefault());

  await userEvent.click(control, { position: { x: 90, y: 40 } });
  expect(log.join(' ')).toBe(TAP);
  // The 78 px would be a drag anywhere else; in a field the mouse selects text instead.
  await userEvent.dragAndDrop(field, field, { sourcePosition: { x: 2, y: 8 }, targetPosition: { x: 80, y: 8 } });
  expect(field.selectionEnd! - field.selectionStart!).toBeGreaterThan(3);
  await userEvent.dragAndDrop(link, link, { sourcePosition: { x: 2, y: 8 }, targetPosition: { x: 20, y: 8 } });
  expect(location.hash).toBe('');
  expect(log).not.toContain('drag in a field');
});

test("a touch whose end got lost doesn't spoil the next one", async () => {
  const link = document.createElement('a');
  link.href = '#followed';
  link.textContent = 'A link';
  control.append(link);
  record('');
  // What asks the user something, or takes the finger over, keeps the end from the page.
  window.addEventListener('pointerup', (event) => event.stopImmediatePropagation(), { capture: true, once: true });
  // The window comes before the document in the capture phase, so the first `pointerup` never gets
  // to the gestures; the listener is gone for the second round.
  for (let count = 0; count < 2; count++) {
    await swipe([105, 110]);
    await until(() => expect(location.hash).toBe('#followed'));
    // Without this the second round would pass on the hash of the first.
    location.hash = '';
  }
  // The first touch stays open until the next finger comes down, which cancels it and then begins
  // its own tap. The click of that second tap has to be let through again after the cancelling.
  expect(log.join(' ')).toBe(`tapstart tapcancel ${TAP}`);
});

test.each(['', 'kv-button'])(
  'what a tap leads back to has no frame, also after something was typed: "%s"',
  async (cls) => {
    control.className = cls;
    control.tabIndex = 0;
    // Whether focus set by a script shows a frame is decided by the browser when it is set, so the
    // control has to lose it and get it again for each answer.
    const getFrame = (): string => {
      control.blur();
      control.focus();
      return getComputedStyle(control).outlineStyle;
    };
    // The key makes the frame appear first; otherwise its absence after the tap would prove
    // nothing.
    await userEvent.keyboard('a');
    expect(getFrame()).toBe('solid');
    await swipe(middle);
    expect(getFrame()).toBe('none');
  },
);
