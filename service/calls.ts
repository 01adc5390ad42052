import type { FastifyReply, FastifyRequest } from 'fastify';
import type { Answer, BookingAnswer, LanguageCode, MovementAnswer, PeopleAnswer } from '../src/core/protocol.ts';
import type { User } from './accounts.ts';
import type { Params } from './params.ts';
import type { Service } from './service.ts';
import type { Login } from './sessions.ts';
import type { SyncRequest } from './sync-subject.ts';

/** A request on its way to its answer. */
export interface Call {
  service: Service;
  params: Params;
  /** The uploaded file. */
  file?: Buffer;
  /** The languages of the browser, the preferred one first. */
  languages: string[];
  http: { request: FastifyRequest; reply: FastifyReply };
}

/** The same from somebody who has logged in. Who he is comes from his session, whatever the parameters say. */
export interface UserCall extends Call {
  user: User;
  login: Login;
  langCode: LanguageCode;
  /** What the `sync` part of the answer is made from. */
  sync: SyncRequest;
}

/** What an answer may tell about why a request couldn't be done. */
export type Reason = Partial<Answer & BookingAnswer & MovementAnswer & PeopleAnswer>;

/** Ends a request that can't be done. What it has written is undone; the answer has `success` false and these fields. */
export class Refused extends Error {
  readonly answer: Reason;

  constructor(answer: Reason = {}) {
    super('refused');
    this.answer = answer;
  }
}
