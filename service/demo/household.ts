/*
 * Tells what the household did with its items in the last three months, up to plans for the coming
 * days. Each item has one function, which creates a Story with the owner and the settings and then
 * adds entries to it one after the other. Their order in the code is their order in time: the
 * demonstration's test fails when a message is older than the one written before it in its
 * channel. Letters between two people go past Story and are posted directly.
 */
import type { User } from '../accounts.ts';
import { postMessage, readMessages } from '../chat/post.ts';
import type { Database } from '../database.ts';
import { at, Story } from './story.ts';

/** What Mia, Anna and Ben share, and Omar would like to. */

export interface Household {
  mia: User;
  anna: User;
  ben: User;
  /**
   * Owner of the tools that Mia is invited to. He joins none of the household's items.
   */
  omar: User;
  /** The file names of the kept pictures. */
  pictures: Record<'van' | 'boat' | 'flat' | 'bicycle' | 'tools' | 'holiday-flat' | 'receipt', string>;
}

/**
 * Some of these codes are written down again in holiday-flat.ts and neighbours.ts, so a change has
 * to be made there as well.
 */
const CAR = 1;
const BOAT = 2;
const THINGS = 4;
const FLAT = 5;
const SPORTS = 6;
const EURO = 43;
const MONTHLY = 1;
const WEEKLY = 12;

/**
 * The flat comes first because one of the letters at the end carries its code.
 */
export function tellAll(db: Database, household: Household): void {
  const flatCode = tellFlat(db, household);
  tellBoat(db, household);
  tellBicycle(db, household);
  tellVan(db, household);
  tellTools(db, household);
  tellLetters(db, household, flatCode);
}

function tellVan(db: Database, { mia, anna, ben, pictures }: Household): void {
  const van = new Story(db, [-64, 18], mia, {
    name: 'Camper van',
    info: 'Four seats, two beds and a small kitchen. Diesel. The keys hang in the hall.',
    picture: pictures.van,
    settings: {
      category: CAR,
      valueCurrency: EURO,
      hasPricePer: 0,
      hasBookings: 1,
      hasBookingsRepeat: 1,
      hasLocation: 1,
      hasMovement: 1,
      hasMovementCounter: 1,
      valueMovementCounter: 84_210,
      hasCosts: 1,
      hasMovementCosts: 1,
      itemLocation: [52.3738, 9.7356],
    },
  });
  van.join([-63, 9], anna, ben);
  van.say([-63, 10], mia, 'Our van is here! Please write down your trips, then we can share the fuel fairly.');
  // What note() answers is kept, as a comment needs it to find its note.
  const rules = van.note(
    [-62, 20],
    mia,
    'Before you give it back',
    'Fill up the tank when it is less than half full, empty the water and take your things out.',
    true,
  );
  van.comment([-61, 8], ben, rules, 'The broom is under the back seat.');
  van.pay([-60, 12], mia, 186, 'Insurance', { interval: MONTHLY });
  // The first moment is when the booking is made, the other two are its start and end: made on day
  // -52 at 19, for day -48 at 15 until day -45 at 20.
  van.book([-52, 19], ben, [-48, 15], [-45, 20], 'Surfing in Denmark');
  // Each trip is entered at the very moment at which its booking ends, and the diesel that follows
  // three of the four an hour later. Whoever moves a booking has to move these with it.
  van.drive([-45, 20], ben, 812, 'To Denmark and back');
  van.pay([-45, 21], ben, 96.4, 'Diesel', { movements: 1 });
  van.book([-36, 12], anna, [-33, 9], [-33, 19], 'Moving a wardrobe');
  van.drive([-33, 19], anna, 46, 'Wardrobe for my sister');
  // Ben isn't part of this one. The booking takes the codes of those who share it, whereas the
  // trip below takes the users themselves.
  van.book([-27, 18], mia, [-22, 8], [-19, 21], 'Hiking in the Harz mountains', {
    split: [mia.userCode, anna.userCode],
  });
  van.drive([-19, 21], mia, 268, 'Harz mountains', [mia, anna]);
  van.pay([-19, 22], anna, 71.85, 'Diesel', { movements: 1 });
  van.note([-18, 9], anna, 'New tyres', 'The garage says that we need new ones soon. I have asked for a price.');
  van.book([-12, 17], ben, [-9, 9], [-8, 18], 'Concert in Hamburg');
  van.drive([-8, 18], ben, 304, 'Hamburg');
  van.pay([-8, 19], ben, 64.2, 'Diesel', { movements: 1 });
  van.park([-8, 20], ben, 52.3812, 9.7247);
  van.pay([-5, 16], mia, 38.5, 'Gas for the cooker and a new lamp');
  van.read();
  // Told yesterday, but for days to come. The sofa on day 2 is over before this weekend begins on
  // day 4, so the two don't overlap.
  van.book([-1, 20], anna, [4, 14], [6, 20], 'A weekend at the lake');
  van.say([-1, 21], ben, 'Does anybody need the van in the next days? I would like to fetch a sofa.');
  van.book([0, 8], ben, [2, 16], [2, 20], 'Fetching a sofa');
}

function tellBoat(db: Database, { mia, anna, ben, pictures }: Household): void {
  const boat = new Story(db, [-58, 11], ben, {
    name: 'Sailing boat Luise',
    info: 'Lies at pier 4. Life jackets are in the box at the bow.',
    picture: pictures.boat,
    settings: {
      category: BOAT,
      valueCurrency: EURO,
      valueMovementUnit: 2,
      hasPricePer: 1,
      valuePricePerHour: 4,
      hasBookings: 1,
      hasLocation: 1,
      hasLocationUserChange: 0,
      hasCosts: 1,
      itemLocation: [52.4616, 9.3568],
    },
  });
  boat.join([-57, 10], mia, anna);
  boat.say([-57, 11], ben, 'Luise is in the water. Book her whenever the wind is right!');
  boat.pay([-55, 15], ben, 240, 'Berth for half a year');
  boat.book([-41, 18], mia, [-40, 10], [-40, 16], 'Around the island');
  boat.book([-30, 18], anna, [-26, 12], [-26, 18], 'With my parents');
  boat.pay([-25, 14], anna, 32.9, 'Varnish and brushes');
  boat.book([-16, 18], ben, [-13, 9], [-13, 19], 'Training for the regatta');
  boat.note([-12, 12], ben, 'Regatta', 'Who would like to sail with me? There is room for two.');
  boat.read();
  // Split between Mia and Anna, like their hiking trip with the van. The regatta starts a week
  // later, on day 8, and leaves this afternoon free.
  boat.book([-2, 19], mia, [1, 13], [1, 18], 'Sailing with Anna', { split: [mia.userCode, anna.userCode] });
  boat.book([-2, 20], ben, [8, 9], [9, 18], 'Regatta');
}

/** Answers the flat's code. */
function tellFlat(db: Database, { mia, anna, ben, pictures }: Household): number {
  const flat = new Story(db, [-95, 12], anna, {
    name: 'Our flat',
    info: 'Third floor on the left. Everything that we pay together.',
    picture: pictures.flat,
    settings: { category: FLAT, valueCurrency: EURO, hasPricePer: 0, hasCosts: 1, hasBookings: 0 },
  });
  flat.join([-94, 9], mia, ben);
  // Anna pays the whole rent. A third of it is 380, the measure for what the others give her
  // further down.
  flat.pay([-92, 8], anna, 1140, 'Rent', { interval: MONTHLY });
  flat.pay([-90, 8], mia, 39.95, 'Internet', { interval: MONTHLY });
  flat.note(
    [-88, 19],
    anna,
    'Cleaning',
    'Kitchen: Ben. Bathroom: Mia. Hall and stairs: Anna. We change every month.',
    true,
  );
  const plants = flat.note([-70, 18], mia, 'Plants', 'The tall one by the window needs water twice a week.');
  flat.comment([-69, 9], ben, plants, 'Done for this week.');
  flat.pay([-66, 13], ben, 87.3, 'Electricity', { interval: MONTHLY });
  // With costType 2 and Anna alone in the split, this goes to her instead of being shared by all.
  // Ben's 760 are two months of 380 each. Mia gives 700, which is 60 less, and a single month on
  // day -6.
  flat.pay([-40, 18], ben, 760, 'My part of the rent', { costType: 2, split: [anna.userCode] });
  flat.pay([-39, 10], mia, 700, 'My part of the rent', { costType: 2, split: [anna.userCode] });
  // The empty options are there only to reach the last parameter, the picture of the receipt.
  flat.pay([-24, 17], mia, 129, 'New vacuum cleaner', {}, pictures.receipt);
  flat.pay([-11, 19], ben, 54.6, 'Groceries for the party');
  flat.pay([-6, 18], mia, 380, 'My part of the rent', { costType: 2, split: [anna.userCode] });
  flat.read();
  flat.pay([-1, 18], anna, 23.8, 'Light bulbs and paper');
  // Answers a note that is 69 days older, so the code of that note is kept until here.
  flat.comment([-1, 19], anna, plants, 'It has a new leaf!');
  return flat.itemCode;
}

function tellBicycle(db: Database, { mia, anna, ben, pictures }: Household): void {
  const bicycle = new Story(db, [-49, 12], anna, {
    name: 'Cargo bike',
    info: 'The battery lasts for about 50 kilometres. Please charge it after each ride.',
    picture: pictures.bicycle,
    settings: { category: SPORTS, valueCurrency: EURO, hasPricePer: 0, hasBookings: 1, hasBookingsRepeat: 1 },
  });
  bicycle.join([-48, 9], mia, ben);
  // Begins on day -43 and repeats from there, so one entry stands for all the market days.
  bicycle.book([-47, 12], anna, [-43, 8], [-43, 10], 'Market', { interval: WEEKLY });
  bicycle.book([-10, 12], ben, [-9, 17], [-9, 19], 'Drinks for the party');
  bicycle.read();
  // The one booking without a text, which book() allows.
  bicycle.book([-1, 12], mia, [3, 17], [3, 20]);
}

/** An invitation that waits for an answer. */
function tellTools(db: Database, { mia, omar, pictures }: Household): void {
  const tools = new Story(db, [-3, 17], omar, {
    name: 'Workshop tools',
    info: 'Drill, saw, sander and a long ladder. They are in my cellar.',
    picture: pictures.tools,
    settings: { category: THINGS, hasPricePer: 0, hasBookings: 1 },
  });
  // Mia is invited but doesn't join. The demonstration's test counts on it: she sees six items and
  // has accepted five.
  tools.invite([-1, 17], mia);
}

function tellLetters(db: Database, { mia, anna }: Household, flatCode: number): void {
  // Runs postMessage() within at(), which gives the letter its moment in the past. The item code 0
  // stands for no item: these letters are between two people.
  const write = (day: number, hour: number, from: User, to: User, text: string, object?: string): void => {
    const message = { itemCode: 0, fromUserCode: from.userCode, toUserCode: to.userCode, text, object };
    at(db, [day, hour], () => postMessage(db, message));
  };
  write(-2, 18, anna, mia, 'Shall we take the boat out tomorrow or the day after?');
  write(-2, 19, mia, anna, 'The day after! I have booked it for the afternoon.');
  // No text, but an object that is stored as JSON and refers to the flat by its code. That is why
  // the flat has to exist by now.
  write(-1, 20, anna, mia, '', JSON.stringify({ t: 'po', v: 1, ic: flatCode }));
  // Called once for each side, with the two codes swapped. Anna's last letter is posted after both
  // calls, so neither of them covers it.
  readMessages(db, 0, mia.userCode, anna.userCode);
  readMessages(db, 0, anna.userCode, mia.userCode);
  write(0, 7, anna, mia, 'Great, I will bring the cake.');
}
