import { HOUR, now } from '../../base/clock.ts';
import { formatDate } from '../../core/dates.ts';

/**
 * The day some hours ago, or with a negative number some hours ahead. What happens in the demonstration has a fixed
 * time of day and a day that moves on with the present.
 */
export function getDate(hours: number, pattern = 'Y-m-d'): string {
  return formatDate(new Date(now() - hours * HOUR), pattern);
}
