/*
 * Tells the story of one item over more than a year, with moments written as [day, hour] and
 * negative days for the past. A loop walks from the first stay to shortly before today, taking the
 * guests from one table and, after every second stay, a purchase from the other. Each stay begins
 * where the one before it and its pause have ended, so a changed number moves all that follows.
 */
import type { User } from '../accounts.ts';
import type { Database } from '../database.ts';
import { addGroup, addToGroup } from '../items/groups.ts';
import type { Household } from './household.ts';
import { Story } from './story.ts';

const FLAT = 5;
const EURO = 43;
const MONTHLY = 1;
/**
 * Days since the flat was added. It has to stay below the 385 days since the household joined in
 * seed-demo.ts.
 */
const HISTORY = 380;

/** Who comes for how many nights, and how many days the flat then stays empty. Twice it tells a year. */
const STAYS: [guest: 'mia' | 'anna' | 'ben', nights: number, pause: number, info: string][] = [
  ['mia', 2, 6, 'A long weekend'],
  ['anna', 7, 4, 'A week with my parents'],
  ['ben', 3, 11, 'Surfing'],
  ['mia', 5, 3, 'Time to write'],
  ['anna', 2, 9, 'My birthday'],
  ['ben', 2, 5, 'Painting the kitchen'],
  ['mia', 9, 2, 'Holidays'],
  ['ben', 4, 13, 'With friends'],
  ['anna', 3, 8, 'Long walks'],
  ['mia', 2, 16, 'Only sleep'],
  ['anna', 10, 3, 'Holidays'],
  ['ben', 1, 12, 'Reading the meters'],
  ['mia', 4, 7, 'With my sister'],
  ['ben', 7, 5, 'Holidays'],
];

/**
 * Half as many as the stays, so both tables start over together: stay 14 brings the wood for the
 * stove again, as stay 0 did.
 */
const PURCHASES: [buyer: 'mia' | 'anna' | 'ben', value: number, info: string][] = [
  ['ben', 64.5, 'Wood for the stove'],
  ['anna', 129, 'Two new blankets'],
  ['mia', 38.2, 'Paint and brushes'],
  ['anna', 215.4, 'Repair of the boiler'],
  ['ben', 89.9, 'Garden chairs'],
  ['mia', 52.75, 'Dishes'],
  ['ben', 148, 'The plumber'],
];

/** A flat by the sea that has been used for more than a year, so that its statistics have much to show. */
export function tellHolidayFlat(db: Database, household: Household): void {
  const { mia, anna, ben, pictures } = household;
  const flat = new Story(db, [-HISTORY, 10], anna, {
    name: 'Holiday flat',
    info: 'Two rooms by the sea, ten minutes from the station. Bring your own sheets.',
    picture: pictures['holiday-flat'],
    settings: { category: FLAT, valueCurrency: EURO, hasPricePer: 0, hasBookings: 1, hasCosts: 1 },
  });
  flat.join([-HISTORY, 12], mia, ben);
  flat.pay([-HISTORY + 1, 9], anna, 84, 'Heating and water', { interval: MONTHLY, savings: 1 });
  flat.pay([-HISTORY + 2, 9], mia, 79.5, 'Electricity and internet', { interval: MONTHLY, savings: 1 });
  let day = -HISTORY + 5;
  let free = 4;
  for (let stay = 0; ; stay++) {
    const [guest, nights, pause, info] = STAYS[stay % STAYS.length]!;
    const end = day + nights;
    // The only way out of the loop. The last stay ends on day -4 at the latest, so that its
    // purchase on the day after is in the past, too.
    if (end > -4) break;
    const user: User = household[guest];
    // Everything is told in its order: the purchases after the last stay come first.
    flat.book([day - Math.min(4, free - 1), 19], user, [day, 15], [end, 11], info);
    flat.pay([end, 12], user, 25 + 4 * nights, 'Cleaning', { savings: 1 });
    if (stay % 2 === 0) {
      const [buyer, value, thing] = PURCHASES[(stay / 2) % PURCHASES.length]!;
      flat.pay([end + 1, 17], household[buyer], value, thing, { savings: 1 });
    }
    day = end + pause;
    // Keeps the next booking behind the last purchase. After a pause of 2 days it is made min(4,
    // 1) = 1 day ahead: on the day of that purchase, but at 19 instead of 17 o'clock.
    free = pause;
  }
  flat.read();
  const userCodes = [mia, anna, ben].map(({ userCode }) => userCode);
  const form = { name: 'Key holders', description: 'Everybody who can open the holiday flat', admin: 0, isPublic: 0 };
  addToGroup(db, addGroup(db, anna.userCode, form), { users: userCodes, items: [flat.itemCode] });
}
