import type { AppConfigAnswer } from '../../src/core/protocol.ts';
import { findUser, getUser, rememberLanguage, type User } from '../accounts.ts';
import { appConfiguration } from '../app-config.ts';
import { type Call, Refused } from '../calls.ts';
import { seconds } from '../database.ts';
import { readClient } from '../events.ts';
import { bySession, endOwnSession, identifyAtStart, startSession } from '../identity.ts';
import { discardTripsOf } from '../items/trips.ts';
import { openPath, superUserOnly } from '../path.ts';
import { userConfig } from '../people.ts';
import { hashToken } from '../secrets.ts';
import { addLogin, endLogin, rememberClient } from '../sessions.ts';
import { buildWholeTree } from '../sync.ts';
import { acceptedTags, language, pageLanguage } from '../texts.ts';
import { newVersionFor } from '../versions.ts';

/** The first request of every start: settings, code lists and texts, and to those who are logged in their tree. */
export default openPath('bin/appConfig', async (call): Promise<AppConfigAnswer> => {
  const { params } = call;
  if (params.text('action') === 'insert') return seeAs(call);

  const status = params.number('appStatus') ?? 0;
  if (status === 0 || status === 1) {
    // A log-out without a connection has left it, and with it the log-in.
    const left = bySession(call);
    if (left && String(left.user.userCode) === params.value('loggedOut')) {
      discardTripsOf(call.service.db, left.login);
      endLogin(call.service.db, left.login);
    }
    endOwnSession(call);
    return configure(call);
  }
  if (params.flag('autoLogin')) return logInByAddress(call);
  const identity = identifyAtStart(call);
  if (!identity) return { success: false, code: 0 };
  const { user, login } = identity;
  // It may be a newer client than the one that has logged in.
  rememberClient(call.service.db, login, readClient(params));
  return { ...configure(call, user), sync: buildWholeTree(call.service.db, user.userCode) };
});

function configure({ params, service, ...call }: Call, user?: User): AppConfigAnswer {
  const deviceLanguage = params.value('accept-language');
  const tags = deviceLanguage === undefined ? call.languages : acceptedTags(deviceLanguage);
  const ofPage = pageLanguage(params, tags);
  const langCode = user ? rememberLanguage(service.db, user, ofPage) : ofPage;

  const lang = language(langCode);
  const config = appConfiguration(langCode, tags, service.settings);
  if (lang.version !== params.value('langVersion')) config.lang = lang;
  return { success: true, config, newVersion: newVersionFor(params.value('clientVersion')) };
}

/** A link that logs in: its value was made for one user and works for a limited time, after a reload as well. */
function logInByAddress(call: Call): AppConfigAnswer {
  const { db } = call.service;
  const sql = 'SELECT userCode FROM autoLogins WHERE value = ? AND expires > ?';
  const found = db.get<User>(sql, hashToken(call.params.text('uid')), seconds());
  const user = found && getUser(db, found.userCode);
  if (!user) return { success: false, code: 0 };
  const { login, token } = addLogin(db, user.userCode, 'web');
  startSession(call, login);
  return { ...configure(call, user), aid: token, sync: buildWholeTree(db, user.userCode) };
}

/** Who looks after the service may see the client as somebody else: by his code or his address. */
const seeAs = superUserOnly((call): AppConfigAnswer => {
  const { db } = call.service;
  const uid = call.params.text('uid');
  const user = /^\d+$/.test(uid) ? getUser(db, Number(uid)) : findUser(db, uid);
  if (!user || user.deleted === 1 || user.userCode === call.user.userCode) throw new Refused();
  const { login, token } = addLogin(db, user.userCode, 'web');
  startSession(call, login);
  return { ...configure(call), aid: token, userConfig: userConfig(user), sync: buildWholeTree(db, user.userCode) };
});
