/*
 * Follows mails from a request to the outbox of a running service. Mails are written after the
 * response has gone out, so the tests poll the outbox instead of reading it straight after a
 * request. Most of them empty it first, so that mails about people joining don't mix with those
 * under test. They cover wording and language, hidden members, groups, the room in the outbox and
 * repeated requests.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { codeFor, startService, TestClient, TestUser } from './testing/client.ts';
import { booking, cost, shareItem } from './testing/items.ts';

// Gives the real clock back even when a test fails, so that the next one doesn't start in 2035.
afterEach(() => void vi.useRealTimers());

test('what happens in an item is mailed to the others who want that, in their language', async () => {
  // The date alone is faked. Timers stay real, since polling and the server depend on them. The
  // bookings below lie some days after this date.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.UTC(2035, 0, 1) });
  const running = await startService();
  const [mia, anna, ben] = await Promise.all(['Mia', 'Anna', 'Ben'].map((name) => TestUser.signUp(running, name)));
  const { db, outbox } = running.app.service;
  // Anna's mails have to come in German while Mia's stay in English, although the same events
  // cause them.
  db.run('UPDATE users SET langCode = 2 WHERE userCode = ?', anna!.userCode);
  const itemCode = await shareItem(mia!, [anna!, ben!], { valueCurrency: 43 });
  // Ben shares the item but wants no mails, so the exact lists below would fail if he got one.
  await ben!.ask('itemUserSettings', { action: 'emailNotification', itemCode, value: 0 });
  // The mail about Ben's joining may still be on its way. Without this wait it could land in the
  // first list that mailsOf returns.
  await expect.poll(() => outbox.mails.map(({ subject }) => subject)).toContain('Van: Ben has joined');

  /** The mails that a request leads to. */
  const mailsOf = async (user: TestUser, path: string, params: object) => {
    // What earlier steps left would otherwise end the polling at once and be returned as the
    // result.
    outbox.mails.length = 0;
    expect(await user.ask(path, { ...params })).toMatchObject({ success: true });
    await expect.poll(() => outbox.mails).not.toEqual([]);
    // The first line is the news itself; the links below it are left out of the comparison.
    return outbox.mails.map(({ to, subject, text }) => [to, subject, text.split('\n')[0]]);
  };
  // The number is written the German way, 1234.5 as 1.234,50, and a no-break space ties it to its
  // currency.
  expect(await mailsOf(mia!, 'itemCostsData', cost('insert', itemCode, { value: 1234.5, info: 'Diesel' }))).toEqual([
    ['anna@example.org', 'Van: neue Ausgabe', 'Mia hat 1.234,50\u00a0€ bezahlt (Diesel)'],
  ]);
  // The payment goes to Anna, so her mail says “dir” instead of naming her.
  const payment = { costType: 2, value: 50, info: 'Thanks', split: JSON.stringify([anna!.userCode]) };
  expect(await mailsOf(mia!, 'itemCostsData', cost('insert', itemCode, payment))).toEqual([
    ['anna@example.org', 'Van: neue Zahlung', 'Mia hat dir 50,00\u00a0€ gezahlt (Thanks)'],
  ]);
  // Mia has chosen no format yet, so the date is written as her language does. The pattern leaves
  // open what follows 5:00, where the kind of space before PM can vary.
  const period = { fromDate: '2035-01-12 17:00', toDate: '2035-01-12 19:30' };
  expect(await mailsOf(anna!, 'calendarData', booking('insert', itemCode, period))).toEqual([
    [
      'mia@example.org',
      'New booking @ Van',
      expect.stringMatching(/^Anna has booked from Jan 12, 2035, 5:00.* for 2 hours, 30/),
    ],
  ]);
  // From here on Mia's own formats count: day before month, and 17:00 instead of 5:00 PM.
  await mia!.ask('userData', { action: 'config', config: 'formatDate', value: 'dd/MM/yy' });
  await mia!.ask('userData', { action: 'config', config: 'formatTime', value: 'HH:mm' });
  const later = { fromDate: '2035-01-13 17:00', toDate: '2035-01-13 19:30' };
  expect(await mailsOf(anna!, 'calendarData', booking('insert', itemCode, later))).toEqual([
    ['mia@example.org', 'New booking @ Van', expect.stringMatching(/^Anna has booked from 13\/01\/2035, 17:00 /)],
  ]);
  // The first booking, that of 12 January, is deleted by somebody other than its owner, so Anna
  // reads that it was hers.
  expect(await mailsOf(mia!, 'calendarData', booking('delete', itemCode, { shareCode: 1 }))).toEqual([
    [
      'anna@example.org',
      'Buchung gelöscht @ Van',
      expect.stringMatching(/^Mia hat deine Buchung gelöscht: 12\.01\.2035, /),
    ],
  ]);
  // Eva comes by the public code, which makes her somebody who asks to join. The exact list shows
  // that Anna, who shares the item too, isn't told.
  const eva = await TestUser.signUp(running, 'Eva');
  const { itemCodePublic } = db.get<{ itemCodePublic: string }>('SELECT * FROM items WHERE itemCode = ?', itemCode)!;
  expect(await mailsOf(eva, 'itemUserData', { action: 'accept', itemCodeExternal: itemCodePublic })).toEqual([
    ['mia@example.org', 'Van: new request', 'Eva would like to join.'],
  ]);
  // The outbox still holds the mail from the last call, whose link has to lead to the item by its
  // public code.
  expect(outbox.mails[0]!.text).toContain(`${running.address}/?item=${itemCodePublic}`);
  const letIn = { action: 'accept', itemCode, userCode: eva.userCode };
  const accepted = ['eva@example.org', 'Van: request accepted', 'You are a member now.'];
  // Other mails may go out along with this one, so the list needs to contain it but not equal it.
  expect(await mailsOf(mia!, 'itemUserData', letIn)).toContainEqual(accepted);
});

test('who must not know the others reads in no mail what they do', async () => {
  const running = await startService();
  const [mia, anna, ben] = await Promise.all(['Mia', 'Anna', 'Ben'].map((name) => TestUser.signUp(running, name)));
  const { outbox } = running.app.service;
  // In this item the members are hidden from each other, but not from Mia, who owns it.
  const itemCode = await shareItem(mia!, [anna!, ben!], { isAnonymized: 1 });
  await expect.poll(() => outbox.mails.map(({ subject }) => subject)).toContain('Van: Ben has joined');
  outbox.mails.length = 0;
  // A cost that Anna bears alone doesn't concern Ben, so Mia is the one who hears of it.
  await anna!.ask('itemCostsData', cost('insert', itemCode, { split: JSON.stringify([anna!.userCode]) }));
  await expect.poll(() => outbox.mails.map(({ to }) => to)).toEqual(['mia@example.org']);
  // Now Ben has a share in the cost and must be told, though not by whom: his mail begins with
  // “Someone”.
  await anna!.ask(
    'itemCostsData',
    cost('insert', itemCode, { split: JSON.stringify([anna!.userCode, ben!.userCode]) }),
  );
  await expect.poll(() => outbox.mails.map(({ to }) => to)).toContain('ben@example.org');
  expect(outbox.mails.find(({ to }) => to.startsWith('ben'))!.text).toMatch(/^Someone has paid/);
});

test('a group that comes to an item brings no mail for each of its people', async () => {
  const running = await startService();
  const [mia, anna, ben] = await Promise.all(['Mia', 'Anna', 'Ben'].map((name) => TestUser.signUp(running, name)));
  const { db, outbox } = running.app.service;
  db.run('UPDATE users SET tenantAdmin = 1 WHERE userCode = ?', mia!.userCode);
  const itemCode = await shareItem(mia!, []);
  const { userGroupCode } = await mia!.ask('userGroupData', { action: 'insert', name: 'Street', insertId: 'a81c' });
  const users = JSON.stringify([anna!, ben!].map(({ email }) => ({ name: email, id: email })));
  await mia!.ask('userGroupData', { action: 'add', object: 'user', userGroupCode, users });
  outbox.mails.length = 0;
  await mia!.ask('userGroupData', { action: 'add', object: 'item', userGroupCode, items: JSON.stringify([itemCode]) });
  // This expense marks the end of the wait. Mails about people joining would have been caused
  // before it and would show up beside the two expected ones, for Anna and Ben.
  await mia!.ask('itemCostsData', cost('insert', itemCode));
  await expect.poll(() => outbox.mails).toHaveLength(2);
  expect(outbox.mails.map(({ subject }) => subject)).toEqual(['Van: new expense', 'Van: new expense']);
});

test('whatever happens in items, the code of a sign-up stays to be read', async () => {
  const running = await startService();
  const [mia, ben] = await Promise.all(['Mia', 'Ben'].map((name) => TestUser.signUp(running, name)));
  const { outbox } = running.app.service;
  const itemCode = await shareItem(mia!, [ben!]);
  await new TestClient(running.address).send('account', { action: 'add', email: 'nora@example.org', pw: 'abcd' });
  // Read before the flood of messages, to be compared with what can be read after it.
  const code = codeFor(running.app, 'nora@example.org');
  // Ten more than the hundred news mails that are expected to remain.
  for (let count = 1; count <= 110; count++) {
    await ben!.send('chatDataUser', { action: 'insert', itemCode, chatUserCode: 1, message: `Hello ${count}` });
  }
  // The newest mail comes first, so once this one is there, the earlier messages have been dealt
  // with.
  await expect.poll(() => outbox.mails[0]!.text).toContain('Hello 110');
  // The sign-up mail begins with “Welcome” and isn't counted here.
  expect(outbox.mails.filter(({ text }) => text.startsWith('Hello'))).toHaveLength(100);
  expect(code).toMatch(/^\d{3}$/);
  expect(codeFor(running.app, 'nora@example.org')).toBe(code);
});

test('who asks to join again and again is mailed about once a day', async () => {
  const running = await startService();
  const [mia, ben] = await Promise.all(['Mia', 'Ben'].map((name) => TestUser.signUp(running, name)));
  const itemCode = await shareItem(mia!, [], { isPublic: 10 });
  // Each round withdraws the request, so the next one is a new request and not a repetition of one
  // still open.
  for (let count = 0; count < 3; count++) {
    expect(await ben!.ask('itemUserData', { action: 'request', itemCode })).toMatchObject({ success: true });
    expect(await ben!.ask('itemUserData', { action: 'delete', itemCode })).toMatchObject({ success: true });
  }
  const { mails } = running.app.service.outbox;
  expect(mails.filter(({ subject }) => subject === 'Van: new request')).toHaveLength(1);
});
