import type { LanguageCode } from '../src/core/protocol.ts';
import { MOST_LETTERS } from '../src/core/text-lengths.ts';
import { DELETED } from '../src/model/promotion.ts';
import { introduce } from './acquaintances.ts';
import { type Database, seconds } from './database.ts';
import { noteAdded } from './events.ts';
import { samplePeople } from './sample/sample-people.ts';
import { hashToken } from './secrets.ts';
import { toLanguageCode } from './texts.ts';

/** A person, as the database keeps it. */
export interface User {
  userCode: number;
  name: string;
  picture: string | null;
  email: string | null;
  password: string | null;
  /** 1: looks after the service. */
  superUser: number;
  /** 1: looks after the organisation's groups of people. */
  tenantAdmin: number;
  langCode: number;
  /** 1: he has chosen it in his settings. */
  langChosen: number;
  joinTime: number;
  settings: string;
  lat: number | null;
  lng: number | null;
  deleted: number;
  rev: number;
  settingsRev: number;
  sampleDroppedRev: number | null;
  sampleAcceptedRev: number | null;
}

/** The account that shows a demonstration: the client brings its data itself, under this code. */
export const PREVIEW_USER = 9093;

/** How addresses are compared. */
export function emailKey(email: string): string {
  return email.trim().toLowerCase();
}

/** The client's log-in form accepts the same. */
export function isEmail(text: string): boolean {
  return text.length <= 254 && /^[\w.-]+@(?:[a-z\d-]+\.)+[a-z\d]{2,}$/i.test(text.trim());
}

export function getUser(db: Database, userCode: number): User | undefined {
  return db.get<User>('SELECT * FROM users WHERE userCode = ?', userCode);
}

/** The preview account is also found under its address with an underscore in front. */
export function findUser(db: Database, email: string): User | undefined {
  const key = emailKey(email);
  return (
    db.get<User>('SELECT * FROM users WHERE emailKey = ?', key) ??
    db.get<User>("SELECT * FROM users WHERE userCode = ? AND '_' || emailKey = ?", PREVIEW_USER, key)
  );
}

export interface NewUser {
  email: string;
  /** The stored form. */
  password: string;
  langCode: number;
  name?: string;
  /** Only for the service's own users; others get the next free one. */
  userCode?: number;
}

/** Somebody who was invited before is in his items already: his account takes over what they know him by. */
export function addUser(db: Database, { email, ...user }: NewUser): User {
  const key = emailKey(email);
  return db.change((rev) => {
    const invited = db.get<User>('SELECT * FROM users WHERE invitedKey = ?', hashToken(key));
    const known = { name: invited?.name ?? '', ...user };
    const row = { ...known, email: email.trim(), emailKey: key, joinTime: seconds(), rev, settingsRev: rev };
    const userCode = invited?.userCode ?? db.insert('users', row);
    if (invited) db.update('users', { userCode }, { ...row, invitedKey: null });
    if (user.userCode === undefined) noteAdded(db, 'users', userCode);
    const people = samplePeople.map((person) => person.userCode);
    introduce(db, userCode, people, rev);
    return getUser(db, userCode)!;
  });
}

/** What he has chosen in his settings; nobody else's language holds on every page. */
export function chosenLanguage({ langChosen, langCode }: User): LanguageCode | undefined {
  return langChosen === 1 ? toLanguageCode(langCode) : undefined;
}

/** The service talks to him in the language that he has chosen, or else last used. Answers which one his page speaks. */
export function rememberLanguage(db: Database, user: User, ofPage: LanguageCode): LanguageCode {
  const chosen = chosenLanguage(user);
  if (!chosen && user.langCode !== ofPage) {
    db.run('UPDATE users SET langCode = ? WHERE userCode = ?', ofPage, user.userCode);
  }
  return chosen ?? ofPage;
}

/** The person behind an address. Who has no account yet waits for one under the name that he was invited by. */
export function findInvited(db: Database, email: string, name: string): { user: User; isNew: boolean } {
  const known = findUser(db, email);
  if (known) return { user: known, isNew: false };
  const invitedKey = hashToken(emailKey(email));
  return db.change((rev) => {
    const row = { name: name.slice(0, MOST_LETTERS.userName), invitedKey, joinTime: seconds(), rev, settingsRev: rev };
    const sql = 'SELECT * FROM users WHERE invitedKey = ?';
    const user = db.get<User>(sql, invitedKey) ?? getUser(db, db.insert('users', row))!;
    return { user, isNew: true };
  });
}

/** Ends every log-in of the account, too: whoever knew the old password is out. */
export function setPassword(db: Database, userCode: number, password: string): void {
  db.transaction(() => {
    db.run('UPDATE users SET password = ? WHERE userCode = ?', password, userCode);
    db.run('DELETE FROM logins WHERE userCode = ?', userCode);
  });
}

/** Removes the account and everything that logs in to it. The name stays: the other members' records need it. */
export function deleteUser(db: Database, user: User): void {
  db.change((rev) => {
    const empty = `email = NULL, emailKey = NULL, invitedKey = NULL, password = NULL, picture = NULL, settings = '{}',
      lat = NULL, lng = NULL`;
    db.run(
      `UPDATE users SET ${empty}, superUser = 0, tenantAdmin = 0, deleted = 1, rev = ? WHERE userCode = ?`,
      rev,
      user.userCode,
    );
    db.run('DELETE FROM logins WHERE userCode = ?', user.userCode);
    db.run('DELETE FROM devices WHERE userCode = ?', user.userCode);
    db.run('DELETE FROM autoLogins WHERE userCode = ?', user.userCode);
    db.run(`UPDATE promotions SET status = ${DELETED}, reference = '' WHERE userCode = ?`, user.userCode);
    db.run('UPDATE promotionShowings SET lat = NULL, lng = NULL WHERE userCode = ?', user.userCode);
    if (user.email) db.run('DELETE FROM pending WHERE emailKey = ?', emailKey(user.email));
  });
}
