import { type Code, sameCode } from '../../base/code.ts';
import { App } from '../../core/app.ts';
import { StoreLocalStorage } from '../../core/storage.ts';
import type { Track, TripPoint } from './track.ts';

const KEY = 'vexa.com.app.itemTracking';

type StoredTrack = Pick<Track, 'distance' | 'movementCode' | 'startIndex'>;

/** What the device keeps of running trips, so that they go on after the client was closed. */
interface StoredRun {
  /** Whose trips they are: somebody else may log in next. */
  userCode?: Code;
  trackHistory: TripPoint[];
  /** By the codes of their items. */
  tracks: Record<string, StoredTrack>;
}

/** Each user finds only his own. */
export function readStoredRun(): StoredRun | undefined {
  const stored = StoreLocalStorage.getItem<Partial<StoredRun>>(KEY);
  const { userCode, trackHistory, tracks } = typeof stored === 'object' ? stored : {};
  if (!Array.isArray(trackHistory) || typeof tracks !== 'object' || !tracks) return undefined;
  if (userCode !== undefined && !sameCode(userCode, App.config.myUserCode)) return undefined;
  return { trackHistory, tracks };
}

export function storeRun({ trackHistory, tracks }: { trackHistory: TripPoint[]; tracks: readonly Track[] }): void {
  const entries = tracks.map(({ itemCode, distance, movementCode, startIndex }) => {
    return [itemCode, { distance, movementCode, startIndex }];
  });
  StoreLocalStorage.setItem(KEY, {
    userCode: App.config.myUserCode,
    trackHistory,
    tracks: Object.fromEntries(entries),
  });
}

export function removeStoredRun(): void {
  if (readStoredRun()) StoreLocalStorage.removeItem(KEY);
}
