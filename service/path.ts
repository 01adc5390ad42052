import type { Answer } from '../src/core/protocol.ts';
import { type Call, Refused, type UserCall } from './calls.ts';
import { HOUR } from './database.ts';
import { identify } from './identity.ts';
import type { Service } from './service.ts';
import { buildSync } from './sync.ts';
import { toLanguageCode } from './texts.ts';
import { countWithin } from './throttle.ts';

type Answering<C> = (call: C) => Answer | Promise<Answer>;

/** One function for the whole path, or one for each of its actions. */
type Answers<C> = Answering<C> | Record<string, Answering<C>>;

/** A path that clients send requests to, under the name that the client uses. */
export interface Path {
  name: string;
  method: 'POST' | 'GET';
  /** Of a path for everybody: how many requests a minute one machine may send; 0: any number. */
  perMinute?: number;
  /** How many bytes they may have before somebody has logged in. */
  longestOfStrangers?: number;
  answer: (call: Call) => Promise<Answer>;
}

/** The client sends such a request again, with the token of its log-in. */
const NOT_LOGGED_IN: Answer = { success: false, code: 0 };

/** A path for those who have logged in. */
export function userPath(name: string, answers: Answers<UserCall>, method: Path['method'] = 'POST'): Path {
  return { name, method, answer: (call) => answerUser(call, answers) };
}

/** A path that anybody may use, though nobody so much that the disk fills or the others wait. */
export function openPath(
  name: string,
  answers: Answers<Call>,
  limits: Pick<Path, 'perMinute' | 'longestOfStrangers'> = {},
): Path {
  const answer = (call: Call): Promise<Answer> => answerRefused(call, () => answerAction(call, answers));
  return { name, method: 'POST', answer, perMinute: 300, ...limits };
}

/**
 * What only a super user may do: an action, or several by name among those of a path that is open to others, too.
 * Nobody else gets as far as the action.
 */
export function superUserOnly(action: Answering<UserCall>): Answering<Call>;
export function superUserOnly<Name extends string>(
  actions: Record<Name, Answering<UserCall>>,
): Record<Name, Answering<Call>>;
export function superUserOnly(actions: Answers<UserCall>): Answers<Call> {
  if (typeof actions !== 'function') {
    return Object.fromEntries(Object.entries(actions).map(([name, action]) => [name, superUserOnly(action)]));
  }
  return (call) => {
    // On a path for everybody, nobody has looked yet who asks.
    const userCall = 'user' in call ? (call as UserCall) : toUserCall(call);
    if (!userCall) return NOT_LOGGED_IN;
    if (userCall.user.superUser !== 1) throw new Refused();
    return actions(userCall);
  };
}

async function answerUser(call: Call, answers: Answers<UserCall>): Promise<Answer> {
  const userCall = toUserCall(call);
  if (!userCall) return NOT_LOGGED_IN;
  const { params, service, sync } = userCall;
  const answer = await answerRefused(call, () => {
    refuseFlood(userCall);
    return answerAction(userCall, answers);
  });
  const isSynchronised = params.has('sy_ts') && !params.flag('noSync') && !answer.sync;
  return isSynchronised ? { ...answer, sync: buildSync(service.db, sync) } : answer;
}

const PICTURES_AN_HOUR = 300;

function refuseFlood({ file, user, service: { db } }: UserCall): void {
  if (file && countWithin(db, `pictures of ${user.userCode}`, PICTURES_AN_HOUR, HOUR) > 0) throw new Refused();
}

function toUserCall(call: Call): UserCall | undefined {
  const identity = identify(call);
  if (!identity) return undefined;
  const { params } = call;
  const sync = {
    userCode: identity.user.userCode,
    loginCode: identity.login.loginCode,
    since: params.number('sy_ts') ?? 0,
    messagesSince: params.number('sy_id') ?? 0,
  };
  return { ...call, ...identity, langCode: toLanguageCode(identity.user.langCode) ?? 1, sync };
}

async function answerAction<C extends Call>(call: C, answers: Answers<C>): Promise<Answer> {
  if (typeof answers === 'function') return answers(call);
  const action = call.params.text('action') || call.params.text('a');
  if (!Object.hasOwn(answers, action)) throw new Refused();
  return answers[action]!(call);
}

async function answerRefused({ service }: Call, answer: () => Promise<Answer>): Promise<Answer> {
  try {
    return await answer();
  } catch (error) {
    if (!(error instanceof Refused)) throw error;
    showRefused(service, error);
    return { success: false, ...error.answer };
  }
}

/** The answer doesn't say what was wrong: whoever develops the service reads where that was found. */
export function showRefused({ settings }: Service, { stack }: Refused): void {
  if (settings.development) console.info(stack);
}
