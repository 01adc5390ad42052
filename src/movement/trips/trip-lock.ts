/** Held while a tab records trips, so that the other tabs of this browser leave them alone. */
const NAME = 'vexa.com.app.itemTracking';

let release = (): void => {};

export function lockTrips(): void {
  release();
  const end = new Promise<void>((resolve) => {
    release = resolve;
  });
  navigator.locks?.request(NAME, { mode: 'shared' }, () => end).catch(() => {});
}

export function unlockTrips(): void {
  release();
}

/** Runs the callback unless a tab records trips. Where browsers have no locks, nobody knows. */
export function unlessLocked(callback: () => void): void {
  if (!navigator.locks) {
    callback();
    return;
  }
  const isHeld = navigator.locks.query().then(({ held = [] }) => held.some(({ name }) => name === NAME));
  isHeld.catch(() => false).then((isRecording) => isRecording || callback());
}
