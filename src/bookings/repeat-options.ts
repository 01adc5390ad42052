import { addDays } from '../core/dates.ts';
import { text } from '../core/texts.ts';
import { DAILY, WEEKLY } from '../model/repeat-rule.ts';

export type RepeatOption = { value: number; text: string };

/** How a booking can repeat: it has to be over before it comes again. */
export function getRepeatOptions(from: Date, to: Date): RepeatOption[] {
  const values = [0];
  if (to <= addDays(from, 1)) values.push(DAILY);
  if (to <= addDays(from, 7)) values.push(WEEKLY);
  return values.map((value) => ({ value, text: text(`item.costs.form.interval.${value}.label`) }));
}
