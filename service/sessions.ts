import { DAY, type Database, HOUR, seconds } from './database.ts';
import { hashToken, randomToken } from './secrets.ts';

/** The cookie of a session. */
export const SESSION = 'kv_session';

export interface Login {
  loginCode: number;
  userCode: number;
  /** A log-out ends the token of a browser; a phone keeps its own, for the list of remembered accounts. */
  device: 'web' | 'phone';
  /** Which client it was when it last started. */
  deviceInfo: string;
  clientVersion: string;
}

export const SESSION_ENDS = 30 * DAY;
export const LOGIN_ENDS = 180 * DAY;

/** Somebody has proved who he is. The token logs him in again without the password. */
export function addLogin(db: Database, userCode: number, device: Login['device']): { login: Login; token: string } {
  const token = randomToken();
  const time = seconds();
  const row = { userCode, device, token: hashToken(token), createTime: time, useTime: time };
  const login = { loginCode: db.insert('logins', row), userCode, device, deviceInfo: '', clientVersion: '' };
  return { login, token };
}

/** Clients say what they are when they start. */
export function rememberClient(db: Database, login: Login, client: { device?: string; clientVersion?: string }): void {
  const { device = login.deviceInfo, clientVersion = login.clientVersion } = client;
  if (device === login.deviceInfo && clientVersion === login.clientVersion) return;
  const sql = 'UPDATE logins SET deviceInfo = ?, clientVersion = ? WHERE loginCode = ?';
  db.run(sql, device, clientVersion, login.loginCode);
}

export function findLogin(db: Database, token: string): Login | undefined {
  const login = db.get<Login & { useTime: number }>('SELECT * FROM logins WHERE token = ?', hashToken(token));
  if (!login || login.useTime < seconds() - LOGIN_ENDS) return undefined;
  return login;
}

/** Answers what the browser keeps in its cookie. */
export function openSession(db: Database, login: Login): string {
  const session = randomToken();
  const time = seconds();
  db.transaction(() => {
    db.insert('sessions', { session: hashToken(session), loginCode: login.loginCode, useTime: time });
    db.run('UPDATE logins SET useTime = ? WHERE loginCode = ?', time, login.loginCode);
  });
  return session;
}

/** The log-in that a cookie belongs to. Every use lets the session and its log-in last longer. */
export function findSession(db: Database, session?: string): Login | undefined {
  if (session === undefined) return undefined;
  const sql = `SELECT logins.*, sessions.useTime FROM sessions JOIN logins USING (loginCode)
    WHERE session = ?`;
  const row = db.get<Login & { useTime: number }>(sql, hashToken(session));
  const time = seconds();
  if (!row || row.useTime < time - SESSION_ENDS) return undefined;
  if (row.useTime < time - HOUR) {
    db.run('UPDATE sessions SET useTime = ? WHERE session = ?', time, hashToken(session));
    db.run('UPDATE logins SET useTime = ? WHERE loginCode = ?', time, row.loginCode);
  }
  return row;
}

export function endSession(db: Database, session: string): void {
  db.run('DELETE FROM sessions WHERE session = ?', hashToken(session));
}

/** A log-out: nothing of this log-in works any more, and its phone gets no notices. */
export function endLogin(db: Database, login: Login): void {
  db.transaction(() => {
    db.run('DELETE FROM sessions WHERE loginCode = ?', login.loginCode);
    db.run('DELETE FROM pushDevices WHERE loginCode = ?', login.loginCode);
    if (login.device === 'web') db.run('DELETE FROM logins WHERE loginCode = ?', login.loginCode);
  });
}
