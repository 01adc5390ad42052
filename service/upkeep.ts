import { closeFinishedBookings } from './items/booking-terms.ts';
import { executeDueCosts } from './items/recurring-costs.ts';
import { hideSilentTrips } from './items/trips.ts';
import type { PictureKind } from './pictures.ts';
import type { Service } from './service.ts';
import { tidyUp } from './tidy.ts';

/**
 * What happens by itself at some time: it's made up for as soon as somebody asks for anything. A record that can't be
 * dealt with must not keep everybody from working.
 */
export function keepUp(service: Service): void {
  const { db } = service;
  const tasks = [
    () => executeDueCosts(db),
    () => closeFinishedBookings(db),
    () => hideSilentTrips(db),
    () => tidyUp(service),
    () => removeDiscardedPictures(service),
  ];
  for (const task of tasks) {
    try {
      task();
    } catch (error) {
      console.error('Upkeep:', error);
    }
  }
}

function removeDiscardedPictures({ db, pictures }: Service): void {
  const sql = 'SELECT kind, reference FROM discardedPictures';
  const discarded = db.all<{ kind: PictureKind; reference: string }>(sql);
  if (discarded.length > 0) db.run('DELETE FROM discardedPictures');
  for (const { kind, reference } of discarded) pictures.remove(kind, reference);
}
