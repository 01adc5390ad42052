/*
 * Shows the home list as a screen and reads back what stands on it: the words of a chosen period
 * and the time beside a row. Both tests hold the clock at a fixed moment, then fill the shared
 * TreeStore and register a fake menuToolbar before the screen is shown.
 */
import { afterEach, expect, test } from 'vitest';
import '../net/tree.ts';
import { holdClock } from '../base/clock.ts';
import { Component } from '../base/component.ts';
import { lookup } from '../base/registry.ts';
import { registerFake } from '../base/testing/registry-fake.ts';
import { App } from '../core/app.ts';
import { Item } from '../model/item.ts';
import { Messages } from '../model/messages.ts';
import { showScreen } from '../toolkit/testing/screen.ts';
import { PanelItems } from './home-list.ts';

afterEach(() => {
  holdClock();
  lookup('TreeStore').clearAppData();
});

test('a search for a few hours names their day once: the field is narrow', () => {
  // Months count from 0, so this is noon on 11 June, and the 12th reads as Tomorrow.
  holdClock(new Date(2026, 5, 11, 12));
  lookup('TreeStore').addItem(new Item({ itemCode: 10, name: 'Van' }));
  registerFake('menuToolbar', { create: () => Component.create({}) });
  const home = showScreen(PanelItems);
  const search = (day: number): string | undefined => {
    home.filterDate({ fromDate: new Date(2026, 5, 12, 9), toDate: new Date(2026, 5, day, 17) });
    return home.viewConfig.searchValue;
  };
  expect([search(12), search(13)]).toEqual(['Tomorrow, 09:00 - 17:00', 'Tomorrow, 09:00 - 13.6 17:00']);
});

test('after midnight, what was written today was written yesterday', () => {
  holdClock(new Date(2026, 5, 11, 23, 59));
  const item = new Item({ itemCode: 10, name: 'Van', invitation_accepted: true, request_accepted: true });
  item.setConfig('isApproved', 1, true);
  lookup('TreeStore').addItem(item);
  const createTime = new Date(2026, 5, 11, 8);
  new Messages({ itemCode: 10, messages: [{ chatCode: 1, fromUserCode: 2, text: 'Hello', createTime }] });
  registerFake('menuToolbar', { create: () => Component.create({}) });
  const { el } = showScreen(PanelItems);
  const time = (): string => el.querySelector('.ux-standard-list-time')?.textContent?.trim() ?? '';
  expect(time()).toBe('08:00');
  holdClock(new Date(2026, 5, 12));
  // The clock has moved one minute, from 23:59 to midnight. The event is the tick on which the
  // panel refreshes its rows, so the same message is dated anew.
  App.fireEvent('AppMinutesTicker');
  expect(time()).toBe('Yesterday');
});
