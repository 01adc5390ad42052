/** Day and month of one digit, and a year whose end isn't a day or a month. */
const SAMPLE = Date.UTC(2035, 2, 4, 5, 6);

const LETTERS: Partial<Record<Intl.DateTimeFormatPartTypes, string>> = { day: 'd', month: 'M', year: 'y', minute: 'm' };

/** How a language writes a short date and time: "d.M.yy, H:mm", "M/d/yy, h:mm a". Fails for a tag that is none. */
export function getLocalePattern(language: string): string {
  const date = new Intl.DateTimeFormat(language, { dateStyle: 'short', timeZone: 'UTC' });
  const time = new Intl.DateTimeFormat(language, { timeStyle: 'short', timeZone: 'UTC' });
  return `${toPattern(date)}, ${toPattern(time)}`;
}

function toPattern(format: Intl.DateTimeFormat): string {
  const hour = format.resolvedOptions().hour12 ? 'h' : 'H';
  const parts = format.formatToParts(SAMPLE);
  // "35. 3. 4.", "4.03.35 г."
  if (parts.at(-1)?.type === 'literal') parts.pop();
  const pieces = parts.map(({ type, value }) => {
    if (type === 'hour') return hour.repeat(value.length);
    if (type === 'dayPeriod') return 'a';
    if (LETTERS[type]) return LETTERS[type].repeat(value.length);
    // "05 h 06"
    if (/^\s*\p{L}+\s*$/u.test(value)) return ':';
    // Marks for the direction of writing say nothing in a pattern.
    return value.replace(/\p{Cf}/gu, '').replace(/\s/g, ' ');
  });
  return pieces.join('').trim();
}
