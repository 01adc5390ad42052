/*
 * Follows the texts through log-in, reload and log-out, with the browser's localStorage standing
 * between the steps. AppRes isn't reset between tests, so each one first sets the page's own
 * language.
 */
import { beforeEach, expect, test } from 'vitest';
import { borrowLanguage, giveLanguageBack, loadLang, setAppLanguage } from './language.ts';
import type { LanguageCode } from './protocol.ts';
import { StoreLocalStorage } from './storage.ts';
import { AppRes } from './texts.ts';

const texts = (langCode: LanguageCode, version = '1') => ({ lang: {}, langCode, version });

beforeEach(() => localStorage.clear());

test("the page speaks its own language again after somebody else's, also when it was loaded meanwhile", () => {
  setAppLanguage(texts(3));
  borrowLanguage(texts(2));
  loadLang();
  borrowLanguage(texts(2, '2'));
  // A second foreign language must not overwrite the remembered 3 with 2.
  borrowLanguage(texts(4));
  giveLanguageBack();
  loadLang();
  expect(AppRes.langCode).toBe(3);

  // New texts of the same language are its own.
  borrowLanguage(texts(3, '2'));
  giveLanguageBack();
  expect(AppRes.langVersion).toBe('2');
});

test('whoever logs in for once leaves the page in the language of him who stays logged in', () => {
  setAppLanguage(texts(3));
  // With another user's key on the device, 2 is used but not stored, so the log-out finds 3 again.
  StoreLocalStorage.setItem('vexa.com.app.aid', 'of somebody else');
  borrowLanguage(texts(2));
  expect(AppRes.langCode).toBe(2);
  giveLanguageBack();
  expect(AppRes.langCode).toBe(3);
});
