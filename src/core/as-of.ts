import { holdClock } from '../base/clock.ts';

export { now } from '../base/clock.ts';

/** Works something out as it was at a time, in milliseconds. Nothing else runs meanwhile. */
export function asOf<Result>(time: number, work: () => Result): Result {
  holdClock(time);
  try {
    return work();
  } finally {
    holdClock();
  }
}
