import { findInvited, getUser, isEmail, type User } from '../accounts.ts';
import { isKnown, isReserved } from '../acquaintances.ts';
import { publicAddress } from '../addresses.ts';
import type { UserCall } from '../calls.ts';
import { DAY, type Database } from '../database.ts';
import { escapeMarkup } from '../html.ts';
import { writeMail } from '../mails.ts';
import { text } from '../texts.ts';
import { countWithin } from '../throttle.ts';
import { getMember, type ItemRow } from './item.ts';
import { inviteMember } from './members.ts';

/** Somebody whom a user has chosen: by his account or, with a name from the contacts, by his address. */
export interface Chosen {
  userCode?: unknown;
  name?: unknown;
  id?: unknown;
}

const MAILS_A_DAY = 50;

/** Invites people to items. Answers why some of them couldn't be. */
export function invite(call: UserCall, items: readonly ItemRow[], people: readonly Chosen[]): { message: string }[] {
  const { db } = call.service;
  const isIn = ({ itemCode }: ItemRow, userCode: number) => getMember(db, itemCode, userCode)?.request_accepted === 1;
  return reach(call, items.map(({ name }) => name).join(', '), people, (userCode) => {
    const added = items.filter((item) => !isIn(item, userCode));
    for (const { itemCode } of added) inviteMember(db, itemCode, userCode);
    return added.length > 0;
  });
}

/**
 * Finds out who the chosen people are and lets them share something. Those who have no account yet get a mail, unless
 * `add` answers that there is nothing new for them. Answers why some couldn't be reached.
 */
export function reach(
  call: UserCall,
  what: string,
  people: readonly Chosen[],
  add: (userCode: number) => boolean,
): { message: string }[] {
  const { service, langCode } = call;
  return service.db.change(() =>
    people.flatMap((person) => {
      const found = findPerson(call, person);
      if ('fault' in found) {
        const name = String(person.id || person.name || '');
        return [{ message: escapeMarkup(`${name} ${text(langCode, found.fault)}`.trim()) }];
      }
      if (add(found.user.userCode) && found.isNew) sendInvitation(call, String(person.id), what);
      return [];
    }),
  );
}

/** `fault` is the key of the text that tells what is wrong. */
function findPerson(
  call: UserCall,
  { userCode, name, id }: Chosen,
): { user: User; isNew: boolean } | { fault: string } {
  const { user, service } = call;
  const { db } = service;
  const known = userCode ? findKnown(db, user, Number(userCode)) : undefined;
  if (known) return { user: known, isNew: false };
  if (!id) return { fault: 'general.server.error.text' };
  if (!isEmail(String(id))) return { fault: 'create.account.email.error.text' };
  const isTooMuch = countWithin(db, `invitations by ${user.userCode}`, MAILS_A_DAY, DAY) > 0;
  return isTooMuch ? { fault: 'general.server.error.text' } : findInvited(db, String(id), String(name ?? ''));
}

/** Who looks after the service or the organisation, to which everybody belongs, may reach all. */
function findKnown(db: Database, { userCode, superUser, tenantAdmin }: User, otherCode: number): User | undefined {
  const mayReach = superUser === 1 || tenantAdmin === 1 || isKnown(db, userCode, otherCode);
  const other = mayReach && !isReserved(otherCode) ? getUser(db, otherCode) : undefined;
  return other?.deleted === 0 ? other : undefined;
}

function sendInvitation({ user, langCode, service, http }: UserCall, email: string, what: string): void {
  const address = publicAddress(http.request.server);
  service.outbox.send(writeMail('invitation', email, langCode, user.name || 'Korvalta', what, address));
}
