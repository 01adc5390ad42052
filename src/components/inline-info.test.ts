/*
 * Checks what InlineInfo's markup reads like: each row of the table gives options and the text
 * they must come to. The markup is reduced to plain text with each icon as its classes in
 * brackets, so that order and hard spaces can be compared.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { App } from '../core/app.ts';
import { AppRes } from '../core/texts.ts';
import { InlineInfo, type InlineInfoOptions } from './inline-info.ts';

beforeEach(() => {
  // Months count from 0, so this is the 12th of June, the day of the date row; that makes it
  // "Today".
  vi.useFakeTimers({ now: new Date(2026, 5, 12, 9) });
  AppRes.load({ lang: { today: 'Today' }, langCode: 1, version: '1' });
  App.config.formatTime = 'H:i';
});
afterEach(() => vi.useRealTimers());

/**
 * Icons must be replaced before the other tags go, or they would vanish too.
 */
const textOf = (options: InlineInfoOptions): string =>
  String(InlineInfo.getMarkup(options))
    .replace(/<span class="icon ([\w ]+)"[^>]*><\/span>/g, '[$1]')
    .replace(/<[^>]+>/g, '');

test.each<[InlineInfoOptions, string]>([
  [{ type: 'money', value: 1234.5 }, '[iconMoney]\u00a01,234.50'],
  [{ type: 'money', value: '12 of 20', format: false }, '[iconMoney]\u00a012 of 20'],
  [{ type: 'balance', value: -20 }, '20.00\u00a0[negative small valueArrow]'],
  [{ type: 'balance', value: -0.001 }, '0.00\u00a0[positive small valueArrow]'],
  [{ type: 'balance', value: 20 }, '20.00\u00a0[positive small valueArrow]'],
  [{ type: 'date', value: new Date(2026, 5, 12, 18) }, 'Today | 18:00'],
  [{ type: 'people', value: 3, afterText: '<b>', nbsp: true }, '\u00a0[iconPeople]\u00a03&lt;b&gt;'],
  [{ type: 'people', value: '0', hideOnNull: true }, ''],
  [{ type: 'people', value: 0, hideValueOnNull: true }, '[iconPeople]'],
  [{ type: 'savings', value: -1, hideOnMinus: true }, ''],
])('%o reads "%s"', (options, written) => {
  expect(textOf(options)).toBe(written);
});
