import { sameCode } from '../base/code.ts';
import type { BookingData } from '../model/booking.ts';

/** Stands as the user of a row that is free time, and never of a stored booking. */
export const FREE = '-1';

export function isFreeTime({ userCode }: Partial<BookingData>): boolean {
  return sameCode(userCode, FREE);
}
