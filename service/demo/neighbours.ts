/*
 * Tells what people outside the household offer or look for nearby. Most of it is done by creating
 * a Story with its settings: only the drill gets a second member. The accounts themselves are
 * created by seed-demo.ts, which takes names and places from here and hands the finished users
 * back in.
 */
import type { User } from '../accounts.ts';
import type { Database } from '../database.ts';
import { Story } from './story.ts';

/** Strangers who live near the household: what they offer, and what one of them would like to share. */

export const neighbours = {
  noor: { name: 'Noor Rahimi', email: 'noor@example.org', place: [52.378, 9.719] },
  tom: { name: 'Tom Weber', email: 'tom.weber@example.org', place: [52.3689, 9.7585] },
  yuki: { name: 'Yuki Tanaka', email: 'yuki@example.org', place: [52.3901, 9.7452] },
};

const THINGS = 4;
const SPORTS = 6;
const ROOM = 7;
const EURO = 43;
/** Kilometres around them in which they can be found. */
const NEAR = 10;
/**
 * For the wish, which is to be found from farther away than the things on offer.
 */
const FAR = 100;

/**
 * Spread first into the settings of an offer, so that what is written after it wins: the board
 * games set hasPricePer back to 0 and cost nothing.
 */
const OFFERED = { valueCurrency: EURO, hasPricePer: 1, hasBookings: 1, hasLocation: 1, isPublic: NEAR };

/**
 * Also the list from which seed-demo.ts keeps the pictures. The one of the tools serves Omar's
 * workshop as well.
 */
export const neighbourPictures = ['tools', 'games', 'tent', 'camera', 'studio'] as const;

export function tellNeighbours(
  db: Database,
  { noor, tom, yuki }: Record<keyof typeof neighbours, User>,
  pictures: Record<(typeof neighbourPictures)[number], string>,
): void {
  // Priced by the hour although it is booked by the day: 0.25 makes 6 for 24 hours, and the tent's
  // 0.5 makes 12.
  const drill = new Story(db, [-30, 18], noor, {
    name: 'Cordless drill',
    info: 'With two batteries and a box of bits. Ring the bell at the blue door.',
    picture: pictures.tools,
    settings: { ...OFFERED, category: THINGS, isBooking24h: 1, valuePricePerHour: 0.25, itemLocation: [52.378, 9.719] },
  });
  drill.join([-29, 9], tom);
  new Story(db, [-21, 19], tom, {
    name: 'Board games',
    info: 'Thirty of them, for two to eight players.',
    picture: pictures.games,
    settings: { ...OFFERED, category: THINGS, hasPricePer: 0, itemLocation: [52.3689, 9.7585] },
  });
  new Story(db, [-17, 12], tom, {
    name: 'Family tent',
    info: 'Room for five, and it stands in ten minutes.',
    picture: pictures.tent,
    settings: {
      ...OFFERED,
      category: SPORTS,
      isBooking24h: 1,
      valuePricePerHour: 0.5,
      itemLocation: [52.3692, 9.7571],
    },
  });
  new Story(db, [-12, 20], yuki, {
    name: 'Camera with two lenses',
    info: 'Good in the dark, too.',
    picture: pictures.camera,
    settings: { ...OFFERED, category: THINGS, valuePricePerHour: 3, itemLocation: [52.3901, 9.7452] },
  });
  // Doesn't build on OFFERED, as a wish has no bookings and no price per hour. It states what it
  // wants instead: a price and a number of persons.
  new Story(db, [-6, 18], yuki, {
    name: 'Music studio',
    info: 'A room where we can be loud. Who shares it with me?',
    picture: pictures.studio,
    settings: {
      category: ROOM,
      isWish: 1,
      wishPrice: 12_000,
      wishPersons: 6,
      valueCurrency: EURO,
      hasPricePer: 0,
      hasCosts: 1,
      hasLocation: 1,
      isPublic: FAR,
      itemLocation: [52.3905, 9.7447],
    },
  });
}
