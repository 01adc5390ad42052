import { dispatch, register } from '../../base/registry.ts';
import { App, type AppStatus } from '../../core/app.ts';
import type { TestAnswer } from '../../core/protocol.ts';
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

/** The map is there for users when they lose their connection; visitors don't need it. */
function preload(status: AppStatus): void {
  if (status === 2) setTimeout(loadMapProvider, PRELOAD_DELAY);
}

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
   * Loads the map where it is missing; the callback hears whether it can be used. Without one nobody waits for it, and
   * it comes later on.
   */
  loadMaps(callback?: (available: boolean) => void): void {
    if (callback) loadMapProvider().then(callback);
    else preload(App.config.appStatus);
  },

  getMyPosition(options?: MyPositionOptions): void {
    getMyPosition(options);
  },

  refreshMyPosition,

  /** For developers: where the service takes the user to be by his internet address, or false. */
  getLocationFromIP(callback: (answer: TestAnswer | false) => void): void {
    dispatch({
      controller: 'controllerApp',
      action: 'send',
      url: 'test',
      params: { action: 'ip' },
      requestCnt: false,
      callbackFunction: (answer) => callback(answer.success ? (answer as TestAnswer) : false),
    });
  },
};

App.addListener('AppStatusChanged', preload);
register('MapHelper', MapHelper);
