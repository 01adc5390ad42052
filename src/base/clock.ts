/** The one source of the time, so that a test can hold it. */
let read = (): number => Date.now();

/** Milliseconds since 1970. */
export function now(): number {
  return read();
}

export function today(): Date {
  return new Date(read());
}

/** Holds the clock at a moment, or lets it run again. */
export function holdClock(time?: Date | number): void {
  if (time === undefined) {
    read = () => Date.now();
  } else {
    const held = Number(time);
    read = () => held;
  }
}

/** Milliseconds. A day in which the clock changes is longer or shorter. */
export const MINUTE = 60_000;
export const HOUR = 60 * MINUTE;
export const DAY = 24 * HOUR;
