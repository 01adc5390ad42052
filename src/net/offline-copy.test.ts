/*
 * Checks what `OfflineCopy` leaves in local storage after a start and some updates. Before each
 * test the storage is replaced by an empty one in memory, and a new copy is made and disabled, so
 * a test that wants something kept has to set the switches itself.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { registerFake } from '../base/testing/registry-fake.ts';
import { App, page } from '../core/app.ts';
import { setLocalConfig } from '../core/local-config.ts';
import type { SyncEnvelope } from '../core/protocol.ts';
import { StoreLocalStorage } from '../core/storage.ts';
import { MemoryStorage } from '../core/testing/memory-storage.ts';
import { OfflineCopy, type StartAnswer } from './offline-copy.ts';

const KEY = 'vexa.com.app.offlineStore';
const start = {
  success: true,
  config: { lang: {}, codes: {}, config: { tracking: true } },
} as never as StartAnswer;
const update = (count: number, force = false): SyncEnvelope => ({ force, data: [{ code: 4, object: [count] }] });

let copy: OfflineCopy;

beforeEach(() => {
  vi.stubGlobal('localStorage', new MemoryStorage());
  registerFake('viewport', { getProgressHandler: () => undefined });
  App.config.aid = 'credential';
  copy = new OfflineCopy();
  copy.disable();
});

it('keeps nothing after a start, and lets nobody wait', () => {
  const callback = vi.fn();
  copy.init(start);
  copy.addUpdate(update(1), callback);
  // The callback is checked without waiting, so it has to be called, once and with false, before
  // `addUpdate` returns.
  expect(callback.mock.calls).toEqual([[false]]);
  expect(localStorage.length).toBe(0);
});

it('keeps for a developer what has come since the last whole tree', () => {
  setLocalConfig('vexa', { dev: true });
  page.config.offlineStore = true;
  copy.init(start);
  const marker = { type: 'badges', itemCode: 5 } as const;
  for (const data of [update(1), update(2, true), marker]) copy.addUpdate(data);
  // The forced second update replaces the first, and the marker, which is no envelope, is added
  // behind it. Of the start, `success` and `lang` are left out.
  expect(StoreLocalStorage.getItem(KEY)).toEqual({
    init: { config: { codes: {}, config: { tracking: true } } },
    updates: [update(2, true), marker],
  });
});
