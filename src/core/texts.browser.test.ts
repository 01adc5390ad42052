/*
 * Checks that `textMarkup` cleans a table entry before filling it, so that an escaped value never
 * meets the parser.
 */
import { expect, test } from 'vitest';
import { AppRes, textMarkup } from './texts.ts';

test("the table's formatting is kept, its scripts are not, and values stay text", () => {
  const lang = { note: '<span class="anim">{0}</span><script>alert(1)</script><br>' };
  AppRes.load({ lang, langCode: 1, version: '1' });
  expect(textMarkup('note', ['<b>']).html).toBe('<span class="anim">&lt;b&gt;</span><br>');
});
