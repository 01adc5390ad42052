/*
 * Builds the options for the language, date and time fields of the settings. Each format has two
 * notations: the value is the pattern that is stored, while the text is today's date or the
 * current time, written by formatDate from a pattern of its own.
 */
import { now } from '../base/clock.ts';
import { AppCodes } from '../core/codes.ts';
import { formatDate } from '../core/dates.ts';
import { text } from '../core/texts.ts';

export function getLanguageOptions() {
  return AppCodes.getLanguageCodes().map((value) => ({ value, text: text(`app.profile.language.${value}`) }));
}

/** Patterns as the service keeps them, each shown by an example. Without one, the device decides. */
export function getDateFormatOptions() {
  const today = new Date(now());
  return [
    { value: '', text: 'Auto' },
    { value: 'dd.MM.yy', text: `${formatDate(today, 'd.m.y')} (d.m.y)` },
    { value: 'dd/MM/yy', text: `${formatDate(today, 'd/m/y')} (d/m/y)` },
    { value: 'M/d/yy', text: `${formatDate(today, 'm/d/y')} (m/d/y)` },
  ];
}

/**
 * The empty value of Auto reaches changeFormat as an empty string, which clears the stored
 * pattern.
 */
export function getTimeFormatOptions() {
  const today = new Date(now());
  return [
    { value: '', text: 'Auto' },
    { value: 'HH:mm', text: formatDate(today, 'H:i') },
    { value: 'h:mm a', text: formatDate(today, 'g:i A') },
  ];
}
