import { type Code, sameCode } from '../../base/code.ts';
import { lookup } from '../../base/registry.ts';
import { App } from '../../core/app.ts';
import { logError } from '../../core/log.ts';
import { unsentTrips } from '../../net/unsent-trips.ts';
import type { TripRun } from './trip-run.ts';

/**
 * The service may have trips of this user that nothing here knows of. Only it can tell whether another device records
 * them; otherwise it ends them, and says so.
 */
export function dropLostTrips(run: TripRun, itemCodes: readonly Code[]): void {
  const items = itemCodes.flatMap((itemCode) => lookup('TreeStore').getItem(itemCode) ?? []);
  const lost = items.filter(({ itemCode, tracking }) => {
    const isLate = unsentTrips.getAll().some((trip) => sameCode(trip.movementCode, tracking.movementCode));
    return tracking.isActive(App.config.myUserCode) && !isLate && !run.tracks.has(String(itemCode));
  });
  if (lost.length === 0) return;
  logError(`ItemTracking :: Lost trackings found for items: ${lost.map(({ itemCode }) => itemCode)}`);
  for (const { itemCode, tracking } of lost) {
    lookup('TreeStore').synchronize({
      url: 'itemMovementData',
      params: { action: 'finishTracking', itemCode, movementCode: tracking.movementCode, save: false },
      backgroundRequest: true,
    });
  }
}
