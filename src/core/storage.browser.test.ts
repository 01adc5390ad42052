/*
 * Sends a large value through the worker and back, and compares the size and content of what is
 * stored.
 */
import { expect, test } from 'vitest';
import { StoreLocalStorage } from './storage.ts';

test('the worker compresses a trip, and it comes back whole', async () => {
  const key = 'vexa.com.app.itemTracking';
  const trip = { name: 'Zürich 🚗', tracks: Array.from({ length: 2000 }, (_, index) => [51.5 + index / 1000, -0.12]) };
  const written = await new Promise((resolve) => {
    StoreLocalStorage.setItem(key, trip, resolve);
    // Compression by the page would have stored the value by now, so null shows that the worker
    // has it.
    expect(localStorage.getItem(key)).toBeNull();
  });
  expect(written).toBe(true);
  expect(localStorage.getItem(key)?.length).toBeLessThan(JSON.stringify(trip).length / 2);
  expect(StoreLocalStorage.getItem(key)).toEqual(trip);
  StoreLocalStorage.removeItem(key);
});
