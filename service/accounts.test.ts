/*
 * Plays sign-up, log-in, confirmation codes, guessing and log-out against a running service, with
 * the requests that a browser or a phone sends. Each test starts a service and speaks to it
 * through clients that hold their own cookies, so a new TestClient is another browser, without a
 * session. The codes to confirm with are read out of the running app. Where time has to pass, the
 * tests move the clock ahead instead of waiting.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { codeFor, otherThan, type Running, startService, synced, TestClient } from './testing/client.ts';

/**
 * The capitals matter: the answers have to keep this spelling, while a log-in in small letters has
 * to find the same account.
 */
const EMAIL = 'Nora.Vogt@example.org';
const PASSWORD = 'Regenschirm-481';

// Otherwise the next test would begin with the clock that this one has moved.
afterEach(() => void vi.useRealTimers());

/** Lets the service's clock run ahead. */
function wait(seconds: number): void {
  // Only Date is replaced, so timers and the network go on as usual. Calls add up, since
  // Date.now() is read from the moved clock: wait(2) and then wait(4) is six seconds ahead.
  // Between calls the clock stands still.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + seconds * 1000 });
}

describe('an account', () => {
  test('goes from the sign-up through log-out, log-in and a forgotten password', async () => {
    const { app, address } = await startService();
    const browser = new TestClient(address);
    const confirmed = await browser.signUp({ app }, EMAIL, PASSWORD);
    expect(confirmed).toMatchObject({ success: true, newUser: true, sync: { force: true } });
    expect(synced(confirmed, 0)).toMatchObject({ email: EMAIL, name: '' });
    // Confirming has logged the browser in: no log-in comes before this.
    expect((await browser.send('treeData')).success).toBe(true);

    expect((await browser.send('account', { action: 'logout' })).success).toBe(true);
    // Code 0 is the answer to who isn't logged in; toEqual makes sure that nothing else comes with
    // it.
    expect(await browser.send('treeData')).toEqual({ success: false, code: 0 });
    // The token of a log-in (`aid`) and its address (`uid`) can open the account without a
    // password. After the log-out they must not.
    const revoked = { aid: confirmed.aid, uid: EMAIL };
    expect(await browser.send('treeData', revoked), "a browser's token ends with the log-out").toMatchObject({
      code: 0,
    });

    // Spaces around the address and small letters make no difference.
    const loggedIn = await browser.logIn(` ${EMAIL.toLowerCase()} `, PASSWORD);
    expect(loggedIn.success).toBe(true);
    const init = await browser.send('account', { action: 'init', email: EMAIL, langVersion: '' });
    expect(init).toMatchObject({ success: true, sync: { force: true }, config: { lang: { langCode: 1 } } });

    // A forgotten password takes the same way as a sign-up: "add" with the new password, then the
    // code. `newUser` tells the two apart in the answer.
    const forgetful = new TestClient(address);
    await forgetful.send('account', { action: 'add', email: EMAIL, pw: 'Neues-Wort-7' });
    expect((await new TestClient(address).logIn(EMAIL, PASSWORD)).success, 'the old one works until then').toBe(true);
    const reset = await forgetful.send('account', {
      action: 'confirm',
      confirmationCode: codeFor(app, EMAIL),
      pw: 'Neues-Wort-7',
    });
    expect(reset).toMatchObject({ success: true, newUser: false });
    // This browser had logged in with the old password; the new one has ended its token too.
    expect(await browser.send('treeData', { aid: loggedIn.aid, uid: EMAIL }), 'others are out').toMatchObject({
      code: 0,
    });
    expect((await new TestClient(address).logIn(EMAIL, PASSWORD)).success).toBe(false);
    // The wrong password just before starts a pause in which even the right one is refused. Ten
    // seconds outlast it.
    wait(10);
    expect((await new TestClient(address).logIn(EMAIL, 'Neues-Wort-7')).success).toBe(true);
  });

  test('can be confirmed after a restart of the browser, by its address', async () => {
    const { app, address } = await startService();
    await new TestClient(address).send('account', { action: 'add', email: EMAIL, pw: PASSWORD });
    const claim = { action: 'confirm', confirmationCode: codeFor(app, EMAIL), pw: PASSWORD };
    // A new browser has no session that says whose code it is: the code and the password alone
    // aren't enough, and the address has to come with them.
    expect((await new TestClient(address).send('account', claim)).success).toBe(false);
    expect((await new TestClient(address).send('account', { ...claim, email: EMAIL })).success).toBe(true);
  });

  test('is deleted with its address, and only from its own session', async () => {
    const { app, address } = await startService();
    const browser = new TestClient(address);
    await browser.signUp({ app }, EMAIL, PASSWORD);
    const stranger = new TestClient(address);
    // A deletion is a log-out with one more field.
    const deletion = { action: 'logout', deleteAccount: true };
    // Naming the account isn't enough: this client has neither its session nor its token.
    expect(await stranger.send('account', { ...deletion, email: EMAIL, uid: EMAIL })).toMatchObject({ success: false });
    expect((await browser.send('account', deletion)).success).toBe(true);
    expect((await browser.logIn(EMAIL, PASSWORD)).success).toBe(false);
    // The row itself stays and is emptied of what a log-in needs. If it were gone, `get` would
    // have no row to compare.
    expect(app.service.db.get('SELECT email, emailKey, password FROM users')).toEqual({
      email: null,
      emailKey: null,
      password: null,
    });
  });
});

describe('a confirmation code', () => {
  // Goes as far as the code, and answers with the browser that asked for it, whose tries are
  // counted apart from those of a stranger.
  const ask = async ({ app, address }: Running) => {
    const browser = new TestClient(address);
    await browser.send('account', { action: 'add', email: EMAIL, pw: PASSWORD });
    return { browser, code: codeFor(app, EMAIL) };
  };
  // Sends the address along, so that browsers which haven't asked for the code can try it as well.
  const confirm = (browser: TestClient, confirmationCode: string, pw: string) =>
    browser.send('account', { action: 'confirm', email: EMAIL, confirmationCode, pw });

  test('dies with the third mistake; only beside the right one is the password called wrong, which costs no try', async () => {
    const { browser, code } = await ask(await startService());
    const wrong = otherThan(code);
    // Both wrong codes get the same answer, though only the second comes with the right password:
    // nobody learns from it which of the two was wrong.
    expect(await confirm(browser, wrong, 'mistyped')).toEqual({ success: false });
    expect(await confirm(browser, wrong, PASSWORD)).toEqual({ success: false });
    // Three wrong passwords beside the right code lie between the second and the third mistake. If
    // they counted, the next answer would be another one.
    for (const pw of ['', 'mistyped', 'mistyped'])
      expect(await confirm(browser, code, pw)).toEqual({ success: false, status: 'password' });
    expect(await confirm(browser, wrong, PASSWORD)).toEqual({ success: false, status: 'invalid', count: 3 });
    // Even the right code with the right password comes too late now.
    expect(await confirm(browser, code, PASSWORD)).toEqual({ success: false, status: 'invalid', count: 3 });
  });

  test('dies with the tenth wrong password', async () => {
    const { browser, code } = await ask(await startService());
    // Sent together, so that the count has to hold while requests overlap: nine are told that the
    // password is wrong, the tenth ends the code.
    const guesses = await Promise.all(Array.from({ length: 20 }, () => confirm(browser, code, 'guess')));
    expect(guesses.filter(({ status }) => status === 'password')).toHaveLength(9);
    expect(await confirm(browser, code, PASSWORD)).toMatchObject({ success: false, status: 'invalid' });
  });

  test("isn't used up by strangers, who learn nothing of it", async () => {
    const running = await startService();
    const { browser, code } = await ask(running);
    const stranger = new TestClient(running.address);
    const answers = [];
    // One after the other, as the order decides: the stranger has two tries, and from the third on
    // even the right code is "invalid" to him. The first two answers are alike, so he can't see
    // that his first code was right.
    for (const guess of [code, otherThan(code), code, code]) answers.push(await confirm(stranger, guess, 'guess'));
    expect(answers.map(({ status }) => status)).toEqual(['codeOrPassword', 'codeOrPassword', 'invalid', 'invalid']);
    // The stranger's four tries have taken none from the browser that asked.
    expect((await confirm(browser, code, PASSWORD)).success).toBe(true);
  });

  test('has no more tries for whoever has asked for it and guesses in two browsers', async () => {
    const running = await startService();
    const { browser, code } = await ask(running);
    const second = new TestClient(running.address);
    // Unlike the stranger above, the second browser knows the password. Its two mistakes and the
    // one of the first browser make three together, and the code is dead in both.
    for (const guesser of [second, second, browser]) await confirm(guesser, otherThan(code), PASSWORD);
    expect(await confirm(browser, code, PASSWORD)).toMatchObject({ success: false, status: 'invalid' });
    expect(await confirm(second, code, PASSWORD)).toMatchObject({ success: false, status: 'invalid' });
  });

  test('has expired after a day', async () => {
    const { browser, code } = await ask(await startService());
    wait(24 * 60 * 60 + 1);
    // The count is 0 because no mistake was made: the code has ended by its age, one second after
    // the day.
    expect(await confirm(browser, code, PASSWORD)).toEqual({ success: false, status: 'invalid', count: 0 });
  });

  test('is good for a second try when the answer to the first was lost, and others of its address end', async () => {
    const { app, address } = await startService();
    // Asks for a code and answers with the function that confirms it, so that a test can choose
    // the order of several. The code is read at once, before the next request for the same address
    // brings another. The claim has no address: the session says whose it is.
    const begin = async (pw: string) => {
      const browser = new TestClient(address);
      await browser.send('account', { action: 'add', email: EMAIL, pw });
      const claim = { action: 'confirm', confirmationCode: codeFor(app, EMAIL), pw };
      return () => browser.send('account', claim);
    };
    const confirmOlder = await begin('another');
    const confirm = await begin(PASSWORD);
    const { userCode } = synced(await confirm(), 0)!;
    // The same claim once more, as a browser sends it that got no answer. The same user code shows
    // that no second account was made.
    const again = await confirm();
    expect(again).toMatchObject({ success: true, newUser: true });
    expect(synced(again, 0)!.userCode).toBe(userCode);
    // This code was asked for earlier for the same address; it ended when the newer one was
    // confirmed.
    expect((await confirmOlder()).success).toBe(false);

    const confirmNewer = await begin('Neues-Wort-7');
    expect((await confirmNewer()).success).toBe(true);
    // The claim that was good for a second try must not be good any more, or it would bring back
    // the password that has just been replaced.
    expect((await confirm()).success, 'the old password stays gone').toBe(false);
  });

  test('has three tries also when a hundred come at the same time', async () => {
    const { app, address } = await startService();
    const browser = new TestClient(address);
    await browser.send('account', { action: 'add', email: EMAIL, pw: PASSWORD });
    const wrong = otherThan(codeFor(app, EMAIL));
    const guess = { action: 'confirm', confirmationCode: wrong, pw: PASSWORD };
    const answers = await Promise.all(Array.from({ length: 100 }, () => browser.send('account', guess)));
    // Two get the plain refusal for a wrong code; the third mistake and what comes after it are
    // "invalid". More than two would mean that requests slipped past the count together.
    expect(answers.filter(({ status }) => status !== 'invalid')).toHaveLength(2);
  });

  test('is sent to an address five times a day', async () => {
    const { app, address } = await startService();
    const browser = new TestClient(address);
    // Without an argument each call comes from a new browser, so the limit that is met here
    // belongs to the address and not to the browser.
    const add = (client = new TestClient(address)) =>
      client.send('account', { action: 'add', email: EMAIL, pw: PASSWORD });
    for (let count = 0; count < 4; count++) expect((await add()).success).toBe(true);
    // The fifth and last code goes to the browser that needs it below.
    expect((await add(browser)).success).toBe(true);
    const refused = await add();
    expect(refused).toMatchObject({ success: false, hasCode: false, timeout: 60 });
    // `nextCode` is in seconds: nearly the whole day is left, as the codes were sent just now.
    expect(refused.nextCode).toBeGreaterThan(23 * 60 * 60);

    const code = codeFor(app, EMAIL);
    // No further code is sent, but this browser still has one that it can use, which `hasCode`
    // tells it. The new browser before it was told false.
    expect(await add(browser), 'the last one is good').toMatchObject({ success: false, hasCode: true });
    // Three mistakes end the code, and `hasCode` changes with it.
    for (let count = 0; count < 3; count++) await confirm(browser, otherThan(code), PASSWORD);
    expect(await add(browser), 'it is used up').toMatchObject({ success: false, hasCode: false });
    wait(24 * 60 * 60 + 1);
    expect((await add()).success).toBe(true);
  });
});

describe('guessing', () => {
  // Pauses are told in whole seconds: the clock stands still until a test lets it run ahead.
  beforeEach(() => wait(0));

  test('an endless password keeps nobody waiting', async () => {
    const { app, address } = await startService();
    const browser = new TestClient(address);
    await browser.signUp({ app }, EMAIL, PASSWORD);
    // Leaves a code waiting, for the "confirm" below.
    await browser.send('account', { action: 'add', email: EMAIL, pw: PASSWORD });
    // Marks that have to be put in order: reading them all would take minutes.
    const pw = 'a\u0301\u0323'.repeat(1) + '\u0301\u0323'.repeat(150_000);
    // The three requests that take a password. Nothing here measures the time: if one of them read
    // all the marks, the test would run into its time limit.
    for (const action of ['weblogin', 'add', 'confirm']) {
      const request = { action, email: EMAIL, pw, confirmationCode: codeFor(app, EMAIL) };
      expect(await browser.send('account', request), action).toMatchObject({ success: false });
    }
  });

  test("doesn't keep the owner out of his own browser, nor from a new password", async () => {
    const { app, address } = await startService();
    const owner = new TestClient(address);
    await owner.signUp({ app }, EMAIL, PASSWORD);
    const stranger = new TestClient(address);
    // After each guess but the last the pause is waited out, so that the stranger is in the middle
    // of one when the checks begin.
    for (let count = 0; count < 25; count++) {
      const { timeout = 0 } = await stranger.logIn(EMAIL, `guess ${count}`);
      if (count < 24) wait(timeout);
    }
    // Uses up the five codes that the address gets in a day.
    for (let count = 0; count < 5; count++) {
      await stranger.send('account', { action: 'add', email: EMAIL, pw: 'abcd' });
    }
    // The right password doesn't help during the pause, in this browser.
    expect((await stranger.logIn(EMAIL, PASSWORD)).timeout).toBeGreaterThan(0);
    // This browser has been logged in to the account before, and the stranger's pause doesn't hold
    // for it.
    expect((await owner.logIn(EMAIL, PASSWORD)).success).toBe(true);
    const forgotten = { action: 'add', email: EMAIL, pw: PASSWORD };
    expect((await stranger.send('account', forgotten)).success).toBe(false);
    // The same request that the stranger was just refused: his five codes don't count against the
    // owner's browser.
    expect((await owner.send('account', forgotten)).success).toBe(true);
    // The pause is that of a first mistake: the stranger's 25 haven't been added to it.
    expect(await owner.logIn(EMAIL, 'mistyped'), 'his own mistakes count').toMatchObject({ timeout: 2 });
  });

  test('gets slower for one account, while another logs in from the same place', async () => {
    const { app, address } = await startService();
    await new TestClient(address).signUp({ app }, EMAIL, PASSWORD);
    await new TestClient(address).signUp({ app }, 'other@example.org', PASSWORD);
    const browser = new TestClient(address);
    const pauses: number[] = [];
    for (let count = 0; count < 4; count++) {
      const { timeout = 0 } = await browser.logIn(EMAIL, `guess ${count}`);
      pauses.push(timeout);
      wait(timeout);
    }
    // Each mistake doubles the pause, though the one before was waited out: waiting doesn't set
    // the count back.
    expect(pauses).toEqual([2, 4, 8, 16]);
    // The fifth mistake, this time without waiting, so that the next log-in falls into its pause.
    await browser.logIn(EMAIL, 'guess 5');
    expect((await browser.logIn(EMAIL, PASSWORD)).success, 'the right one during the pause').toBe(false);
    // The same browser and the same machine: the pause belongs to the account that was guessed at.
    expect((await browser.logIn('other@example.org', PASSWORD)).success).toBe(true);
    wait(60);
    expect((await browser.logIn(EMAIL, PASSWORD)).success).toBe(true);
  });

  test('gets one answer for many tries at once, while the owner may log in on two devices at once', async () => {
    const { app, address } = await startService();
    await new TestClient(address).signUp({ app }, EMAIL, PASSWORD);
    const tryAll = async (passwords: string[]) => {
      const answers = await Promise.all(passwords.map((password) => new TestClient(address).logIn(EMAIL, password)));
      return answers.map(({ success }) => success);
    };
    // Log-ins at the same moment don't hold each other up as long as the password is right.
    expect(await tryAll([PASSWORD, PASSWORD])).toEqual([true, true]);
    // Among wrong ones the right password is refused too. Otherwise somebody could send many
    // guesses at once and see which one was let in.
    expect(await tryAll(['guess 1', 'guess 2', PASSWORD])).toEqual([false, false, false]);
  });

  test('is slowed down over many accounts as well, but nobody who only logs in often', async () => {
    const { app, address } = await startService();
    await new TestClient(address).signUp({ app }, EMAIL, PASSWORD);
    const browser = new TestClient(address);
    // Thirty log-ins that succeed are more than the guesses below, and still nobody is slowed down
    // by them.
    for (let count = 0; count < 30; count++) expect((await browser.logIn(EMAIL, PASSWORD)).success).toBe(true);
    // One try for each address, so that no single account gets a pause: only the sum over all of
    // them can slow down what follows.
    for (let count = 0; count < 21; count++) await browser.logIn(`somebody${count}@example.org`, '1234');
    // A new browser with the right password is refused as well, so the count isn't kept in the
    // browser that guessed.
    const another = new TestClient(address);
    expect((await another.logIn(EMAIL, PASSWORD)).success).toBe(false);
    wait(3);
    expect((await another.logIn(EMAIL, PASSWORD)).success).toBe(true);
  });

  test('finds no address: every answer is the same with and without an account', async () => {
    const { app, address } = await startService();
    const owner = new TestClient(address);
    await owner.signUp({ app }, EMAIL, PASSWORD);
    await owner.send('userData', { action: 'insert', name: 'Nora Vogt' });
    const stranger = new TestClient(address);
    // The four requests that anyone can send with an address alone. Both addresses go through them
    // in the same order, so they have the same tries behind them each time.
    for (const request of [
      { action: 'weblogin', pw: 'wrong' },
      { action: 'add', pw: 'abcd' },
      { action: 'init' },
      { action: 'confirm', confirmationCode: '1', pw: 'x' },
    ]) {
      // New clients, so that no cookie of an earlier request makes a difference.
      const [known, unknown] = await Promise.all(
        [EMAIL, 'nobody@example.org'].map((email) => new TestClient(address).send('account', { ...request, email })),
      );
      // The whole answers are compared: a pause or a field that only one of them has would give
      // the account away.
      expect(known, request.action).toEqual(unknown);
    }
    // `ac` is the list of remembered accounts, as JSON in a string. A stranger who puts an address
    // in it gets an empty list, not an error; the name comes only to the browser of the owner.
    const remembered = { action: 'getUsers', ac: JSON.stringify([{ uid: EMAIL }]) };
    expect(await stranger.send('account', remembered)).toEqual({ success: true, users: [] });
    expect((await owner.send('account', remembered)).users).toEqual([{ email: EMAIL, name: 'Nora Vogt', pic: null }]);
  });
});

describe('a log-in', () => {
  test('is opened again by its token, together with its own address only', async () => {
    const { app, address } = await startService();
    const browser = new TestClient(address);
    const { aid } = await browser.signUp({ app }, EMAIL, PASSWORD);
    // The same browser goes over to a second account; the token of the first is still good.
    await browser.signUp({ app }, 'other@example.org', PASSWORD);
    const page = new TestClient(address);
    // The token is real and so is the address, but they belong to different accounts.
    expect(await page.send('treeData', { aid, uid: 'other@example.org' })).toMatchObject({ code: 0 });
    expect((await page.send('treeData', { aid, uid: EMAIL })).success).toBe(true);
    // Without the token this time: the request before has given the page a session.
    expect((await page.send('treeData')).success, 'from then on by its session').toBe(true);
  });

  test('of another tab is not taken for that of the page which asks', async () => {
    const { app, address } = await startService();
    const browser = new TestClient(address);
    const first = synced(await browser.signUp({ app }, EMAIL, PASSWORD), 0)!;
    await browser.signUp({ app }, 'other@example.org', PASSWORD);
    // `rID` begins with the user code of the account that the page shows. The browser's session
    // belongs to the second account by now; without this check the new name would go to the wrong
    // one.
    const rename = { action: 'insert', name: 'Nora', rID: `${first.userCode}_7` };
    expect(await browser.send('userData', rename)).toMatchObject({ success: false, code: 0 });
    // A log-out from the page of the first account must not end the session of the second.
    await browser.send('account', { action: 'logout', rID: `${first.userCode}_8` });
    expect((await browser.send('treeData')).success, 'the other tab stays logged in').toBe(true);
  });

  test('of somebody who was there for once doesn’t open his account to who stays logged in', async () => {
    const { app, address } = await startService();
    const browser = new TestClient(address);
    const { aid } = await browser.signUp({ app }, EMAIL, PASSWORD);
    const { userCode } = synced(await browser.signUp({ app }, 'other@example.org', PASSWORD), 0)!;
    // Token and address are those of the first account, session and `rID` those of the second.
    const start = { appStatus: 2, aid, uid: EMAIL, rID: `${userCode}_0` };
    expect(synced(await browser.send('bin/appConfig', start), 0)).toMatchObject({ email: EMAIL });
    // No token here: the session itself has gone over to the first account, so that it doesn't
    // show one account and answer for the other.
    expect(synced(await browser.send('treeData', { force: true }), 0)).toMatchObject({ email: EMAIL });
  });

  test('ends with a log-out that the service hears of late, and no other with it', async () => {
    const { app, address } = await startService();
    const browser = new TestClient(address);
    const { aid } = await browser.signUp({ app }, EMAIL, PASSWORD);
    const second = await browser.signUp({ app }, 'other@example.org', PASSWORD);
    const { userCode } = synced(second, 0)!;
    // The token names the first account, while the session is that of the second: only what the
    // token names may end.
    await browser.send('account', { action: 'logout', aid, uid: EMAIL, rID: `${userCode}_1` });
    expect(await new TestClient(address).send('treeData', { aid, uid: EMAIL })).toMatchObject({ code: 0 });
    expect((await browser.send('treeData')).success).toBe(true);

    // The page was closed before it could be told.
    await browser.send('bin/appConfig', { appStatus: 0, loggedOut: userCode });
    // `loggedOut` named the account by its user code at the next start of the page. That has to
    // end its token just as a log-out would.
    const key = { aid: second.aid, uid: 'other@example.org' };
    expect(await new TestClient(address).send('treeData', key)).toMatchObject({ code: 0 });
  });

  test('on a phone outlives the log-out, as a remembered account, but gets no notices', async () => {
    const { app, address } = await startService();
    await new TestClient(address).signUp({ app }, EMAIL, PASSWORD);
    const phone = new TestClient(address);
    // Tells the service that this log-in comes from the app on a phone; the log-ins of the
    // browsers above are sent without it.
    const deviceInfo = 'app||phone||Android';
    const { aid } = await phone.send('account', { action: 'weblogin', email: EMAIL, pw: PASSWORD, deviceInfo });
    const registered = await phone.fetch('app/apns?task=register&devicetoken=abc&os=Android');
    expect(await registered.json()).toMatchObject({ success: true });
    await phone.send('account', { action: 'logout' });
    // The log-out takes the device off the list for notices, though the token stays.
    expect(app.service.db.all('SELECT * FROM pushDevices')).toEqual([]);
    // The token takes the place of the password, which `enc` tells. It comes back unchanged, so
    // what the phone has remembered stays good.
    const again = await phone.send('account', { action: 'weblogin', email: EMAIL, pw: aid, enc: true, deviceInfo });
    expect(again).toEqual({ success: true, aid });
  });
});

test('no password, code or session can be read in the data folder', async () => {
  const { app, address, folder } = await startService();
  const browser = new TestClient(address);
  await browser.send('account', { action: 'add', email: EMAIL, pw: PASSWORD });
  const code = codeFor(app, EMAIL);
  const pending = app.service.db.get<Record<string, unknown>>('SELECT * FROM pending')!;
  // The columns become strings first, or a code that was stored as a number wouldn't be found.
  expect(Object.values(pending).map(String)).not.toContain(code);
  const { aid } = await browser.send('account', { action: 'confirm', confirmationCode: code, pw: PASSWORD });
  // A mistyped password is close to the right one, and here it contains it: if failed log-ins were
  // written down with what was typed, the search below would find it.
  await browser.logIn(EMAIL, `${PASSWORD} mistyped`);

  const files = readdirSync(folder, { recursive: true, withFileTypes: true }).filter((entry) => entry.isFile());
  // In latin1 every byte becomes one character, so files that aren't text can be searched too
  // without losing anything.
  const stored = files.map((entry) => readFileSync(join(entry.parentPath, entry.name), 'latin1')).join('\n');
  // Shows that the search does find what is stored in plain: without it, an empty folder would
  // pass as well.
  expect(stored).toContain(EMAIL);
  // The password, the token of the log-in and the values of the cookies; the code was looked for
  // above, in its own row.
  for (const secret of [PASSWORD, aid!, ...browser.cookies.values()]) expect(stored).not.toContain(secret);
});
