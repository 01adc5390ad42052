import { register } from '../../base/registry.ts';
import { App } from '../../core/app.ts';
import { loadMapProvider } from './map-provider.ts';
import { getMyPosition, type MyPositionOptions, refreshMyPosition } from './my-position.ts';
import { simulatedWalk } from './simulated-walk.ts';

declare module '../../base/registry.ts' {
  interface Controllers {
    MapHelper: typeof MapHelper;
  }
}

/** Lets the first screen come first. */
const PRELOAD_DELAY = 5000;

/** Maps and positions for code that stands below them, or that must not load them at the start. */
const MapHelper = {
  /** For developers: simulated positions wander. */
  get randomMovement(): boolean {
    return simulatedWalk.randomMovement;
  },
  set randomMovement(wanders: boolean) {
    simulatedWalk.randomMovement = wanders;
  },

  /**
   * Loads the map where it is missing; the callback hears whether it can be used. Without one nobody waits for it: then
   * it is fetched later on, for those who have logged in, so that it is there when the connection isn't.
   */
  loadMaps(callback?: (available: boolean) => void): void {
    if (callback) loadMapProvider().then(callback);
    else if (App.config.appStatus === 2) setTimeout(loadMapProvider, PRELOAD_DELAY);
  },

  getMyPosition(options?: MyPositionOptions): void {
    getMyPosition(options);
  },

  refreshMyPosition,
};

register('MapHelper', MapHelper);
