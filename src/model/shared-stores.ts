import type { Store } from '../base/store.ts';

const shared = new Set<Store>();

/** A store that lives as long as the page: screens fill it and show it, and a log-out empties it. */
export function shareStore<S extends Store>(store: S): S {
  shared.add(store);
  return store;
}

/** Nothing of one user is left for the next. */
export function emptySharedStores(): void {
  for (const store of shared) store.removeAll();
}
