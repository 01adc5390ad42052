import { addUser, emailKey, findUser, getUser, setPassword, type User } from './accounts.ts';
import { DAY, seconds } from './database.ts';
import { showPerson } from './items/members.ts';
import { writeMail } from './mails.ts';
import { grantRights } from './rights.ts';
import { hashToken, randomToken } from './secrets.ts';
import type { Service } from './service.ts';
import { acceptedLanguage, toLanguageCode } from './texts.ts';

/** A sign-up or a new password, as it waits for the code from the mail. */
interface Pending {
  pending: string;
  email: string;
  emailKey: string;
  password: string;
  code: string;
  failures: number;
  createTime: number;
}

/** `invalid`: the code can't be confirmed any more, after so many wrong tries. */
export type Confirmation = { user: User; newUser: boolean } | { invalid: boolean; failures: number };

const TRIES = 3;

/**
 * Keeps the address and the password aside and mails a code. An account that is there already stays as it is until the
 * code comes back. Answers what the browser needs for that.
 */
export async function startSignUp(service: Service, email: string, password: string, languages: string[]) {
  const { db, codes, passwords, outbox } = service;
  const token = randomToken();
  const pending = hashToken(token);
  const code = codes.make();
  const row = {
    pending,
    email: email.trim(),
    emailKey: emailKey(email),
    password: await passwords.hash(password),
    code: codes.hash(code, pending),
    createTime: seconds(),
  };
  db.transaction(() => {
    db.run('DELETE FROM pending WHERE createTime < ?', seconds() - DAY);
    db.insert('pending', row);
  });
  const user = findUser(db, email);
  const langCode = toLanguageCode(user?.langCode) ?? acceptedLanguage(languages);
  outbox.send(writeMail(user ? 'newPassword' : 'signUp', row.email, langCode, code));
  return token;
}

/**
 * Code and password must both be those of the sign-up. It is found by what the browser kept of it or else, after a
 * restart, by its address.
 */
export async function confirmSignUp(
  service: Service,
  { token, email, code, password }: { token?: string; email?: string; code: string; password: string },
  languages: string[],
): Promise<Confirmation> {
  const { db, codes, passwords } = service;
  const found = findPending(service, token, email);
  if (!found) return { invalid: true, failures: 0 };
  // The try counts before it is checked: many at the same time are no more than one after the other.
  const counted = 'UPDATE pending SET failures = failures + 1 WHERE pending = ? AND failures < ? RETURNING failures';
  const failures = db.get<Pending>(counted, found.pending, TRIES)?.failures;
  if (failures === undefined) return { invalid: true, failures: TRIES };

  const isCode = codes.isCode(code, found.pending, found.code);
  const isOwn = await passwords.isRight(password, found.password);
  if (isCode && isOwn) return db.transaction(() => accept(service, found, languages));
  if (failures >= TRIES) drop(service, found);
  return { invalid: failures >= TRIES, failures };
}

function accept(service: Service, found: Pending, languages: string[]): Confirmation {
  const { db, outbox, settings } = service;
  // It stays for a second try, in case the answer gets lost. Older ones of the address would bring back old passwords.
  const isThere = db.run('UPDATE pending SET failures = 0 WHERE pending = ?', found.pending) > 0;
  if (!isThere) return { invalid: true, failures: found.failures };
  db.run('DELETE FROM pending WHERE emailKey = ? AND pending <> ?', found.emailKey, found.pending);
  const user = findUser(db, found.email);
  if (user?.password === found.password) return { user, newUser: user.joinTime >= found.createTime };
  if (!user) {
    const langCode = acceptedLanguage(languages);
    const { userCode } = addUser(db, { email: found.email, password: found.password, langCode });
    showPerson(db, userCode);
    grantRights(db, settings);
    return { user: getUser(db, userCode)!, newUser: true };
  }
  setPassword(db, user.userCode, found.password);
  outbox.send(writeMail('passwordChanged', found.email, toLanguageCode(user.langCode) ?? 1));
  return { user, newUser: false };
}

function drop({ db }: Service, { pending }: Pending): void {
  db.run('DELETE FROM pending WHERE pending = ?', pending);
}

function findPending({ db }: Service, token?: string, email?: string): Pending | undefined {
  const since = seconds() - DAY;
  const key = email === undefined ? undefined : emailKey(email);
  const own =
    token === undefined
      ? undefined
      : db.get<Pending>('SELECT * FROM pending WHERE pending = ? AND createTime >= ?', hashToken(token), since);
  if (own && (key === undefined || own.emailKey === key)) return own;
  if (key === undefined) return undefined;
  const sql = 'SELECT * FROM pending WHERE emailKey = ? AND createTime >= ? ORDER BY createTime DESC';
  return db.get<Pending>(sql, key, since);
}
