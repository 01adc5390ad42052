import { findInvited, findUser, getUser, isEmail, type User } from '../accounts.ts';
import { isKnown, isReserved } from '../acquaintances.ts';
import { publicAddress } from '../addresses.ts';
import { Refused, type UserCall } from '../calls.ts';
import { DAY, type Database } from '../database.ts';
import { escapeMarkup } from '../html.ts';
import { writeMail } from '../mails.ts';
import { toMessage } from '../refusals.ts';
import { text } from '../texts.ts';
import { countWithin } from '../throttle.ts';
import { MOST_CODES, refuseTooMany } from './input.ts';
import type { ItemRow } from './item.ts';
import { inviteMembers } from './members.ts';

/** Somebody whom a user has chosen: by his account or, with a name from the contacts, by his address. */
export interface Chosen {
  userCode?: unknown;
  name?: unknown;
  id?: unknown;
}

/** The people that a form names. */
export function readPeople(list: unknown): Chosen[] {
  const people = Array.isArray(list) ? list : [];
  refuseTooMany(people, MOST_CODES);
  return people.map((person) => ({ ...person }));
}

/** So many people times items come together at once: nobody else is answered meanwhile. */
const MOST_INVITATIONS = 20_000;

export function refuseTooManyInvitations({ langCode }: UserCall, people: number, items: number): void {
  if (people * items <= MOST_INVITATIONS) return;
  const message = toMessage(langCode, 'general.server.error.title', 'invitation.tooMany.text');
  throw new Refused({ serverMessages: [message] });
}

/** By their addresses. */
const PEOPLE_A_DAY = 50;

/** Invites people to items. Answers why some of them couldn't be. */
export function invite(call: UserCall, items: readonly ItemRow[], people: readonly Chosen[]): { message: string }[] {
  const { db } = call.service;
  const mail: InvitationMail = ['invitation', items.map(({ name }) => name).join(', ')];
  return reach(call, mail, people, (userCodes) =>
    items.flatMap(({ itemCode }) => inviteMembers(db, itemCode, userCodes)),
  );
}

/** What is shared: items, or all that a group has. */
type InvitationMail = [kind: 'invitation' | 'groupInvitation', name: string];

/**
 * Finds out who the chosen people are and lets them share something. `add` answers for whom that is new: those of them
 * who have no account yet get a mail. Answers why some couldn't be reached.
 */
export function reach(
  call: UserCall,
  mail: InvitationMail,
  people: readonly Chosen[],
  add: (userCodes: number[]) => readonly number[],
): { message: string }[] {
  return call.service.db.change(() => {
    const results = people.map((person) => ({ person, ...findPerson(call, person) }));
    const found = results.flatMap((result) => ('fault' in result ? [] : result));
    const added = new Set(add([...new Set(found.map(({ user }) => user.userCode))]));
    for (const { person, user, isNew } of found) {
      if (isNew && added.delete(user.userCode)) sendInvitation(call, String(person.id), mail);
    }
    return results.flatMap((result) => ('fault' in result ? { message: writeFault(result.person, result.fault) } : []));
  });
}

function writeFault({ name, id }: Chosen, fault: string): string {
  return escapeMarkup(`${id || name || ''} ${fault}`.trim());
}

/** `fault` tells what is wrong. */
function findPerson(
  { user, service: { db }, langCode }: UserCall,
  { userCode, name, id }: Chosen,
): { user: User; isNew: boolean } | { fault: string } {
  const known = userCode ? findKnown(db, user, Number(userCode)) : undefined;
  if (known) return { user: known, isNew: false };
  if (!id) return { fault: text(langCode, 'general.server.error.text') };
  if (!isEmail(String(id))) return { fault: text(langCode, 'create.account.email.error.text') };
  const hasAccount = findUser(db, String(id)) !== undefined;
  // To others it would tell of any number of addresses whether they have an account.
  const isFree = hasAccount && mayReachAll(user);
  const isTooMuch = !isFree && countWithin(db, `invitations by ${user.userCode}`, PEOPLE_A_DAY, DAY) > 0;
  return isTooMuch
    ? { fault: text(langCode, 'invitation.limit.text', [String(PEOPLE_A_DAY)]) }
    : findInvited(db, String(id), String(name ?? ''));
}

/** Who looks after the service or the organisation, to which everybody belongs. */
function mayReachAll({ superUser, tenantAdmin }: User): boolean {
  return superUser === 1 || tenantAdmin === 1;
}

function findKnown(db: Database, user: User, otherCode: number): User | undefined {
  const mayReach = mayReachAll(user) || isKnown(db, user.userCode, otherCode);
  const other = mayReach && !isReserved(otherCode) ? getUser(db, otherCode) : undefined;
  return other?.deleted === 0 ? other : undefined;
}

function sendInvitation(
  { user, langCode, service, http }: UserCall,
  email: string,
  [kind, name]: InvitationMail,
): void {
  const address = publicAddress(http.request.server);
  service.outbox.send(writeMail(kind, email, langCode, user.name || 'Korvalta', name, address));
}
