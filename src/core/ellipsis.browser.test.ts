/*
 * Measures real layout: the host has to be in the document, as the functions decide by scroll and
 * client sizes. Each test gets a new host, and show fills it with the whole text again.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { doEllipsis, doEllipsisInline, getFullHeight } from './ellipsis.ts';

let host: HTMLElement;
beforeEach(() => {
  host = document.createElement('div');
  document.body.append(host);
});
afterEach(() => host.remove());

const long = 'The <b>quick brown fox</b> jumps over the lazy dog and runs away from it';
const show = (style: Partial<CSSStyleDeclaration>): HTMLElement => {
  host.innerHTML = long;
  Object.assign(host.style, { font: '16px/20px monospace', width: '200px', overflow: 'hidden', ...style });
  return host;
};

test('is cut between words, its formatting kept', () => {
  // Lines are 20px high, so 40px holds two. With half of the 16px font allowed on top, a text fits
  // below 48px; a third line would reach 60px.
  doEllipsis(show({ height: '40px' }));
  expect(host.innerHTML).toMatch(/^The <b>quick brown fox<\/b> \w+( \w+)*\.\.\.$/);
  expect(host.scrollHeight).toBeLessThan(50);
});

test('is cut anywhere in a line', () => {
  doEllipsisInline(show({ height: '20px', whiteSpace: 'nowrap' }));
  expect(host.textContent).toMatch(/^The quick brow?n?.*\.\.\.$/);
  expect(host.scrollWidth).toBeLessThanOrEqual(200);
});

test('is left alone where it fits, and its whole height is known', () => {
  const { height } = show({ height: '' }).getBoundingClientRect();
  doEllipsis(host);
  expect(host.innerHTML).toBe(long);
  show({ height: '20px' });
  // The precision of -1 allows a difference below 5px.
  expect(getFullHeight(host)).toBeCloseTo(height, -1);
  expect(host.style.height).toBe('20px');
});
