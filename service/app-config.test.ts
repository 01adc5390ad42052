/*
 * Checks over HTTP what a client gets at its start: configuration, language, log-in and the first
 * sync. Each test but the last starts its own service and talks to it through one or more test
 * clients, where a new client stands for another browser. Steps within a test build on each other,
 * because log-ins and the chosen language carry over from one request to the next.
 */
import { expect, test } from 'vitest';
import type { LanguageCode } from '../src/core/protocol.ts';
import { addUser } from './accounts.ts';
import { seconds } from './database.ts';
import { hashToken } from './secrets.ts';
import { codeFor, PASSWORD, startService, synced, TestClient, TestUser } from './testing/client.ts';
import { language } from './texts.ts';
import { newVersionFor } from './versions.ts';

const EMAIL = 'nora@example.org';

// Each row holds the accept-language header, extra form fields, the expected language of the texts
// and some expected formats. Texts and formats are chosen apart: with de-AT and langCode 4 the
// texts are Spanish, while the formats stay Austrian. "en;q=0.2, fr-CH;q=0.7" gives fr-CH, since
// the weight counts and not the position. In the last row the form field accept-language wins over
// the header of that name.
test.each([
  ['de-DE,de;q=0.9,en;q=0.8', {}, 2, { locale: 'de-de', formatDate: 'd.m.Y', formatTime: 'H:i' }],
  ['en-US', {}, 1, { locale: 'en-us', formatDate: 'm/d/Y', formatDateTime: 'm/d/y, g:i a' }],
  ['en;q=0.2, fr-CH;q=0.7', {}, 3, { localIdentifier: 'fr-CH', formatDateDay: 'j.n' }],
  ['it-IT', {}, 1, { localIdentifier: 'it-IT', formatDateShort: 'd/m/y' }],
  ['', {}, 1, { localIdentifier: 'en-US' }],
  ['*, en-gbr, tlh, de-CH', {}, 2, { localIdentifier: 'de-CH' }],
  ['de-AT', { langCode: 4 }, 4, { localIdentifier: 'de-AT' }],
  ['de-AT', { langCode: 'null', 'accept-language': 'es-ES' }, 4, { localIdentifier: 'es-ES' }],
])(
  'a browser set to "%s" with %o gets language %i and its own formats',
  async (accepted, params, langCode, formats) => {
    const { address } = await startService();
    const body = new URLSearchParams({ appStatus: 'undefined', ...params } as Record<string, string>);
    const headers = { 'accept-language': accepted };
    const response = await fetch(`${address}/app/appConfig`, { method: 'POST', body, headers });
    const { config } = await response.json();
    // Only the formats named in the row are compared, so a row can pick out what is special about
    // its locale.
    expect(config).toMatchObject({ config: formats, lang: { langCode } });
  },
);

test("texts come only when the client has others, in the page's language as long as nobody has chosen one", async () => {
  const { app, address } = await startService();
  const client = new TestClient(address);
  await client.signUp({ app }, EMAIL, 'abcd');
  const start = async (langCode: LanguageCode) => {
    const langVersion = language(langCode).version;
    // Undefined means that no texts came, because the version sent is already that of the language
    // the service would answer in.
    return (await client.send('bin/appConfig', { appStatus: 2, langCode, langVersion })).config?.lang?.langCode;
  };
  const logIn = async (langCode: LanguageCode) => {
    await client.logIn(EMAIL, 'abcd');
    const init = { action: 'init', email: EMAIL, langVersion: language(langCode).version };
    return (await client.send('account', init)).config?.lang?.langCode;
  };
  const mailed = async () => {
    await client.send('account', { action: 'add', email: EMAIL, pw: 'abcd', langCode: 1 });
    // The newest mail has to come first: this is called twice in one test and expects another
    // subject the second time.
    return app.service.outbox.mails[0]!.subject;
  };
  // The version belongs to language 2 but the page asks for 3, so the texts the client holds don't
  // fit and the French ones come.
  const known = { appStatus: 2, langVersion: language(2).version, langCode: 3 };
  expect((await client.send('bin/appConfig', known)).config?.lang?.lang.yes).toBe('Oui');
  // The calls run one after the other, in the order of the list. The mail is in German although
  // its request says langCode 1.
  expect([await start(3), await logIn(2), await mailed()]).toEqual([
    undefined,
    undefined,
    'Ein neues Passwort für Korvalta',
  ]);

  await client.send('userData', { action: 'changeLang', langCode: 4 });
  // Now the chosen language 4 counts: a page in 1 or 2 is sent the Spanish texts, and one that
  // already has them gets none.
  expect([await start(1), await start(4), await logIn(2), await logIn(4)]).toEqual([4, undefined, 4, undefined]);
  expect(await mailed()).toBe('Una contraseña nueva para Korvalta');
  const confirmation = { action: 'confirm', confirmationCode: codeFor(app, EMAIL), pw: 'abcd', langCode: 1 };
  // The request names language 1, but the choice made before still wins.
  expect((await client.send('account', confirmation)).config?.lang?.langCode).toBe(4);
});

test("who isn't known yet is spoken to in the language of the page, whatever the browser prefers", async () => {
  const { app, address } = await startService();
  const client = new TestClient(address);
  expect(await client.send('eula', { langCode: 2 })).toMatchObject({ data: expect.stringContaining('Konto') });
  // No account has this address yet, so the mail can only go by the langCode of the request.
  await client.send('account', { action: 'add', email: EMAIL, pw: 'abcd', langCode: 2 });
  expect(app.service.outbox.mails[0]!.subject).toBe('Dein Code für Korvalta');
});

test('the start of somebody who has logged in brings his tree; a refused one, and a start after a log-out, none', async () => {
  const { app, address } = await startService();
  const client = new TestClient(address);
  const { aid } = await client.signUp({ app }, EMAIL, 'abcd');
  // A new client shares no session with the first, so aid and uid alone have to log it in.
  const byToken = await new TestClient(address).send('bin/appConfig', { appStatus: 2, aid, uid: EMAIL });
  expect(byToken).toMatchObject({ success: true, sync: { force: true } });
  expect(synced(byToken, 0)).toMatchObject({ email: EMAIL, mandant: { isKorvalta: true } });
  // Neither aid nor uid is sent here: the session from signing up is enough.
  expect((await client.send('bin/appConfig', { appStatus: 11 })).success, 'a reload in the same browser').toBe(true);
  const refused = await new TestClient(address).send('bin/appConfig', { appStatus: 2, aid: 'none', uid: EMAIL });
  // The whole answer is compared, so a refused start brings no configuration either.
  expect(refused).toEqual({ success: false, code: 0 });

  // A start with appStatus 0 ends the session, yet still brings the configuration that the log-in
  // page needs.
  const loggedOut = await client.send('bin/appConfig', { appStatus: 0 });
  expect(loggedOut).toMatchObject({ success: true, config: { config: { synchronizeInterval: 30_000 } } });
  expect(loggedOut).not.toHaveProperty('sync');
  expect((await client.send('treeData')).success, 'the session that was left is over').toBe(false);
});

test('a link logs in with a value that was made for it, more than once and until it runs out', async () => {
  const { app, address } = await startService();
  const { db } = app.service;
  const { userCode } = addUser(db, { email: EMAIL, password: '', langCode: 1 });
  // The table holds the hash, while the link carries the value itself. Times are in seconds: this
  // one has a minute left, the next ran out a second ago.
  db.insert('autoLogins', { value: hashToken('good'), userCode, expires: seconds() + 60 });
  db.insert('autoLogins', { value: hashToken('old'), userCode, expires: seconds() - 1 });
  const open = (uid: string) => new TestClient(address).send('bin/appConfig', { appStatus: 2, autoLogin: true, uid });
  for (const uid of ['good', 'good']) expect(await open(uid)).toMatchObject({ success: true, aid: expect.any(String) });
  // With autoLogin, uid is looked up as a link's value, so the address of an existing user opens
  // nothing.
  for (const uid of ['old', EMAIL, '']) expect(await open(uid)).toEqual({ success: false, code: 0 });
});

test('only a super user sees the client as somebody else, until that log-in ends, and his own can end before it', async () => {
  const running = await startService({ superUsers: ['sue@example.org'] });
  const [sue, ben] = [await TestUser.signUp(running, 'Sue'), await TestUser.signUp(running, 'Ben')];
  const seeAs = (client: TestClient, uid: unknown) => client.send('bin/appConfig', { action: 'insert', uid });
  expect(await seeAs(ben, sue.email)).toEqual({ success: false });
  // Even a super user can't pick herself or somebody who doesn't exist. The uid given to expect
  // tells which case failed.
  for (const uid of [sue.email, 'nobody@example.org', '']) expect((await seeAs(sue, uid)).success, uid).toBe(false);

  // Logs in once more to get the aid of her own log-in, which is needed to end just that one
  // below.
  const { aid: own } = await sue.logIn(sue.email, PASSWORD);
  const answer = await seeAs(sue, ben.userCode);
  expect(answer.userConfig).toMatchObject({ name: 'Ben', superUser: false });
  expect(synced(answer, 0)).toMatchObject({ name: 'Ben' });
  // Ends only her own log-in; the next request is still answered with Ben's data.
  await sue.send('account', { action: 'logout', aid: own, uid: sue.email });
  expect(synced(await sue.send('treeData', { sy_ts: 0 }), 0)).toMatchObject({ name: 'Ben' });
  await sue.send('account', { action: 'logout', aid: answer.aid, uid: ben.email });
  // Her own log-in ended before Ben's, so nothing is left that could answer.
  expect((await sue.send('treeData')).success).toBe(false);
});

test('clients hear of a newer version, number by number', () => {
  // Undefined means there is nothing to tell. An older client hears of the newer version, but
  // versionExpired is true only for 2.9, not for 3.0.9.
  expect(newVersionFor('3.1')).toBeUndefined();
  expect(newVersionFor('3.10')).toBeUndefined();
  expect(newVersionFor('3.0.9')).toEqual({ versionExpired: false });
  expect(newVersionFor('2.9')).toEqual({ versionExpired: true });
});
