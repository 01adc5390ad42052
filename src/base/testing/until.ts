import { vi } from 'vitest';

/** For tests: waits until the check no longer throws, long enough for a busy machine. */
export function until<T>(check: () => T | Promise<T>): Promise<T> {
  return vi.waitFor(check, { timeout: 10_000, interval: 20 });
}
