/*
 * Fills the database with the demonstration's accounts and everything that they have done, and
 * tells later which of them can still be tried. What has to be awaited, the hash of the password
 * and the pictures, is done first. All rows are then written within one change, which has to run
 * without a break, as transactions of better-sqlite3 are synchronous. Accounts come before the
 * stories that need them, and items before the links that point to them.
 */
import { previewUser } from '../../src/core/preview-pictures.ts';
import { addUser, findUser, getUser, PREVIEW_USER, type User } from '../accounts.ts';
import type { PictureKind } from '../pictures.ts';
import { grantRights } from '../rights.ts';
import type { Service } from '../service.ts';
import { tellHolidayFlat } from './holiday-flat.ts';
import { tellAll } from './household.ts';
import { neighbourPictures, neighbours, tellNeighbours } from './neighbours.ts';
import { demoPicture } from './pictures.ts';
import { tellPromotions } from './promotions.ts';
import { tellLinks } from './shared-links.ts';
import { at, type Moment } from './story.ts';
import { tellVisits } from './visits.ts';

/** The members of the demonstration household and a friend, and where they were last. They all have one password. */
const people = {
  mia: { name: 'Mia Sommer', email: 'mia@example.org', place: [52.3731, 9.7342] },
  anna: { name: 'Anna Berger', email: 'anna@example.org', place: [52.3731, 9.7342] },
  ben: { name: 'Ben Lindner', email: 'ben@example.org', place: [52.3731, 9.7342] },
  omar: { name: 'Omar Haddad', email: 'omar@example.org', place: [52.3805, 9.7291] },
};

/** Before they share anything. */
const HOUSEHOLD_JOINED: Moment = [-385, 9];
/**
 * Has to lie before their first item, the drill of day -30.
 */
const NEIGHBOURS_JOINED: Moment = [-34, 17];

/** Fills a new database with the demonstration: all of it or, when the service is killed meanwhile, nothing. */
export async function seedDemo(service: Service): Promise<void> {
  const { db, passwords, settings } = service;
  const password = await passwords.hash(settings.demonstrationPassword);
  const everybody = { ...people, ...neighbours };
  const names = Object.keys(everybody) as (keyof typeof everybody)[];
  // Everybody needs a drawing called "person-" and the key, such as "person-mia". A missing one
  // throws here, before a row has been written.
  const faces = await keepPictures(
    service,
    'user',
    names.map((name) => `person-${name}` as const),
  );
  const pictures = {
    ...(await keepPictures(service, 'item', ['van', 'boat', 'flat', 'bicycle', 'holiday-flat', ...neighbourPictures])),
    ...(await keepPictures(service, 'cost', ['receipt'])),
  };
  const promotionPictures = await keepPictures(service, 'ad', ['boat', 'guitar', 'tools']);
  db.change((rev) => {
    const sql = 'UPDATE users SET picture = ?, sampleDroppedRev = ? WHERE userCode = ?';
    const setPlace = 'UPDATE users SET lat = ?, lng = ? WHERE userCode = ?';
    // Takes the place out, as addUser() gets only the rest. The user is read again at the end
    // because picture and place are written after the account: tellLinks() relies on lat and lng
    // of what is answered here.
    const add = (name: keyof typeof everybody): User => {
      const { place, ...person } = everybody[name];
      const joined = name in people ? HOUSEHOLD_JOINED : NEIGHBOURS_JOINED;
      const { userCode } = at(db, joined, () => addUser(db, { ...person, password, langCode: 1 }));
      db.run(sql, faces[`person-${name}`], rev, userCode);
      db.run(setPlace, ...place, userCode);
      return getUser(db, userCode)!;
    };
    const household = { mia: add('mia'), anna: add('anna'), ben: add('ben'), omar: add('omar'), pictures };
    tellAll(db, household);
    tellHolidayFlat(db, household);
    const strangers = { noor: add('noor'), tom: add('tom'), yuki: add('yuki') };
    tellNeighbours(db, strangers, pictures);
    tellPromotions(db, { ...household, ...strangers }, promotionPictures);
    const { mia, anna, ben, omar } = household;
    tellVisits(db, [mia, ben, anna, omar, ...Object.values(strangers)]);
    // Finds the van by its name, so tellAll() has to have run.
    tellLinks(db, { mia, ben, ...strangers });
    const { name, picture } = previewUser;
    // Has a fixed code and, unlike the others, joins now and not at a moment in the past. Its
    // picture isn't kept above either: the name of the file comes from the client's own preview
    // data.
    addUser(db, { userCode: PREVIEW_USER, name, email: settings.previewEmail, password, langCode: 1 });
    db.run(sql, picture, rev, PREVIEW_USER);
    grantRights(db, settings);
  });
}

async function keepPictures<Name extends string>(
  { pictures }: Service,
  kind: PictureKind,
  names: readonly Name[],
): Promise<Record<Name, string>> {
  // Promise.all answers in the order of the names, whichever picture is finished first. The index
  // below therefore joins each name with its own file.
  const files = await Promise.all(names.map((name) => pictures.add(kind, demoPicture(name))));
  return Object.fromEntries(names.map((name, index) => [name, files[index]])) as Record<Name, string>;
}

/** Whom one can try Korvalta as, with what he may do: those who are there and still have the first password. */
export async function demoLogIns({ db, passwords, settings }: Service): Promise<string[]> {
  // Each person answers a list of one line or none, and flat() drops the empty ones. Those without
  // special rights are left out, except for Mia, who stands for an ordinary member.
  const names = await Promise.all(
    Object.values(people).map(async ({ email }) => {
      const user = findUser(db, email);
      // Without an account there is nothing to compare, and the person is left out like one with a
      // new password.
      const isOpen = user && (await passwords.isRight(settings.demonstrationPassword, user.password));
      if (!isOpen) return [];
      if (user.superUser) return [`${email} (super user)`];
      if (user.tenantAdmin) return [`${email} (tenant administrator)`];
      return email === people.mia.email ? [email] : [];
    }),
  );
  return names.flat();
}
