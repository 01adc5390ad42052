/*
 * Runs the map of days in a browser, with the slider moved by key and by finger, and checks the
 * text of what opens above a marker. In the first test a fake stands in for the controller that
 * shows views, so the test holds the screen and can read its pins. Each thumb that is let go calls
 * `getMarkers`, whose places then replace the pins.
 */
import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { Component } from '../../base/component.ts';
import { middle, swipe } from '../../base/testing/finger.ts';
import { registerFake } from '../../base/testing/registry-fake.ts';
import { until } from '../../base/testing/until.ts';
import { Position } from '../../model/location.ts';
import { showScreen } from '../../toolkit/testing/screen.ts';
import { createPlaceInfo, showDayRangeMap } from './day-range-map.ts';
import { MapSheet } from './map-screens.ts';
import type { PlaceMarker } from './places-map.ts';

const place = (label: string): PlaceMarker => ({
  position: new Position(47.3, 8.5),
  info: { label, create: () => Component.create() },
});

test('a thumb that is let go replaces the markers by those of the chosen days', async () => {
  const now = new Date(2027, 4, 20, 9);
  // Only `Date` is faked: timers go on running for whatever waits.
  vi.useFakeTimers({ now, toFake: ['Date'] });
  let screen!: MapSheet;
  registerFake('controllerViews', {
    showView: ({ config, onViewActivated }) => {
      const { viewConfig } = config as { viewConfig: object };
      screen = showScreen(MapSheet, viewConfig);
      onViewActivated?.(screen);
    },
  });
  const getMarkers = vi.fn(() => [place('Some')]);
  const firstDay = new Date(2027, 4, 16, 10);
  const map = showDayRangeMap({ firstDay, markers: [place('One'), place('Two')], getMarkers });
  const pins = (): (string | null)[] => [...screen.el.querySelectorAll('.mapPin')].map((el) => el.ariaLabel);
  await until(() => expect(pins()).toEqual(['One', 'Two']));
  const [left, right] = screen.el.querySelectorAll<HTMLElement>('.x-thumb');
  left!.focus();
  await userEvent.keyboard('{ArrowRight}');
  // At the time of day of the first one, so the last day is the one that has begun by tomorrow's midnight.
  expect(getMarkers).toHaveBeenLastCalledWith(new Date(2027, 4, 17, 10), new Date(2027, 4, 20, 10));
  expect(pins()).toEqual(['Some']);
  // Both thumbs end on 17 May, so the range is one day and the same date comes twice.
  await swipe(middle(right!), middle(left!));
  expect(getMarkers).toHaveBeenLastCalledWith(new Date(2027, 4, 17, 10), new Date(2027, 4, 17, 10));
  // This goes past the slider: the open screen gets its markers without a call of `getMarkers`.
  map.setMarkers([]);
  expect(pins()).toEqual([]);
  vi.useRealTimers();
});

test('what is known of a place is text, and what leads on is a link', async () => {
  const open = vi.fn();
  const { label, create } = createPlaceInfo([
    { label: 'Name', value: '<i>Mia</i>' },
    { label: 'User', value: 42, open },
  ]);
  expect(label).toBe('Name: <i>Mia</i>, User: 42');
  const info = create();
  info.render(document.body);
  expect(info.el.textContent).toBe('InfoName: <i>Mia</i>User: 42');
  // Only a line with `open` gets a span, so the first one is that of User.
  await userEvent.click(info.el.querySelector('span')!);
  await until(() => expect(open).toHaveBeenCalledOnce());
  info.destroy();
});
