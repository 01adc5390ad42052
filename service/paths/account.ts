import type { AccountAnswer, Answer } from '../../src/core/protocol.ts';
import { SHORTEST_PASSWORD } from '../../src/core/text-lengths.ts';
import {
  chosenLanguage,
  deleteUser,
  emailKey,
  findUser,
  getUser,
  isEmail,
  rememberLanguage,
  type User,
} from '../accounts.ts';
import { isReserved } from '../acquaintances.ts';
import { isLocal } from '../addresses.ts';
import { type Call, Refused, type UserCall } from '../calls.ts';
import { HOUR } from '../database.ts';
import {
  bySession,
  byToken,
  endOwnSession,
  findDevice,
  identify,
  pendingOf,
  rememberDevice,
  startPending,
  startSession,
} from '../identity.ts';
import { InTurn } from '../in-turn.ts';
import { showPerson } from '../items/members.ts';
import { leaveItems } from '../items/ownership.ts';
import { discardTripsOf } from '../items/trips.ts';
import { openPath, superUserOnly } from '../path.ts';
import { keepPreview } from '../preview-account.ts';
import { LONGEST_PASSWORD } from '../secrets.ts';
import { addLogin, endLogin, findLogin } from '../sessions.ts';
import { confirmSignUp, hasCode, startSignUp } from '../sign-up.ts';
import { buildWholeTree } from '../sync.ts';
import { language, languageOfVersion, pageLanguage, toLanguageCode } from '../texts.ts';
import { countTry, countWithin, forgive, type Limit, pause, takeBack } from '../throttle.ts';

/** Log-in, sign-up, forgotten password and log-out. */
export default openPath('account', {
  getUsers,
  weblogin,
  init,
  add,
  confirm,
  logout,
  ...superUserOnly({ deleteAccount }),
});

/** The form waits as long as it is told before it says that the try has failed. */
const LONGEST_WAIT = 60;

/** The accounts that the log-in form offers. Others would tell anybody who stands behind an address. */
function getUsers(call: Call): AccountAnswer {
  const asked = call.params.json('ac');
  const emails = (Array.isArray(asked) ? asked.slice(0, 20) : []).map((entry) => String(entry?.uid ?? ''));
  const users = emails.flatMap((email) => {
    const user = findUser(call.service.db, email);
    return user && findDevice(call, user.userCode) ? [{ email, name: user.name, pic: user.picture }] : [];
  });
  return { success: true, users };
}

/** Somebody may log in on two devices at once: each try is heard when those before it are decided. */
const logIns = new InTurn();

function weblogin(call: Call): Promise<AccountAnswer> {
  const email = call.params.text('email');
  return logIns.run(emailKey(email), () => logIn(call, email));
}

/** An unknown address and a wrong password get the same answer after the same time. */
async function logIn(call: Call, email: string): Promise<AccountAnswer> {
  const { db } = call.service;
  const user = findUser(db, email);
  const { account, source } = logInLimits(call, email, user);
  const limits = [...account, ...source];
  const wait = countTry(db, limits);
  if (wait > 0) return { success: false, timeout: wait };

  const aid = call.params.flag('enc') ? logInByToken(call, user) : await logInByPassword(call, user);
  if (!user || !aid) return { success: false, timeout: pause(db, limits) };
  for (const limit of account) forgive(db, limit);
  // Logging in to one's own account doesn't clear the way for guessing others'.
  for (const limit of source) takeBack(db, limit);
  return { success: true, aid };
}

async function logInByPassword(call: Call, user: User | undefined): Promise<string | undefined> {
  const isRight = await call.service.passwords.isRight(call.params.text('pw'), user?.password);
  return user && isRight ? enter(call, user) : undefined;
}

/** A phone keeps the token of a remembered account and logs in with it. */
function logInByToken(call: Call, user: User | undefined): string | undefined {
  const token = call.params.text('pw');
  const login = findLogin(call.service.db, token);
  if (!user || login?.userCode !== user.userCode || login.device !== 'phone') return undefined;
  startSession(call, login);
  return token;
}

/** Follows a log-in and brings the whole tree. The session says who has logged in; the address must be his. */
function init(call: Call): AccountAnswer {
  const { db } = call.service;
  const user = findUser(db, call.params.text('email'));
  if (!user) throw new Refused();
  if (bySession(call)?.user.userCode !== user.userCode) {
    const token = byToken(call);
    if (token?.user.userCode !== user.userCode) throw new Refused();
    startSession(call, token.login);
  }
  // A page that has its texts goes on in their language, wherever the account was used before, unless he has chosen one.
  const spoken = languageOfVersion(call.params.value('langVersion'));
  const langCode = spoken ? rememberLanguage(db, user, spoken) : (toLanguageCode(user.langCode) ?? 1);
  const config = langCode === spoken ? {} : { lang: language(langCode) };
  return { success: true, config, sync: buildWholeTree(db, user.userCode) };
}

/** A sign-up, a forgotten password and a new one: all wait for the code, and none tells whether there is an account. */
async function add(call: Call): Promise<AccountAnswer> {
  const { service, params, http, languages } = call;
  const [email, password] = [params.text('email'), params.text('pw')];
  if (!isEmail(email) || password.length < SHORTEST_PASSWORD || password.length > LONGEST_PASSWORD) throw new Refused();
  const user = findUser(service.db, email);
  // Whoever uses up the codes of an address leaves its owner's browser some.
  const device = user && findDevice(call, user.userCode);
  const whom = device ? `${emailKey(email)} on ${device}` : emailKey(email);
  const wait =
    countWithin(service.db, `codes from ${http.request.ip}`, 30, HOUR) ||
    countWithin(service.db, `codes for ${whom}`, 5, 24 * HOUR);
  if (wait > 0) {
    const isWaiting = hasCode(service, { token: pendingOf(call), email });
    return { success: false, nextCode: wait, hasCode: isWaiting, timeout: Math.min(wait, LONGEST_WAIT) };
  }
  startPending(call, await startSignUp(service, email, password, pageLanguage(params, languages)));
  return { success: true };
}

async function confirm(call: Call): Promise<AccountAnswer> {
  const { service, params, languages } = call;
  const claim = {
    token: pendingOf(call),
    email: params.value('email'),
    code: params.text('confirmationCode'),
    password: params.text('pw'),
  };
  const ofPage = pageLanguage(params, languages);
  const confirmed = await confirmSignUp(service, claim, ofPage);
  if (!('user' in confirmed)) return { success: false, ...confirmed };
  const { user, newUser } = confirmed;
  const langCode = chosenLanguage(user) ?? ofPage;
  return {
    success: true,
    aid: enter(call, user),
    newUser,
    config: langCode === ofPage ? {} : { lang: language(langCode) },
    sync: buildWholeTree(service.db, user.userCode),
  };
}

/**
 * Also succeeds when there is nothing left to end. Only the account's own session can delete it. A log-out without a
 * connection comes later, when somebody else may use the browser: its token says which log-in is meant.
 */
function logout(call: Call): Answer {
  const { db } = call.service;
  const isDeletion = call.params.flag('deleteAccount');
  const session = bySession(call);
  const identity = isDeletion || !call.params.has('aid') ? identify(call) : byToken(call);
  if (isDeletion) {
    if (!identity) return { success: false, code: 0 };
    removeAccount(call.service, identity.user);
  }
  if (identity) {
    discardTripsOf(db, identity.login);
    endLogin(db, identity.login);
    if (!session || session.login.loginCode === identity.login.loginCode) endOwnSession(call);
  }
  return { success: true };
}

/** Deletes somebody else's account. The service's own people stay. */
function deleteAccount({ params, service }: UserCall): Answer {
  const user = getUser(service.db, params.number('userCode') ?? 0);
  if (user?.deleted !== 0 || isReserved(user.userCode)) throw new Refused();
  removeAccount(service, user);
  return { success: true };
}

function removeAccount({ db, pictures }: Call['service'], user: User): void {
  keepPreview(user);
  db.change(() => {
    leaveItems(db, user.userCode);
    deleteUser(db, user);
    showPerson(db, user.userCode);
  });
  pictures.remove('user', user.picture);
}

/** Answers the token of a new log-in. */
function enter(call: Call, user: User): string {
  const isForLocals = user.superUser === 1 && call.service.settings.isSuperUserLocal;
  if (isForLocals && !isLocal(call.http.request)) throw new Refused();
  const isPhone = call.params.text('deviceInfo').startsWith('app');
  const { login, token } = addLogin(call.service.db, user.userCode, isPhone ? 'phone' : 'web');
  startSession(call, login);
  rememberDevice(call, user.userCode);
  return token;
}

/**
 * Who guesses is slowed down for this account at once, for others and from elsewhere after a while. The owner's own
 * browser counts by itself: he gets in however much others guess.
 */
function logInLimits(call: Call, email: string, user?: User): { account: Limit[]; source: Limit[] } {
  const [key, ip] = [emailKey(email), call.http.request.ip];
  const device = user && findDevice(call, user.userCode);
  if (device)
    return { account: [{ source: `log-in of ${key} on ${device}`, free: 0, longest: LONGEST_WAIT }], source: [] };
  return {
    account: [
      { source: `log-in of ${key} from ${ip}`, free: 0, longest: LONGEST_WAIT },
      { source: `log-in of ${key}`, free: 20, longest: LONGEST_WAIT },
    ],
    source: [{ source: `log-in from ${ip}`, free: 20, longest: LONGEST_WAIT }],
  };
}
