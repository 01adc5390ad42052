import { type Code, sameCode } from '../base/code.ts';
import { App } from '../core/app.ts';
import { StoreLocalStorage } from '../core/storage.ts';

const KEY = 'vexa.com.app.unsentTrips';

/** A trip that its driver has ended, while the service doesn't know that yet. */
export interface UnsentTrip {
  userCode?: Code;
  itemCode: Code;
  movementCode?: Code;
  /** Kilometres */
  distance: string;
  /** Where it went since the service heard of it last, as requests tell it. */
  points: object[];
  /** The service knows of its end, though not of all points. */
  isEnded?: boolean;
  /** Its driver doesn't want to keep it: only its end is told, so that it doesn't run on for the others. */
  isDropped?: boolean;
}

function read(): UnsentTrip[] {
  const stored = StoreLocalStorage.getItem<UnsentTrip[]>(KEY);
  return Array.isArray(stored) ? stored : [];
}

/** Answers whether the device has room for it. */
function write(trips: UnsentTrip[]): boolean {
  let isWritten = true;
  if (trips.length > 0) StoreLocalStorage.setItem(KEY, trips, (written) => (isWritten = written));
  else StoreLocalStorage.removeItem(KEY);
  return isWritten;
}

const isOwn = ({ userCode }: UnsentTrip): boolean => sameCode(userCode, App.config.myUserCode);

/** Ended trips that the device keeps until the service has them. Each user sees only his own. */
export const unsentTrips = {
  getAll: (): UnsentTrip[] => read().filter(isOwn),

  /** How far it was counts more than where it went, which may be longer than what the device can keep. */
  add(trip: UnsentTrip): void {
    const own = { ...trip, userCode: App.config.myUserCode };
    if (!write([...read(), own])) write([...read(), { ...own, points: [] }]);
  },

  /** Takes what the service knows now; a trip that it knows whole needs no keeping any more. */
  confirm(movementCode: Code | undefined, known: Partial<Pick<UnsentTrip, 'points' | 'isEnded'>>): void {
    const trips = read().map((trip) => (sameCode(trip.movementCode, movementCode) ? { ...trip, ...known } : trip));
    write(trips.filter(({ isEnded, points }) => !isEnded || points.length > 0));
  },

  /** The user doesn't want his any more. */
  clear(): void {
    write(read().filter((trip) => !isOwn(trip)));
  },
};
