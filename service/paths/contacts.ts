import type { ContactAccount, SearchAnswer } from '../../src/core/protocol.ts';
import { findUser } from '../accounts.ts';
import { isReserved, rememberFound } from '../acquaintances.ts';
import { Refused, type UserCall } from '../calls.ts';
import { userPath } from '../path.ts';
import { countWithin } from '../throttle.ts';

/** A device may have a thousand contacts, each with several addresses. */
const MOST_ADDRESSES = 5000;
const AN_HOUR = 60 * 60;
const SYNCS_AN_HOUR = 120;

/** Which contacts of a device have an account. None of them is stored. */
export default userPath('contacts', { sync });

function sync({
  params,
  user,
  service: { db },
}: UserCall): Omit<SearchAnswer, 'object'> & { object: ContactAccount[] } {
  const contacts = params.json('contacts');
  if (!Array.isArray(contacts) || contacts.length > MOST_ADDRESSES) throw new Refused();
  // Otherwise it would tell of any number of addresses whether they have an account.
  if (countWithin(db, `contacts of ${user.userCode}`, SYNCS_AN_HOUR, AN_HOUR) > 0) throw new Refused();
  const accounts = contacts.flatMap((contact): (ContactAccount & { userCode: number })[] => {
    const email = String(Object(contact).email ?? '');
    const found = email ? findUser(db, email) : undefined;
    if (!found || found.deleted || !found.email || isReserved(found.userCode)) return [];
    return [{ email, userCode: found.userCode, picture: found.picture }];
  });
  rememberFound(db, user.userCode, accounts);
  return { success: true, object: accounts };
}
