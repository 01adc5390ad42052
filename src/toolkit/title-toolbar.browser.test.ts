/*
 * Drives a title bar on a real page through a reconnection, and measures where its title ends up
 * between the buttons. Time is faked, so the two-second delay passes only when a test advances it.
 * Each test gets a fresh `bar`; one that needs another destroys it and assigns the new one, which
 * the cleanup then destroys.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { Component } from '../base/component.ts';
import { markup } from '../base/markup.ts';
import { App } from '../core/app.ts';
import { AppRes } from '../core/texts.ts';
import { createBarButton } from './bar-button.ts';
import { Toolbar } from './title-toolbar.ts';

let bar: Toolbar;
const title = (): string[] =>
  [...bar.el.querySelectorAll('.titleComponent > *')].map((line) => line.textContent.trim());

function connect(): void {
  // Set before the event, because the bar works out the rest of its delay from this start time
  // while the event fires.
  App.config.resuming = Date.now();
  App.fireEvent('initializeServer');
}

function endConnecting(): void {
  // Cleared first: restoring the title goes through `setTitle`, which would start waiting again if
  // this were still set.
  App.config.resuming = false;
  App.fireEvent('initializeServerDone', true, 'resume');
}

beforeEach(() => {
  vi.useFakeTimers();
  AppRes.load({ lang: { connecting: 'Connecting' }, langCode: 1, version: '1' });
  bar = Toolbar.create({ titleTop: '<b>Van</b>', titleBottom: 'Costs' }).render(document.body);
});

afterEach(() => {
  // `App.config` outlives the bar, so a start time left behind would reach the next test.
  endConnecting();
  bar.destroy();
  vi.useRealTimers();
});

it('says that the client is connecting when that takes two seconds, and then shows what was set meanwhile', () => {
  connect();
  vi.advanceTimersByTime(1999);
  expect(title()).toEqual(['<b>Van</b>', 'Costs']);
  vi.advanceTimersByTime(1);
  // The lines are reversed here: the message replaces the top one and stands second.
  expect(title()).toEqual(['Costs', 'Connecting...']);
  bar.setTitle({ bottom: 'Balance' });
  expect(title()).toEqual(['Costs', 'Connecting...']);
  endConnecting();
  expect(title()).toEqual(['<b>Van</b>', 'Balance']);
  bar.setTitle({ bottom: 'Notes' });
  expect(title()).toEqual(['<b>Van</b>', 'Notes']);
});

it('says nothing of a short interruption, and leaves a title alone that was given as markup', () => {
  connect();
  vi.advanceTimersByTime(1000);
  endConnecting();
  // Runs past the moment when the pending timer fires, which must then change nothing.
  vi.advanceTimersByTime(5000);
  expect(title()).toEqual(['<b>Van</b>', 'Costs']);
  connect();
  vi.advanceTimersByTime(2000);
  bar.setTitle(markup`<i>Van</i>`);
  endConnecting();
  expect(title()).toEqual(['Van']);
});

it('a bar that is made while the client is connecting says so in time', () => {
  // 1500 of the 2000 ms are already over, so 500 remain. No event follows; the bar has to notice
  // this by itself.
  App.config.resuming = Date.now() - 1500;
  bar.destroy();
  bar = Toolbar.create({ titleBottom: 'Costs' }).render(document.body);
  vi.advanceTimersByTime(500);
  expect(title()).toEqual(['Costs', 'Connecting...']);
});

it.each([
  [320, 'A'],
  [320, 'A title that is far too long for the narrow bar of a small phone'],
  [1024, 'A'],
])('keeps the title in the middle of %i pixels as long as there is room: %s', (width, titleBottom) => {
  bar.destroy();
  const buttons = (count: number): Component[] =>
    Array.from({ length: count }, (_, index) => createBarButton('', `Button ${index}`, () => {}));
  // Unequal sides: centring the title merely between the buttons would miss the middle of the bar.
  bar = Toolbar.create({ titleBottom, left: buttons(1), right: buttons(3) });
  bar.setWidth(width);
  bar.render(document.body);
  const middle = (el: Element): number => {
    const { left, right } = el.getBoundingClientRect();
    return (left + right) / 2;
  };
  const [left, text, right] = ['.toolbarLeft', '.titleComponent', '.toolbarRight'].map(
    (part) => bar.el.querySelector(part) as HTMLElement,
  );
  const hasRoom = titleBottom.length === 1;
  if (hasRoom) expect(middle(text!)).toBeCloseTo(middle(bar.el), 0);
  const edges = [left!.lastElementChild!, text!, right!.firstElementChild!].map((el) => el.getBoundingClientRect());
  expect(edges[0]!.right).toBeLessThanOrEqual(edges[1]!.left + 0.5);
  expect(edges[1]!.right).toBeLessThanOrEqual(edges[2]!.left + 0.5);
});
