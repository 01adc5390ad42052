import { type Code, sameCode } from '../../base/code.ts';
import { dispatch, lookup } from '../../base/registry.ts';
import { App } from '../../core/app.ts';
import { logError } from '../../core/log.ts';
import { unsentTrips } from '../../net/unsent-trips.ts';
import type { TripRun } from './trip-run.ts';

/**
 * The service may have trips of this user that nothing here knows of. It ends them, unless another device records them.
 */
export function dropLostTrips(run: TripRun, itemCodes: readonly Code[]): void {
  const items = itemCodes.flatMap((itemCode) => lookup('TreeStore').getItem(itemCode) ?? []);
  const lost = items.filter(({ itemCode, tracking }) => {
    const isLate = unsentTrips.getAll().some((trip) => sameCode(trip.movementCode, tracking.movementCode));
    return tracking.isActive(App.config.myUserCode) && !isLate && !run.tracks.has(String(itemCode));
  });
  if (lost.length === 0) return;
  logError(`ItemTracking :: Lost trackings found for items: ${lost.map(({ itemCode }) => itemCode)}`);
  for (const item of lost) {
    dispatch({
      controller: 'controllerApp',
      action: 'send',
      url: 'itemMovementData',
      params: {
        action: 'finishTracking',
        itemCode: item.itemCode,
        movementCode: item.tracking.movementCode,
        save: false,
      },
      backgroundRequest: true,
    });
    item.stopTracking();
  }
}
