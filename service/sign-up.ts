import type { AccountAnswer, LanguageCode } from '../src/core/protocol.ts';
import { addUser, emailKey, findUser, getUser, setPassword, type User } from './accounts.ts';
import { DAY, type Database, seconds } from './database.ts';
import { showPerson } from './items/members.ts';
import { writeMail } from './mails.ts';
import { grantRights } from './rights.ts';
import { hashToken, randomToken } from './secrets.ts';
import type { Service } from './service.ts';
import { toLanguageCode } from './texts.ts';

/** A sign-up or a new password, as it waits for the code from the mail. */
interface Pending {
  pending: string;
  email: string;
  emailKey: string;
  password: string;
  code: string;
  failures: number;
  passwordFailures: number;
  strangerFailures: number;
  createTime: number;
}

/** Who has been let in, or why nobody was. */
type Confirmation = { user: User; newUser: boolean } | Failure;

type Failure = Pick<AccountAnswer, 'status' | 'count'>;

interface Claim {
  /** What the browser kept of the sign-up. */
  token?: string;
  email?: string;
  code: string;
  password: string;
}

const TRIES = 3;
/** Whoever has the code may mistype the password more often. */
const PASSWORD_TRIES = 10;

/**
 * Keeps the address and the password aside and mails a code. An account that is there already stays as it is until the
 * code comes back. Answers what the browser needs for that.
 */
export async function startSignUp(service: Service, email: string, password: string, langCode: LanguageCode) {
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
  const spoken = toLanguageCode(user?.langCode) ?? langCode;
  outbox.send(writeMail(user ? 'newPassword' : 'signUp', row.email, spoken, code));
  return token;
}

/** Code and password must both be those of the sign-up. */
export async function confirmSignUp(service: Service, claim: Claim, langCode: LanguageCode): Promise<Confirmation> {
  const own = findOwn(service.db, claim);
  const found = own ?? findLatest(service.db, claim);
  if (!found) return { status: 'invalid', count: 0 };
  const failure = own ? await checkOwn(service, own, claim) : await checkStranger(service, found, claim);
  return failure ?? service.db.transaction(() => accept(service, found, langCode));
}

/** Whether this browser has asked for a code that can still be confirmed. */
export function hasCode({ db }: Service, claim: Pick<Claim, 'token' | 'email'>): boolean {
  const own = findOwn(db, claim);
  return own !== undefined && own.failures < TRIES && own.passwordFailures < PASSWORD_TRIES;
}

/** The browser that has asked for the code is told of a wrong password, but only beside the right code. */
async function checkOwn(service: Service, found: Pending, claim: Claim): Promise<Failure | undefined> {
  const failures = countWrongCode(service, found, claim.code);
  if (failures >= TRIES) return { status: 'invalid', count: TRIES };
  if (failures > 0) return {};
  const tries = countPassword(service.db, found, 'passwordFailures', PASSWORD_TRIES);
  if (tries && (await service.passwords.isRight(claim.password, found.password))) return undefined;
  return tries && tries < PASSWORD_TRIES ? { status: 'password' } : { status: 'invalid', count: 0 };
}

/**
 * Another browser finds the sign-up by its address. Only who knows the password has asked for the code, and only his
 * mistakes use it up. The answer never tells which of the two was wrong.
 */
async function checkStranger(service: Service, found: Pending, claim: Claim): Promise<Failure | undefined> {
  const tries = countPassword(service.db, found, 'strangerFailures', TRIES);
  const isOwner = tries && (await service.passwords.isRight(claim.password, found.password));
  if (isOwner && countWrongCode(service, found, claim.code) === 0) return undefined;
  return tries && tries < TRIES ? { status: 'codeOrPassword' } : { status: 'invalid', count: TRIES };
}

/** 0: the code is right and still good. Else how often it was wrong. */
function countWrongCode({ db, codes }: Service, { pending, code }: Pending, typed: string): number {
  const failures = db.get<Pending>('SELECT failures FROM pending WHERE pending = ?', pending)?.failures ?? TRIES;
  if (failures >= TRIES) return failures;
  if (codes.isCode(typed, pending, code)) return 0;
  db.run('UPDATE pending SET failures = failures + 1 WHERE pending = ?', pending);
  return failures + 1;
}

/** A try counts before it is checked: many at the same time are no more than one after the other. */
function countPassword(
  db: Database,
  { pending }: Pending,
  counter: 'passwordFailures' | 'strangerFailures',
  most: number,
): number | undefined {
  const sql = `UPDATE pending SET ${counter} = ${counter} + 1 WHERE pending = ? AND ${counter} < ? RETURNING ${counter}`;
  return db.get<Pending>(sql, pending, most)?.[counter];
}

function accept(service: Service, found: Pending, langCode: LanguageCode): Confirmation {
  const { db, outbox, settings } = service;
  // It stays for a second try, in case the answer gets lost. Older ones of the address would bring back old passwords.
  const forgiven = 'UPDATE pending SET failures = 0, passwordFailures = 0, strangerFailures = 0 WHERE pending = ?';
  if (db.run(forgiven, found.pending) === 0) return { status: 'invalid', count: 0 };
  db.run('DELETE FROM pending WHERE emailKey = ? AND pending <> ?', found.emailKey, found.pending);
  const user = findUser(db, found.email);
  if (user?.password === found.password) return { user, newUser: user.joinTime >= found.createTime };
  if (!user) {
    const { userCode } = addUser(db, { email: found.email, password: found.password, langCode });
    showPerson(db, userCode);
    grantRights(db, settings);
    return { user: getUser(db, userCode)!, newUser: true };
  }
  setPassword(db, user.userCode, found.password);
  outbox.send(writeMail('passwordChanged', found.email, toLanguageCode(user.langCode) ?? 1));
  return { user, newUser: false };
}

/** What this browser has asked for. */
function findOwn(db: Database, { token, email }: Pick<Claim, 'token' | 'email'>): Pending | undefined {
  if (token === undefined) return undefined;
  const sql = 'SELECT * FROM pending WHERE pending = ? AND createTime >= ?';
  const own = db.get<Pending>(sql, hashToken(token), seconds() - DAY);
  return email === undefined || own?.emailKey === emailKey(email) ? own : undefined;
}

function findLatest(db: Database, { email }: Pick<Claim, 'email'>): Pending | undefined {
  if (email === undefined) return undefined;
  const sql = 'SELECT * FROM pending WHERE emailKey = ? AND createTime >= ? ORDER BY createTime DESC';
  return db.get<Pending>(sql, emailKey(email), seconds() - DAY);
}
