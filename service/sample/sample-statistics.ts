/*
 * Works out the sample item's statistics from the same lists that its user sees, so that figures
 * and entries agree. The lists carry their times as text, which is read back into seconds and then
 * written for the zone asked for, or for a booking's own zone. Nothing is stored or changed.
 */
import { type CountedCost, type ItemStatistics, SAMPLE_ITEM_CODE } from '../../src/core/protocol.ts';
import type { User } from '../accounts.ts';
import { Refused } from '../calls.ts';
import { DAY, seconds } from '../database.ts';
import { writeLocalTime } from '../local-times.ts';
import { serverTime } from '../times.ts';
import { drawBookings, drawCosts, drawMessages } from './sample-lists.ts';
import { samplePeople } from './sample-people.ts';

/** The figures of the sample item, for those who try it out. */
export function countSample(user: User, zone: string): ItemStatistics {
  // There are figures only between accepting and dropping, as with the lists themselves.
  if (user.sampleAcceptedRev === null || user.sampleDroppedRev !== null) throw new Refused();
  // "2024-03-15 12:30:00 UTC", with or without its last parts.
  const read = (time: string): number => Date.parse(`${time.slice(0, 16).replace(' ', 'T')}Z`) / 1000;
  const dayOf = (time: string): string => writeLocalTime(read(time), zone).slice(0, 10);
  // Leaves out the trip to come, which begins in three days.
  const bookings = drawBookings(user).filter(({ fromDate }) => read(fromDate) <= seconds());
  const costs = drawCosts(SAMPLE_ITEM_CODE, user);
  // Sorted here because the Set below keeps this order. In the sample's own zone the entries fall
  // on the days -9, -4, -2, -2 and -1, which gives the values 1, 1, 2 and 1.
  const days = [...drawMessages(user), ...bookings, ...costs].map(({ createTime }) => dayOf(createTime)).sort();
  // At least ten days ago, even for an account made today: the bookings were made nine days ago
  // and can't be older than their item.
  return {
    itemCreateTime: serverTime(Math.min(user.joinTime, seconds() - 10 * DAY)),
    itemUsers: [...samplePeople, user].map(({ userCode, name }) => ({ userCode, name, hasData: true })),
    itemActivity: [...new Set(days)].map((date) => ({ date, value: days.filter((day) => day === date).length })),
    itemBookings: bookings.map(({ userCode, fromDate, toDate, timezone }) => ({
      userCode,
      fromDate: writeLocalTime(read(fromDate), timezone),
      toDate: writeLocalTime(read(toDate), timezone),
    })),
    itemTotalCosts: costs.map(({ userCode, valuta, value, savings, split }): CountedCost => {
      return { userCode, date: dayOf(valuta), value, savings, split };
    }),
    itemTotalFutureCosts: [],
  };
}
