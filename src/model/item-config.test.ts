/*
 * Exercises the settings collection: conversion to each setting's kind, tracking of changes
 * against the value from before, and settings that depend on others. Silent writes set the
 * baseline, and writes without that flag count as changes until the baseline is back.
 */
import { expect, test } from 'vitest';
import { ItemConfig } from './item-config.ts';

const read = (config: ItemConfig, name: string): unknown => config.getConfig(name)?.data.value;

test('reads what the service and the forms set, each setting in its kind', () => {
  const config = new ItemConfig();
  expect(config.hasConfigChanges()).toBe(false);
  expect(config.getAllConfig()).toMatchObject({
    hasNotes: 1,
    valueCurrency: -1,
    wishPrice: 100,
    checkList: 0,
    itemTags: [],
  });
  // A bool is off only for what loosely equals 0, so the text 'false' gives 1, while null falls
  // back to 0.
  for (const [name, value, expected] of [
    ['hasBookings', '1', 1],
    ['hasNotes', '0', 0],
    ['isLocked', 'false', 1],
    ['hasCostsAll', null, 0],
    ['valuePricePerHour', '2.5', 2.5],
    ['valuePricePerReceiver', '4,7', ['4', '7']],
    ['itemLocation', [52.5, 13.4], [52.5, 13.4]],
    ['itemTags', '', []],
  ] as const) {
    config.setConfig(name, value, true);
    expect(read(config, name), name).toEqual(expected);
  }
  expect(config.getChangedConfig()).toBeUndefined();
});

test('knows what was changed, until the old value is back', () => {
  const config = new ItemConfig();
  config.setConfig('itemAdmins', [3, 5], true);
  config.setConfig('hasBookings', 1);
  config.setConfig('itemAdmins', [5]);
  config.setConfig('nonsense', 1);
  expect(config.getChangedConfig()).toEqual({ hasBookings: 1, itemAdmins: [5] });
  // The old value stays the first one, [3, 5], over several writes. Text and number match as
  // codes, so only 7 is new and only 3 is gone.
  config.setConfig('itemAdmins', ['5', 7]);
  expect(config.getListChanges('itemAdmins')).toEqual({ added: [7], removed: [3] });
  config.setConfig('itemAdmins', [5]);
  expect(config.clone().hasConfigChanges()).toBe(false);
  expect(read(config.clone(), 'itemAdmins')).toEqual([5]);
  config.setConfig('hasBookings', false);
  config.setConfig('itemAdmins', ['5', '3']);
  expect(config.hasConfigChanges()).toBe(false);
});

test('a setting is off while the one that it depends on is', () => {
  const config = new ItemConfig();
  config.setConfig('hasBookingCosts', 1, true);
  expect(config.getConfig('hasBookingCosts', 'name', true)?.data).toMatchObject({ name: 'hasCosts', value: 0 });
  config.setConfig('hasCosts', 1, true);
  expect(config.getConfig('hasBookingCosts', 'name', true)?.data.name).toBe('hasBookingCosts');
  expect(config.getConfig('wishPrice', 'name', true)?.data.value).toBe(100);
  // Both prices are still 0, so hasPricePer goes from its initial 1 to 0, and as an ordinary, not
  // silent, change.
  config.initConfig();
  expect(config.getChangedConfig()).toEqual({ hasPricePer: 0 });
});
