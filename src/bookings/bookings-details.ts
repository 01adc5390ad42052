/*
 * Sorts an item's bookings of one period into three groups by a text key. Each refresh takes the
 * period's bookings as rows, writes a `sorter` into every one and lets the base class order by it.
 * The group heading is read back from the same key, so the key has to be written before a heading
 * is asked for.
 */
import { now } from '../base/clock.ts';
import { formatDate, SERVER_FORMAT } from '../core/dates.ts';
import { text } from '../core/texts.ts';
import { ModelShares } from '../model/booking.ts';
import type { Item } from '../model/item.ts';
import { StorePeriodical } from '../model/paged-store.ts';
import { shareStore } from '../model/shared-stores.ts';

const GROUPS: Record<string, string> = { '00': 'now', '10': 'future', '20': 'past' };

/** All bookings of a balance period: what runs now, then what comes, then what is over, the newest first. */
class BookingsDetailsStore extends StorePeriodical<ModelShares, Item> {
  override model = ModelShares;
  override refreshListeners = ['UpdatedBookings', 'Destroy'];
  override sorters = [{ property: 'sorter' }];

  override getDataFromItem(item: Item | undefined, periodStart?: Date): readonly ModelShares[] {
    const bookings = item?.getBookingsPerPersonAsObject().getPeriod(periodStart)?.bookings ?? [];
    return bookings.map((booking) => booking.copy());
  }

  override initSorter(): void {
    for (const { data } of this.rawData) data.sorter = getSorter(data.fromDate as Date, data.toDate as Date);
    super.initSorter();
  }

  override getGroupString({ data }: ModelShares): string {
    return text(`item.booking.${GROUPS[data.sorter.slice(0, 2)]}.bookings`);
  }
}

function getSorter(from: Date, to: Date): string {
  // Keys are compared as text, so the age in a past key is padded: unpadded, three days
  // (259200000) would come before twenty hours (72000000).
  const time = now();
  if (Number(from) > time) return `10_${formatDate(from, SERVER_FORMAT)}`;
  if (Number(to) > time) return `00_${formatDate(from, SERVER_FORMAT)}`;
  return `20_${String(time - Number(from)).padStart(15, '0')}`;
}

export const BookingsDetails = shareStore(new BookingsDetailsStore());
