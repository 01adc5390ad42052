/*
 * Holds the people of the demonstration and shapes them for the places where they appear. The
 * table people is the one source of names and pictures: messages, bookings and member lists look
 * them up by code through getPerson, and createUsers lists the contacts.
 */
import { type PreviewUserPicture, previewUser } from '../../core/preview-pictures.ts';
import type { MemberEntry, UserEntry } from '../../core/protocol.ts';

interface Person {
  name: string;
  picture: PreviewUserPicture;
}

/** Whom the preview account belongs to. */
export const ME = '9093';

const ines: Person = { name: 'Ines', picture: 'itemPicture___20130318203012.jpg' };
const ruth: Person = { name: 'Ruth', picture: 'itemPicture___20130318203140.jpg' };

/** Some have two accounts. */
const people = {
  [ME]: previewUser,
  178: { name: 'Noor', picture: 'itemPicture___20130318203648.jpg' },
  195: { name: 'Paul', picture: 'itemPicture___20130318203521.jpg' },
  48: { name: 'Yuki Tanaka', picture: 'itemPicture___20130318203355.jpg' },
  196: ruth,
  347: ruth,
  193: ines,
  47: ines,
} satisfies Record<string, Person>;

/**
 * The template turns the numeric keys into strings, the form in which codes are sent. Person codes
 * are apart from item codes, though 195 and 196 occur as both.
 */
export type PersonCode = `${keyof typeof people}`;

/**
 * Everybody in people except the account itself; a new person has to be added here as well to
 * become a contact.
 */
const CONTACTS: PersonCode[] = ['178', '195', '48', '196', '347', '193', '47'];

export function getPerson(userCode: PersonCode): Person {
  return people[userCode];
}

export function createUsers(): UserEntry[] {
  return CONTACTS.map((userCode) => ({
    userCode,
    ...getPerson(userCode),
    online: 0,
    deleted: 0,
    objectDirty: true,
  }));
}

export interface Membership {
  admin?: boolean;
  /** Gets what the use of the item costs. */
  costsReceiver?: boolean;
}

export function createMember(
  userCode: string,
  { name, picture }: Person,
  { admin, costsReceiver }: Membership = {},
): MemberEntry {
  // Flags go out as 1 or 0, a missing one as 0. Only the preview account itself is shown as
  // online.
  return {
    userCode,
    name,
    picture,
    admin: admin ? 1 : 0,
    invitation_accepted: true,
    request_accepted: true,
    costsReceiver: costsReceiver ? 1 : 0,
    online: userCode === ME ? 1 : 0,
    objectDirty: true,
    messages: null,
  };
}
