/*
 * Loads the map's code and its two views once, and keeps the provider for those who ask for it
 * later without waiting.
 */
import { preloadViews } from '../../base/views.ts';
import { App } from '../../core/app.ts';
import { logError } from '../../core/log.ts';
import type { MapProvider } from './interactive-map.ts';

let provider: MapProvider | undefined;
let loading: Promise<boolean> | undefined;

export function getMapProvider(): MapProvider | undefined {
  return provider;
}

/** Answers whether there are maps now. What was loaded once works without a connection, too. */
export function loadMapProvider(): Promise<boolean> {
  loading ??= load();
  return loading;
}

async function load(): Promise<boolean> {
  try {
    const [{ createLeafletMap }] = await Promise.all([
      import('./leaflet-map.ts'),
      preloadViews(['panelSheetMap', 'panelPopupMap']),
    ]);
    provider = createLeafletMap;
  } catch (error) {
    // Forgets the failed attempt, so that the next call loads again; otherwise its `false` would
    // be the answer for good.
    loading = undefined;
    logError('The map could not be loaded', String(error));
    return false;
  }
  // Comes after the provider is set, so listeners can already get it.
  App.fireEvent('googleInitialized');
  return true;
}
