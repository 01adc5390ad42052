import { AppRes } from '../../core/texts.ts';

const EURO = '43';
const DOLLAR = '145';

/** People who speak German or French pay in euros here, all others in dollars. */
export function getCurrency(): string {
  return AppRes.langCode === 2 || AppRes.langCode === 3 ? EURO : DOLLAR;
}

/** Miles in English, else kilometres. */
export function getDistanceUnit(): string {
  return AppRes.langCode === 1 ? '1' : '0';
}

/** The user's own patterns; in other languages those of the device. */
export function getDatePatterns(): { formatDate?: string; formatTime?: string } {
  return AppRes.langCode === 1 ? { formatDate: 'M/d/yy', formatTime: 'h:mm a' } : {};
}
