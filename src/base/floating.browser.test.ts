/*
 * Drives floating components with fingers and keys on a real page and judges them by what can be
 * measured there: rectangles, computed levels, the focused element and the hash of the address. A
 * fixed link stands on the page for every test; it serves as the target to point at and as a trap,
 * since a click that gets through to it changes the hash. What `create` makes is collected in
 * `shown`, from which the teardown destroys it before the page is emptied.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { Component, type Config } from './component.ts';
import { middle, swipe, touch } from './testing/finger.ts';
import { until } from './testing/until.ts';

const shown: Component[] = [];
let target: HTMLElement;

beforeEach(() => {
  target = document.createElement('a');
  Object.assign(target.style, { position: 'fixed', width: '60px', height: '40px', background: '#ccc' });
  target.setAttribute('href', '#followed');
  document.body.append(target);
});

afterEach(() => {
  // Splicing empties the shared list while it hands the components over, so none is destroyed
  // again after a later test.
  for (const component of shown.splice(0)) component.destroy();
  document.body.replaceChildren();
  // A hash left behind would look like a followed link in the next test.
  location.hash = '';
});

function create(config: Config<Component> = {}): Component {
  const component = Component.create({ floating: true, hidden: true, width: 200, height: 80, html: 'Hint', ...config });
  shown.push(component);
  return component;
}

const box = (el: Element): DOMRect => el.getBoundingClientRect();
/**
 * A level of `auto` becomes NaN, for which no comparison holds, so a missing level fails the test.
 */
const level = (el: Element | null): number => Number(getComputedStyle(el as Element).zIndex);

test.each([
  ['left', 'top', false],
  ['right', 'top', false],
  ['left', 'bottom', false],
  ['right', 'bottom', false],
  ['left', 'bottom', true],
  ['right', 'top', true],
])('beside a target at the %s %s (sideways: %s), it stays on the page and points at it', (x, y, sideways) => {
  // At 5 px the target is nearer to the border than the 8 px that a panel keeps. With the target
  // at the left, its middle is at 35, a centred panel of 200 px would begin at -65, so it is moved
  // to 8 and its arrow stands 27 px along the edge.
  Object.assign(target.style, { [x]: '5px', [y]: '5px' });
  const { el } = create({ width: sideways ? 100 : 200 }).showBy(target, false, sideways);
  const [panel, goal] = [box(el), box(target)];
  const [tipX, tipY] = middle(el.querySelector('.anchor') as Element);
  const [goalX, goalY] = middle(target);
  expect(Math.min(panel.left, panel.top, innerWidth - panel.right, innerHeight - panel.bottom)).toBeGreaterThanOrEqual(
    0,
  );
  expect(Math.abs(sideways ? tipY - goalY : tipX - goalX)).toBeLessThan(1);
  // The tip has to lie on one of the two edges across the way to the target; which one depends on
  // where there was room.
  const ways = sideways ? [panel.left - tipX, panel.right - tipX] : [panel.top - tipY, panel.bottom - tipY];
  expect(Math.min(...ways.map(Math.abs))).toBeLessThan(1);
  const isApart = sideways
    ? panel.left >= goal.right || panel.right <= goal.left
    : panel.top >= goal.bottom || panel.bottom <= goal.top;
  expect(isApart).toBe(true);
});

test('what is shown in a moment has its size and is out of sight, and what is shown already stays in sight', () => {
  const panel = create({ hidden: false });
  panel.prepareShow();
  expect(box(panel.el)).toMatchObject({ width: 200, height: 80 });
  expect(box(panel.el).right).toBeLessThanOrEqual(0);
  panel.show(false).prepareShow();
  expect(box(panel.el).left).toBeGreaterThanOrEqual(0);
});

test.each([
  ['a modal one', { modal: true }, ''],
  ['one that keeps the tap for itself', { stopMaskTapEvent: true }, ''],
  ['any other', {}, '#followed'],
])('a tap beside %s hides it; what is tapped there: "%o"', async (_name, config, hash) => {
  // The caller's settings come last, so each case can add to these or replace them.
  const panel = create({ hideOnMaskTap: true, x: 0, y: 200, ...config });
  panel.show();
  await swipe(middle(panel.el));
  expect(panel.hidden).toBe(false);
  await swipe(middle(target));
  expect(panel.hidden).toBe(true);
  // A click that got through has until the next frame to change the hash, so an empty one isn't
  // just read too early.
  await new Promise(requestAnimationFrame);
  expect(location.hash).toBe(hash);
});

test('a finger that rests until the mask has gone touches nothing below it', async () => {
  create({ modal: true, hideOnMaskTap: true, x: 0, y: 200 }).show();
  const mask = document.querySelector('.x-mask') as Element;
  await until(() => expect(mask.className).toContain('fadeInLoading'));
  // No empty step follows, so the finger stays down until the call with `[]` below.
  await touch([middle(target)]);
  await until(() => expect(mask.isConnected).toBe(false));
  await touch([]);
  await new Promise(requestAnimationFrame);
  expect(location.hash).toBe('');
});

test('the one mask of the page lies below the topmost modal component', async () => {
  const [first, second] = [create({ modal: true }), create({ modal: true })];
  first.show();
  second.show();
  const mask = (): Element | null => document.querySelector('.x-mask');
  expect(document.querySelectorAll('.x-mask')).toHaveLength(1);
  // The levels 2 and 4 leave one free between them: the mask takes the level of the topmost modal
  // component less one.
  expect([level(mask()) > level(first.el), level(mask()) < level(second.el)]).toEqual([true, true]);
  second.hide();
  expect(level(mask())).toBeLessThan(level(first.el));
  first.hide();
  await until(() => expect(mask()).toBeNull());
});

test('the Tab key stays in what lies over the page, whatever can’t be reached there or has just gone', async () => {
  const { el } = create({ modal: true }).show();
  // Only the first button and the field are stops for the Tab key: a negative `tabindex` and
  // `inert` rule out the other two.
  el.innerHTML = '<button>First</button><input><button tabindex="-1">Clear</button><p inert><button>Later</button></p>';
  const [first, input] = el.querySelectorAll<HTMLElement>('button, input');
  await userEvent.tab();
  expect(document.activeElement).toBe(first);
  // The first of these goes on to the field; after it no stop follows, so the second wraps round.
  await userEvent.tab();
  await userEvent.tab();
  expect(document.activeElement).toBe(first);
  // The focus falls back to the body, which counts as the topmost dialog itself, so Tab goes to
  // the first stop that is left.
  first!.remove();
  await userEvent.tab();
  expect(document.activeElement).toBe(input);
});
