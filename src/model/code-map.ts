/**
 * An empty object for values by code. Engines take codes for places in a list and set aside room for all numbers up
 * to the highest one, which is thousands of bytes for three members; an object that once had a huge key keeps room
 * for what it holds.
 */
export function makeCodeMap<T>(): Record<string, T> {
  const map: Record<string, T | undefined> = { [HUGE_KEY]: undefined };
  delete map[HUGE_KEY];
  return map as Record<string, T>;
}

/** The highest number that counts as a place in a list. */
const HUGE_KEY = 2 ** 32 - 2;
