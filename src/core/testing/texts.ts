import table from '../../../service/texts/texts.tsv?raw';
import type { LanguageCode } from '../protocol.ts';
import { AppRes } from '../texts.ts';

const [, ...rows] = table.split(/\r?\n/).map((row) => row.split('\t'));

/** For tests that are about whole sentences: the texts as the service delivers them, 1 English, 2 German. */
export function loadTexts(langCode: LanguageCode = 1): void {
  const lang = Object.fromEntries(rows.map((row) => [row[0], row[langCode + 1] ?? '']));
  AppRes.load({ lang, langCode, version: '1' });
}
