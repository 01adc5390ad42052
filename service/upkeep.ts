import { catchUp } from './items/due.ts';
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
  catchUp(db, attempt);
  attempt(() => hideSilentTrips(db));
  attempt(() => tidyUp(service));
  attempt(() => removeDiscardedPictures(service));
}

function attempt(task: () => void): void {
  try {
    task();
  } catch (error) {
    console.error('Upkeep:', error);
  }
}

function removeDiscardedPictures({ db, pictures }: Service): void {
  const sql = 'SELECT kind, reference FROM discardedPictures';
  const discarded = db.all<{ kind: PictureKind; reference: string }>(sql);
  if (discarded.length > 0) db.run('DELETE FROM discardedPictures');
  for (const { kind, reference } of discarded) pictures.remove(kind, reference);
}
