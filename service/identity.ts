import type { FastifyReply, FastifyRequest } from 'fastify';
import { findUser, getUser, type User } from './accounts.ts';
import type { Call } from './calls.ts';
import { DAY, type Database, seconds } from './database.ts';
import { readClient } from './events.ts';
import { hashToken, randomToken } from './secrets.ts';
import { endSession, findLogin, findSession, type Login, openSession, rememberClient, SESSION } from './sessions.ts';

/** Names this browser, so that its log-in form can show who has used it. */
const DEVICE = 'kv_device';
/** Names a sign-up that waits for its code. */
const PENDING = 'kv_pending';

/** How long a browser keeps its name, in seconds. */
export const DEVICE_AGE = 400 * DAY;

export interface Identity {
  user: User;
  login: Login;
}

/** Who sends a request: known by his session or, without one, by the token of his log-in, which opens a new session. */
export function identify(call: Call): Identity | undefined {
  const session = bySession(call);
  if (session && isMeant(call, session.user)) return session;
  const token = byToken(call);
  if (!token || !isMeant(call, token.user)) return undefined;
  startSession(call, token.login);
  return token;
}

/** Who starts the client: a log-in that the browser keeps counts before that of somebody who was there for once. */
export function identifyAtStart(call: Call): Identity | undefined {
  const kept = byToken(call);
  if (!kept) return identify(call);
  if (bySession(call)?.login.loginCode !== kept.login.loginCode) startSession(call, kept.login);
  return kept;
}

export function bySession(call: Call): Identity | undefined {
  const { db } = call.service;
  return toIdentity(db, findSession(db, cookie(call, SESSION)));
}

/** A token counts only together with the address that it was issued for. */
export function byToken({ params, service: { db } }: Pick<Call, 'params' | 'service'>): Identity | undefined {
  const [token, email] = [params.value('aid'), params.value('uid')];
  if (token === undefined || email === undefined) return undefined;
  const identity = toIdentity(db, findLogin(db, token));
  return identity && findUser(db, email)?.userCode === identity.user.userCode ? identity : undefined;
}

/** The browser that this answer goes to belongs to the log-in from now on. */
export function startSession(call: Call, login: Login): void {
  endOwnSession(call);
  rememberClient(call.service.db, login, readClient(call.params));
  setCookie(call.http, SESSION, openSession(call.service.db, login));
}

export function endOwnSession(call: Call): void {
  const session = cookie(call, SESSION);
  if (session === undefined) return;
  endSession(call.service.db, session);
  call.http.reply.clearCookie(SESSION, { path: '/' });
}

/** Lets the log-in form of this browser show the user from now on. */
export function rememberDevice(call: Call, userCode: number): void {
  const device = cookie(call, DEVICE) ?? randomToken();
  call.service.db.run('REPLACE INTO devices VALUES (?, ?, ?)', hashToken(device), userCode, seconds());
  setCookie(call.http, DEVICE, device, DEVICE_AGE);
}

/** The browser that asks, by the name under which it is stored, if the user has logged in there before. */
export function findDevice(call: Call, userCode: number): string | undefined {
  const name = cookie(call, DEVICE);
  const sql = 'SELECT device FROM devices WHERE device = ? AND userCode = ?';
  return name && call.service.db.get<{ device: string }>(sql, hashToken(name), userCode)?.device;
}

export function startPending({ http }: Call, pending: string): void {
  setCookie(http, PENDING, pending, 2 * DAY);
}

export function pendingOf(call: Call): string | undefined {
  return cookie(call, PENDING);
}

/**
 * The request's id begins with the code of the user whom the page shows. Another tab may have logged somebody else in
 * meanwhile: what was meant for the one must not reach the other.
 */
function isMeant({ params }: Call, user: User): boolean {
  const shown = /^(\d+)_/.exec(params.text('rID'))?.[1];
  return shown === undefined || Number(shown) === user.userCode;
}

function toIdentity(db: Database, login: Login | undefined): Identity | undefined {
  const user = login && getUser(db, login.userCode);
  return login && user ? { user, login } : undefined;
}

function cookie({ http }: Call, name: string): string | undefined {
  return http.request.cookies[name];
}

interface Http {
  request: FastifyRequest;
  reply: FastifyReply;
}

/** No script can read our cookies, and no other site can send them. Without an age, they end with the browser. */
function setCookie({ request, reply }: Http, name: string, value: string, maxAge?: number): void {
  const secure = request.protocol === 'https';
  reply.setCookie(name, value, { path: '/', httpOnly: true, sameSite: 'strict', secure, maxAge });
}
