/*
 * Hands configurations to initMandant and reads the outcome from MandantConfig. Both it and
 * App.config are shared by the tests, so they are set back before each one, while the calls within
 * a test build on each other.
 */
import { beforeEach, expect, test } from 'vitest';
import { App } from './app.ts';
import { initMandant, MandantConfig } from './tenant.ts';

beforeEach(() => {
  // At 0, initMandant would ignore a configuration whose isKorvalta is true.
  App.config.appStatus = 2;
  App.config.autoLoginExternal = false;
  MandantConfig.reset();
});

/**
 * Its settings are taken over, but initMandant returns before it looks at a tenant's code or loads
 * resources.
 */
const own = { isKorvalta: true };

test('without a tenant everything is at its default', () => {
  const value = MandantConfig.getConfigValue.bind(MandantConfig);
  expect([value('logo'), value('viewItemImageOffset'), value('hasCosts'), value('newItemList')]).toEqual([
    0,
    'center',
    1,
    [],
  ]);
  expect(value('hasCosts', true)).toBeNull();
});

test('a value of a tenant counts as set when it is something', () => {
  initMandant({ ...own, hasCosts: 0, isAnonymized: '1', mandantAdmins: '7,9', unknown: 1 });
  const both = (name: 'hasCosts' | 'isAnonymized'): unknown[] => [
    MandantConfig.getConfigValue(name),
    MandantConfig.getConfigValue(name, true),
  ];
  // The given 0 takes effect, but 0 and '0' leave isDefault as it was, so onlyIfSet answers null.
  expect(both('hasCosts')).toEqual([0, null]);
  expect(both('isAnonymized')).toEqual([1, 1]);
  expect(MandantConfig.getConfigValue('mandantAdmins')).toEqual(['7', '9']);

  initMandant(own);
  expect(both('hasCosts')).toEqual([1, null]);
  // The value is back at its default, but initConfig doesn't set isDefault to true again, so
  // onlyIfSet now answers 0 and not null.
  expect(both('isAnonymized')).toEqual([0, 0]);
});

test('a setting that another one switches off answers 0', () => {
  initMandant({ ...own, hasBookings: 0, canBookingBeChanged: 1 });
  // getConfigValue follows the dependency and gets the 0 of hasBookings. getConfig without its
  // second argument gives the setting's own 1.
  expect(MandantConfig.getConfigValue('canBookingBeChanged')).toBe(0);
  expect(MandantConfig.getConfig('canBookingBeChanged')?.value).toBe(1);
});

test('after a log-out the next user has all features, with or without a tenant', () => {
  initMandant({ ...own, isAnonymized: 1 });
  for (const next of [undefined, '0', own]) {
    // Empties the settings, so each name answers null. The next initMandant builds them anew,
    // which also forgets that isAnonymized had been set.
    MandantConfig.removeAll();
    expect(MandantConfig.getConfigValue('hasLogout')).toBeNull();
    initMandant(next);
    expect(MandantConfig.getConfigValue('hasLogout')).toBe(1);
    expect(MandantConfig.getConfigValue('isAnonymized', true)).toBeNull();
  }
});

test('a user configuration without a tenant changes nothing', () => {
  initMandant({ ...own, hasNotes: 0 });
  initMandant(undefined);
  expect(MandantConfig.getConfigValue('hasNotes')).toBe(0);
});

test("before the log-in the service's own configuration is ignored, so that the page's tenant stays", () => {
  initMandant({ ...own, hasNotes: 0 });
  App.config.appStatus = 0;
  initMandant(own);
  expect(MandantConfig.getConfigValue('hasNotes')).toBe(0);
});

test('who was logged in from outside has no log-out', () => {
  App.config.autoLoginExternal = true;
  initMandant(own);
  expect(MandantConfig.getConfigValue('hasLogout')).toBe(0);
});

test("a tenant's code that is no number names no folder", () => {
  // Number() makes NaN of all three, so initMandant stops before it builds a folder. The undefined
  // code is still a named member, so it is converted too and doesn't fall back to -1.
  for (const mandantCode of ['7/../../upload', '//evil.example/', undefined]) {
    initMandant({ isKorvalta: false, mandantCode: mandantCode as never, css: true, js: true });
    expect(App.config.resourcePathMandant).toBe('res/');
  }
});
