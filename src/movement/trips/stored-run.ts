import { StoreLocalStorage } from '../../core/storage.ts';
import type { Track, TripPoint } from './track.ts';

const KEY = 'vexa.com.app.itemTracking';

type StoredTrack = Pick<Track, 'distance' | 'movementCode' | 'startIndex'>;

/** What the device keeps of running trips, so that they go on after the client was closed. */
interface StoredRun {
  trackHistory: TripPoint[];
  /** By the codes of their items. */
  tracks: Record<string, StoredTrack>;
}

export function readStoredRun(): StoredRun | undefined {
  const stored = StoreLocalStorage.getItem<Partial<StoredRun>>(KEY);
  const { trackHistory, tracks } = typeof stored === 'object' ? stored : {};
  if (!Array.isArray(trackHistory) || typeof tracks !== 'object' || !tracks) return undefined;
  return { trackHistory, tracks };
}

export function storeRun({ trackHistory, tracks }: { trackHistory: TripPoint[]; tracks: readonly Track[] }): void {
  const entries = tracks.map(({ itemCode, distance, movementCode, startIndex }) => {
    return [itemCode, { distance, movementCode, startIndex }];
  });
  StoreLocalStorage.setItem(KEY, { trackHistory, tracks: Object.fromEntries(entries) });
}

export function removeStoredRun(): void {
  StoreLocalStorage.removeItem(KEY);
}
