import { AsyncLocalStorage } from 'node:async_hooks';
import type { FastifyInstance, FastifyRequest } from 'fastify';
import { type Database, seconds } from './database.ts';
import { Params } from './params.ts';
import { findSession, SESSION } from './sessions.ts';

/** Somebody has looked at a page: "UserPath||page" and what it was about. */
export const PAGE = 0;
export const CLIENT_ERROR = 1;
/** A client couldn't read what the service had answered. */
export const REQUEST_ERROR = 2;
export const SERVER_ERROR = 3;
/** A client pauses, goes on or is connected again: "UserPath||pause". */
export const LIFE_CYCLE = 10;
/** Somebody has added something; the text says of which kind. */
export const ADDED = 20;

/** Somebody was shown a promotion, or has tapped it: "Showed", "Tapped". */
export const PROMOTION = 30;
/** How many milliseconds answers have taken for a while, on average. */
export const ANSWER_TIME = 40;

export type AddedKind =
  | 'users'
  | 'items'
  | 'chat'
  | 'bookings'
  | 'costs'
  | 'costsInterval'
  | 'location'
  | 'movements'
  | 'notes'
  | 'notesChat';

export interface EventRow {
  /** Counts up: who has seen one has seen all before it. */
  eventCode: number;
  userCode: number | null;
  type: number;
  text: string;
  /** As the client calls its device: "desktop||Linux". */
  device: string;
  clientVersion: string;
  /** Kept for some weeks, and only while it is reported which pages are used. */
  ip: string | null;
  createTime: number;
}

export const LONGEST_TEXT = 2000;

/** The request under way: it tells where an event comes from. */
const requests = new AsyncLocalStorage<FastifyRequest>();

export function followRequests(app: FastifyInstance): void {
  app.addHook('preHandler', (request, _, done) => requests.run(request, done));
}

/** Keeps that something has happened, for those who look after the service. */
export function noteEvent(db: Database, event: Pick<EventRow, 'type' | 'text'> & { userCode?: number | null }): void {
  const text = event.text.slice(0, LONGEST_TEXT);
  db.insert('events', { ...readOrigin(db), ...event, text, createTime: seconds() });
}

/** For what nobody has asked for: on a full disk it is missing, and everything else goes on. */
export function noteIfPossible(note: () => void): void {
  try {
    note();
  } catch {
    // Whatever people do at that moment fails as well, and is logged.
  }
}

export function noteAdded(db: Database, text: AddedKind, userCode: number): void {
  noteEvent(db, { type: ADDED, text, userCode });
}

/** Clients say what they are when they log in, and with some requests. */
function readOrigin(db: Database): Pick<EventRow, 'userCode' | 'device' | 'clientVersion' | 'ip'> {
  const request = requests.getStore();
  if (!request) return { userCode: null, device: '', clientVersion: '', ip: null };
  const login = findSession(db, request.cookies[SESSION]);
  const { device, clientVersion } = readClient(new Params(request.body));
  return {
    userCode: login?.userCode ?? null,
    device: device ?? login?.deviceInfo ?? '',
    clientVersion: clientVersion ?? login?.clientVersion ?? '',
    ip: request.server.service.settings.tracking ? request.ip : null,
  };
}

/** What a request says about the client that sends it. */
export function readClient(params: Params): { device?: string; clientVersion?: string } {
  return {
    device: (params.value('deviceInfo') ?? params.value('device'))?.slice(0, 100),
    clientVersion: params.value('clientVersion')?.slice(0, 20),
  };
}
