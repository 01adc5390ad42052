/*
 * Drives the membership rules of items end to end: a test starts a service, signs up users, lets
 * them ask, accept, invite, leave, ban or work with groups, and checks what the others then see.
 * What a user knows lives in his `tree`, which takes in the changes that come with the answers. A
 * change made by somebody else is therefore mostly fetched with `treeData` before the `tree` is
 * read. Where a test needs a state or a right that its users can't give themselves, it writes to
 * the service's database directly.
 */
import { join } from 'node:path';
import BetterSqlite from 'better-sqlite3';
import { expect, test } from 'vitest';
import type { ItemAnswer, SearchAnswer, UserProfileAnswer } from '../../src/core/protocol.ts';
import { addUser } from '../accounts.ts';
import { schema } from '../schema.ts';
import { type AnyAnswer, type Running, startService, synced, TestClient, TestUser } from '../testing/client.ts';
import { booking, cost, hoursFromNow, invite, itemForm, shareItem } from '../testing/items.ts';
import { addGroup } from './groups.ts';

/**
 * Signs up one after the other, so the users come back in the order of the names. The plain array
 * type says nothing of its length, which is why callers cast the result to a tuple or put `!`
 * behind each user.
 */
async function signUp(running: Running, ...names: string[]): Promise<TestUser[]> {
  const users: TestUser[] = [];
  for (const name of names) users.push(await TestUser.signUp(running, name));
  return users;
}

/** Lets an item be found, as somebody does who has looked at it. */
function release({ app }: Running): void {
  // Has no WHERE clause, so it approves each item in the table; a test that needs one item to stay
  // unapproved can't use it.
  app.service.db.run("UPDATE items SET config = json_set(config, '$.isApproved', 1)");
}

test('somebody who asks to join sees nothing until he is accepted, and then everything', async () => {
  // With this setting a public item starts with `isApproved` at 0, and until `release` sets it to
  // 1 a request to join fails as if the item weren't there.
  const running = await startService({ publicItemsNeedApproval: true });
  const [mia, anna, tom] = (await signUp(running, 'Mia', 'Anna', 'Tom')) as [TestUser, TestUser, TestUser];
  const itemCode = await shareItem(mia, [anna], { isPublic: 2.5 });
  expect(mia.tree.items.get(itemCode)!.entry.config).toContainEqual({ name: 'isApproved', value: 0 });
  // A function, because the same request is sent three times with different outcomes: refused
  // before the approval, taken after it, and refused again once Tom is banned.
  const ask = () => tom.ask('itemUserData', { action: 'request', itemCode });
  expect((await ask()).success, 'nobody can find it yet').toBe(false);
  release(running);
  const { itemData } = await tom.send('itemData', { action: 'getItem', itemCode });
  // A stranger learns who owns the item, but Anna is reduced to an empty name, code 0 and no
  // picture: he sees that there is a second person, not who it is.
  expect(itemData).toMatchObject({ name: 'Van', users: [{ name: 'Mia' }, { name: '', userCode: 0, picture: null }] });
  // The cost and the message are written before Tom asks, so that the test can show both that they
  // are kept from him while he waits and that they reach him afterwards.
  await mia.ask('itemCostsData', cost('insert', itemCode));
  await mia.ask('chatDataUser', { action: 'insert', itemCode, chatUserCode: 1, message: 'Hello' });

  expect((await ask()).success).toBe(true);
  // A membership needs two consents: `invitation_accepted` is the person's own, `request_accepted`
  // that of the item's administrators. Whoever asks has given the first and waits for the second;
  // whoever is invited starts the other way round.
  const waiting = tom.tree.items.get(itemCode)!;
  expect(waiting.entry).toMatchObject({ invitation_accepted: true, request_accepted: false });
  expect([waiting.costs, waiting.notes, tom.tree.conversations.size]).toEqual([undefined, undefined, 0]);

  await mia.ask('treeData');
  expect(mia.tree.items.get(itemCode)!.members.get(tom.userCode)).toMatchObject({
    name: 'Tom',
    request_accepted: false,
  });
  // With a `userCode`, `accept` answers somebody else's request; without one, as in the tests
  // below, it speaks for the sender himself.
  await mia.ask('itemUserData', { action: 'accept', itemCode, userCode: tom.userCode });
  await tom.ask('treeData');
  // Compares the tree that grew by single changes with one loaded from scratch. If the sync forgot
  // something that became visible only by the acceptance, the two would differ here.
  expect(tom.tree.toPlain()).toEqual((await tom.startAgain()).toPlain());
  expect(tom.tree.items.get(itemCode)!.costs).toMatchObject([[{ value: 90 }], []]);
  // Conversations are keyed by the item's code and the `chatUserCode`, joined by `||`, so this is
  // the one Mia wrote to with `chatUserCode: 1`.
  const texts = [...tom.tree.conversations.get(`${itemCode}||1`)!.messages.values()].map(({ text }) => text);
  expect(texts, 'also what was said before').toContain('Hello');

  await mia.ask('itemUserData', { action: 'ban', itemCode, userCode: tom.userCode });
  expect((await ask()).success).toBe(false);
  await tom.ask('treeData');
  expect(tom.tree.items.has(itemCode)).toBe(false);
});

test('a request that somebody else has accepted meanwhile can no longer be declined or withdrawn', async () => {
  const running = await startService();
  const [mia, anna, tom] = (await signUp(running, 'Mia', 'Anna', 'Tom')) as [TestUser, TestUser, TestUser];
  const itemCode = await shareItem(mia, [anna]);
  // Both must be administrators, since the test needs two people who can answer the same request.
  await mia.ask('itemData', itemForm(mia, itemCode, { itemAdmins: [mia.userCode, anna.userCode] }));
  const { itemCodePublic } = mia.tree.items.get(itemCode)!.entry;
  const join = () => tom.ask('itemUserData', { action: 'accept', itemCodeExternal: itemCodePublic });
  // `userCode` is Tom's whoever sends it, so the same call is an administrator's decision when Mia
  // or Anna makes it, and a withdrawal when Tom does.
  const answer = (admin: TestUser, action: string, more?: object) =>
    admin.ask('itemUserData', { action, itemCode, userCode: tom.userCode, ...more });

  await join();
  await answer(anna, 'accept');
  // `onlyRequest` limits `delete` and `ban` to a request that is still open. Anna has accepted by
  // now, so Mia, who still believes she is declining a stranger, must not throw out a member.
  for (const action of ['delete', 'ban']) {
    const late = await answer(mia, action, { onlyRequest: true });
    expect(late).toMatchObject({ success: false, serverMessages: [{ title: { text: 'Already answered' } }] });
  }
  expect(await answer(tom, 'delete', { onlyRequest: true }), 'withdrawn by who has asked').toMatchObject({
    success: false,
    serverMessages: [{ text: 'You are a member now.' }],
  });
  // Mia hasn't asked for `treeData` since Anna's answer, so the new state must have reached her
  // without it; she sees at once why she was refused.
  expect(mia.tree.items.get(itemCode)!.members.get(tom.userCode)).toMatchObject({ request_accepted: true });

  // Without `onlyRequest` the same action does remove a full member. Tom can then ask anew, and
  // this time the request is open and may be declined.
  await answer(mia, 'delete');
  await join();
  expect(await answer(mia, 'delete', { onlyRequest: true })).toMatchObject({ success: true });
  // The opposite order: the request is already declined, so there is nothing left to accept.
  // `[{}]` asks for exactly one message, whatever it says.
  expect(await answer(anna, 'accept')).toMatchObject({ success: false, serverMessages: [{}] });
});

test('an invitation that was accepted on another device can no longer be declined', async () => {
  const running = await startService();
  const [mia, tom] = (await signUp(running, 'Mia', 'Tom')) as [TestUser, TestUser];
  const itemCode = await shareItem(mia, []);
  // `onlyInvitation` is the counterpart of `onlyRequest` for the invited person: it lets `delete`
  // decline an open invitation, but not end a membership that began on another device.
  const decline = () => tom.ask('itemUserData', { action: 'delete', itemCode, onlyInvitation: true });
  await invite(mia, itemCode, tom);
  expect(await decline()).toMatchObject({ success: true });

  // The declined invitation left nothing behind that would stop a second one.
  await invite(mia, itemCode, tom);
  await tom.ask('itemUserData', { action: 'accept', itemCode });
  expect(await decline()).toMatchObject({ success: false, serverMessages: [{ text: 'You are a member now.' }] });
  expect(tom.tree.items.get(itemCode)!.entry).toMatchObject({ invitation_accepted: true });
});

test('who has only asked to join sees what an item is like, and roughly where it is, as long as strangers do', async () => {
  const running = await startService();
  const [mia, anna, tom, ben] = (await signUp(running, 'Mia', 'Anna', 'Tom', 'Ben')) as TestUser[];
  // The exact place is given with four decimals, while the expectations below hold only [47.4,
  // 8.5]; so the test notices if the exact place gets out.
  const itemCode = await shareItem(mia!, [anna!], { isPublic: 10, itemLocation: [47.4012, 8.4988] });
  await invite(mia!, itemCode, ben!);
  await tom!.ask('itemUserData', { action: 'request', itemCode });
  // Checks one user's view in three ways that must agree: the tree kept up by changes, a tree
  // loaded afresh, and the answer of `getItem`. It returns the info, the place and the number of
  // active users for the comparison below.
  const seen = async (user: TestUser) => {
    await user.ask('treeData');
    const { entry, location } = user.tree.items.get(itemCode)!;
    expect(user.tree.toPlain().items).toEqual((await user.startAgain()).toPlain().items);
    const itemLocation = entry.config.find(({ name }) => name === 'itemLocation')!.value;
    const { itemData } = (await user.send('itemData', { action: 'getItem', itemCode })) as ItemAnswer;
    expect(itemData).toMatchObject({ info: entry.info, location: { object: (location as unknown[])[0] } });
    return [entry.info, itemLocation, entry.activeUsers];
  };
  // Goes from public to private and back, because what was withdrawn from Tom must also return.
  // The count stays 2 throughout: Mia and Anna are members, while Tom's request and Ben's
  // invitation don't count yet.
  for (const [isPublic, shown] of [
    [10, ['Blue', [47.4, 8.5], 2]],
    [0, ['', [], 2]],
    [10, ['Blue', [47.4, 8.5], 2]],
  ] as const) {
    // The form is saved with an empty `itemLocation`, yet the place is still expected afterwards,
    // so an empty one must not erase what is stored.
    await mia!.ask('itemData', itemForm(mia!, itemCode, { isPublic, itemLocation: [] }));
    expect(await seen(tom!)).toEqual(shown);
    // An invitation opens the item by itself, so for Ben nothing changes while the item is
    // private.
    expect(await seen(ben!), 'who was invited').toEqual(['Blue', [47.4, 8.5], 2]);
  }
});

test('who was banned from an item is offered it nowhere, and reads why its link leads no further', async () => {
  const running = await startService();
  const [mia, tom] = (await signUp(running, 'Mia', 'Tom')) as [TestUser, TestUser];
  const itemCode = await shareItem(mia, [tom], { isPublic: 10, isPublicPromote: 1, itemLocation: [47.4, 8.5] });
  // Collects the two places where the item could be offered to Tom: a search without text around
  // the item's own position, and the profile of its owner.
  const offered = async () => {
    const { object } = await tom.send('search', { mode: 'item', s: '', pLat: 47.4, pLng: 8.5 });
    const { object: profile } = await tom.send('userProfile', { userCode: mia.userCode });
    return [(object as SearchAnswer['object'])!.searchResults, (profile as UserProfileAnswer['object'])!.items];
  };
  const found = expect.objectContaining({ itemCode });
  // Without this check before the ban, the empty lists after it would prove nothing, as the item
  // might never have been listed.
  expect(await offered()).toEqual([[found], [found]]);
  await mia.ask('itemUserData', { action: 'ban', itemCode, userCode: tom.userCode });
  expect(await offered()).toEqual([[], []]);
  const { itemCodePublic } = mia.tree.items.get(itemCode)!.entry;
  // The link still names an existing item, so the refusal has to come from the ban, and its text
  // tells Tom so.
  const refused = await tom.ask('itemUserData', { action: 'accept', itemCodeExternal: itemCodePublic });
  expect(refused).toMatchObject({
    success: false,
    serverMessages: [{ text: expect.stringMatching(/requests from you/) }],
  });
});

test('whoever has the link of an item may ask to join it', async () => {
  const running = await startService();
  const [mia, tom] = (await signUp(running, 'Mia', 'Tom')) as [TestUser, TestUser];
  const itemCode = await shareItem(mia, []);
  const follow = (itemCodeExternal: unknown) => tom.ask('itemUserData', { action: 'accept', itemCodeExternal });
  // The item's internal code is no substitute for the public one in the link: it is refused like a
  // link that has expired.
  expect(await follow(itemCode)).toMatchObject({
    success: false,
    serverMessages: [{ text: expect.stringMatching(/no longer valid/) }],
  });
  expect((await follow(mia.tree.items.get(itemCode)!.entry.itemCodePublic)).success).toBe(true);
  // Following the link is only a request; an administrator still has to accept it.
  expect(tom.tree.items.get(itemCode)!.entry.request_accepted).toBe(false);
});

test('an invitation finds somebody who has no account yet, by a mail and as soon as he has one', async () => {
  const running = await startService();
  const [mia] = (await signUp(running, 'Mia')) as [TestUser];
  const itemCode = await shareItem(mia, []);
  // The capital letter in the first address tests that it is matched to the later account
  // regardless of case. The second address is invalid and holds markup, which must come back
  // escaped in the error.
  const users = JSON.stringify([
    { name: 'eva', id: 'Eva@example.org' },
    { name: 'x', id: '<b>@x' },
  ]);
  // Sent twice, as after a lost answer: the second time must succeed as well, but the check of
  // `invitations` below allows one mail only.
  for (let count = 0; count < 2; count++) {
    const body = new URLSearchParams({ action: 'add', itemCode: String(itemCode), users, sy_ts: '0' });
    // The request goes through `fetch` because it needs a header of its own. That is also why its
    // changes have to be applied to Mia's tree by hand.
    const headers = { 'x-forwarded-host': 'evil.example' };
    const response = await mia.fetch('app/1.8/itemUserData', { method: 'POST', body, headers });
    const answer = (await response.json()) as AnyAnswer;
    mia.tree.apply(answer.sync!);
    expect(answer).toMatchObject({ success: true, errors: [{ message: expect.stringContaining('&#60;b&#62;@x') }] });
  }
  const { mails } = running.app.service.outbox;
  const invitations = mails.filter(({ to }) => to === 'Eva@example.org');
  expect(invitations).toMatchObject([{ subject: 'Mia shares “Van” with you' }]);
  // The link in the mail must be built from the service's own address; the forged host header must
  // have no influence on it.
  expect(invitations[0]!.text, 'whatever the request called the service').toMatch(`: ${running.address}`);
  // Members are listed in the order they were added, so the last one is the person just invited.
  const [member] = [...mia.tree.items.get(itemCode)!.members.values()].slice(-1);
  expect(member).toMatchObject({ name: 'eva', invitation_accepted: false });

  // Until he says what he is called, he keeps the name that the others know him by.
  const { sync } = await new TestClient(running.address).signUp(running, 'eva@example.org', 'first');
  expect(sync!.data.find(({ code }) => code === 0)!.object).toMatchObject({ name: 'eva' });
  const [eva] = (await signUp(running, 'Eva')) as [TestUser];
  // Inviting has already created the account, and signing up takes it over instead of making a
  // second one; otherwise the invitation would hang on a code that nobody uses.
  expect(eva.userCode).toBe(member!.userCode);
  // Signing up isn't yet an acceptance: the invitation stays open until Eva answers it.
  expect(eva.tree.items.get(itemCode)!.entry).toMatchObject({ request_accepted: true, invitation_accepted: false });
  await mia.ask('treeData');
  expect(mia.tree.items.get(itemCode)!.members.get(eva.userCode)!.name).toBe('Eva');
});

test('whoever is invited again after his account was deleted is somebody new', async () => {
  const running = await startService();
  const [mia] = (await signUp(running, 'Mia')) as [TestUser];
  // Mia deletes somebody else's account below, for which she needs this right.
  running.app.service.db.run('UPDATE users SET superUser = 1 WHERE userCode = ?', mia.userCode);
  const itemCode = await shareItem(mia, []);
  const users = JSON.stringify([{ name: 'eva', id: 'eva@example.org' }]);
  // Takes the highest code for that of the person just invited, which holds as long as newer
  // accounts get higher codes. It hides the imported `invite` within this test.
  const invite = async (): Promise<number> => {
    await mia.ask('itemUserData', { action: 'add', itemCode, users });
    return Math.max(...mia.tree.items.get(itemCode)!.members.keys());
  };
  const userCode = await invite();
  await mia.ask('account', { action: 'deleteAccount', userCode });
  // The code of a deleted account must not be given out again, or the new person would inherit
  // whatever still refers to the old one.
  expect(await invite()).toBeGreaterThan(userCode);
});

test('whoever leaves gives up what he has booked, and what was to be paid by him', async () => {
  const running = await startService();
  const [mia, anna] = (await signUp(running, 'Mia', 'Anna')) as [TestUser, TestUser];
  const itemCode = await shareItem(mia, [anna]);
  // One booking lies in the past, from four to two hours ago, the other in the future. Only the
  // first may remain when Anna leaves.
  for (const [from, to] of [
    [-4, -2],
    [4, 6],
  ]) {
    const period = { fromDate: hoursFromNow(from!), toDate: hoursFromNow(to!) };
    await anna.ask('calendarData', booking('insert', itemCode, period));
  }
  await anna.ask('itemCostsData', cost('insert', itemCode, { interval: 1 }));
  expect((await mia.ask('itemUserData', { action: 'delete', itemCode })).success, 'the owner stays').toBe(false);
  // A missing `userCode` means the sender, as in the next call, but an empty one must not be taken
  // for it; otherwise a faulty request would make Anna leave.
  expect((await anna.ask('itemUserData', { action: 'delete', itemCode, userCode: '' })).success, 'nobody').toBe(false);
  await anna.ask('itemUserData', { action: 'delete', itemCode });
  await mia.ask('treeData');
  const { shares, costs } = mia.tree.items.get(itemCode)!;
  expect(shares).toMatchObject([{ driver: 'Anna', fromDate: expect.stringContaining(hoursFromNow(-4)) }]);
  expect(costs, 'what was paid already counts').toMatchObject([[{ userCode: anna.userCode }], []]);
});

test('the items of a deleted account go to another administrator, else to a member, else they are gone', async () => {
  const running = await startService();
  const [mia, anna, ben] = (await signUp(running, 'Mia', 'Anna', 'Ben')) as [TestUser, TestUser, TestUser];
  const shared = await shareItem(mia, [anna, ben]);
  // Ben is the administrator although Anna comes first among the members, so the test can tell
  // whether the right or merely the order decides who inherits.
  await mia.ask('itemData', itemForm(mia, shared, { itemAdmins: [ben.userCode] }));
  const alone = await shareItem(mia, []);
  await mia.send('account', { action: 'logout', deleteAccount: true });
  await ben.ask('treeData');
  expect(ben.tree.items.get(shared)!.entry).toMatchObject({ userCode: ben.userCode, admin: 1 });
  expect([...ben.tree.items.get(shared)!.members.keys()]).toEqual([anna.userCode, ben.userCode]);
  const { db } = running.app.service;
  expect(db.get('SELECT 1 FROM items WHERE itemCode = ?', alone)).toBeUndefined();
});

test('a group gives its people the items and its rights, and takes only those back', async () => {
  const running = await startService();
  const [mia, anna, ben] = (await signUp(running, 'Mia', 'Anna', 'Ben')) as [TestUser, TestUser, TestUser];
  running.app.service.db.run('UPDATE users SET tenantAdmin = 1 WHERE userCode = ?', mia.userCode);
  const itemCode = await shareItem(mia, [anna]);
  const group = { name: 'Family', description: '', isPublic: 0, admin: 1 };
  // The `insertId` makes a repeated insert recognisable. The second call carries the same one, so
  // it leads to a single group, which has the name sent last.
  const insert = { action: 'insert', ...group, insertId: 'a81c' };
  await mia.ask('userGroupData', { ...insert, name: 'Famly' });
  // The answer was lost.
  const { userGroupCode } = await mia.ask('userGroupData', insert);
  const listGroups = () => running.app.service.db.all('SELECT name, description FROM userGroups');
  expect(listGroups()).toEqual([{ name: 'Family', description: '' }]);
  // Each of these forms was opened before the other one was saved.
  for (const change of [{ name: 'Our family' }, { description: 'All of us' }]) {
    // Each form sends all fields, but names those that were changed. The second one still carries
    // the old name 'Family'; since it lists only `description`, 'Our family' survives.
    const changedFields = JSON.stringify(Object.keys(change));
    await mia.ask('userGroupData', { ...group, ...change, action: 'update', userGroupCode, changedFields });
  }
  expect(listGroups()).toEqual([{ name: 'Our family', description: 'All of us' }]);
  const users = JSON.stringify([{ userCode: anna.userCode }, { userCode: ben.userCode }]);
  await mia.ask('userGroupData', { action: 'add', object: 'user', userGroupCode, users });
  await mia.ask('userGroupData', { action: 'add', object: 'item', userGroupCode, items: JSON.stringify([itemCode]) });
  const admins = async () => {
    await mia.ask('treeData');
    const members = [...mia.tree.items.get(itemCode)!.members.values()];
    return members.filter(({ admin }) => admin === 1).map(({ name }) => name);
  };
  // Anna was a member before and gains only the administrator's right from the group; Ben owes it
  // his membership too. Deleting the group below must undo exactly these two different gains.
  expect(await admins()).toEqual(['Mia', 'Anna', 'Ben']);
  await ben.ask('treeData');
  expect(ben.tree.userGroups[String(userGroupCode)]).toMatchObject({ name: 'Our family', items: { [itemCode]: true } });

  const eva = JSON.stringify([{ name: 'Eva', id: 'eva@example.org' }]);
  for (let count = 0; count < 2; count++) {
    expect((await mia.ask('userGroupData', { action: 'add', userGroupCode, users: eva })).success).toBe(true);
  }
  const mails = running.app.service.outbox.mails.filter(({ to }) => to === 'eva@example.org');
  expect(mails).toMatchObject([{ subject: 'Mia has added you to “Our family”' }]);

  await mia.ask('userGroupData', { action: 'delete', userGroupCode });
  expect(await admins()).toEqual(['Mia']);
  expect([...mia.tree.items.get(itemCode)!.members.keys()]).toEqual([mia.userCode, anna.userCode]);
  expect(synced(await ben.ask('treeData'), 1)?.deletedObjects).toEqual([{ itemCode }]);
});

test('a group brings nobody back whom somebody has removed, and no right that was taken away', async () => {
  const running = await startService();
  const users = (await signUp(running, 'Mia', 'Anna', 'Ben', 'Tom')) as [TestUser, TestUser, TestUser, TestUser];
  const [mia, anna, ben, tom] = users;
  running.app.service.db.run('UPDATE users SET tenantAdmin = 1 WHERE userCode = ?', mia.userCode);
  const [itemCode, other] = [await shareItem(mia, []), await shareItem(mia, [])];
  const everybody = JSON.stringify(users.map(({ userCode }) => ({ userCode })));
  // Puts all four users into a new group that makes them administrators, then gives it the items.
  // It hides the imported `addGroup`, which writes to the database directly.
  const addGroup = async (name: string, items: number[]): Promise<unknown> => {
    const { userGroupCode } = await mia.ask('userGroupData', { action: 'insert', name, admin: 1 });
    await mia.ask('userGroupData', { action: 'add', object: 'user', userGroupCode, users: everybody });
    await mia.ask('userGroupData', { action: 'add', object: 'item', userGroupCode, items: JSON.stringify(items) });
    return userGroupCode;
  };
  // Two groups cover the same item, so that leaving one still leaves the other as a possible
  // reason to bring somebody back.
  const [family, sailors] = [await addGroup('Family', [itemCode]), await addGroup('Sailors', [itemCode])];
  const members = async (code = itemCode) => {
    await mia.ask('treeData');
    return [...mia.tree.items.get(code)!.members.values()].map(({ name, admin }) => (admin === 1 ? `${name}*` : name));
  };
  expect(await members()).toEqual(['Mia*', 'Anna*', 'Ben*', 'Tom*']);
  // Three things are taken away in three ways: Ben is banned, Tom leaves by himself, and Anna
  // loses her right because the form no longer lists her. From here on 'Mia*' and 'Anna' must
  // stand.
  await mia.ask('itemUserData', { action: 'ban', itemCode, userCode: ben.userCode });
  await tom.ask('itemUserData', { action: 'delete', itemCode });
  await mia.ask('itemData', itemForm(mia, itemCode, { itemAdmins: [mia.userCode] }));

  // The name of the list follows from the object: `without('user', codes)` sends them as `users`,
  // `without('item', codes)` as `items`.
  const without = (object: string, codes: number[]) => ({
    ...{ action: 'delete', object, userGroupCode: sailors },
    ...{ [`${object}s`]: JSON.stringify(codes) },
  });
  // None of these changes gives the groups a person or an item they didn't have, so none may hand
  // out memberships or rights again. The list is checked after each, so a failure names the change
  // that caused it.
  for (const change of [
    { action: 'update', userGroupCode: family, name: 'Our family', admin: 1 },
    { action: 'add', object: 'user', userGroupCode: family, users: everybody },
    without('user', [anna.userCode, ben.userCode, tom.userCode]),
    without('item', [itemCode]),
    { action: 'delete', userGroupCode: sailors },
  ]) {
    expect(await mia.ask('userGroupData', change), JSON.stringify(change)).toMatchObject({ success: true });
    expect(await members(), JSON.stringify(change)).toEqual(['Mia*', 'Anna']);
  }

  // What is added comes to all who aren't banned there, until an administrator invites them again.
  await mia.ask('itemUserData', { action: 'add', itemCode, groups: JSON.stringify([family]), users: '[]' });
  expect(await members()).toEqual(['Mia*', 'Anna', 'Tom']);
  await addGroup('Skippers', [itemCode, other]);
  // A new group is a new gift: Anna and Tom become administrators through it, while Ben's ban
  // holds for this item only, as the next line shows.
  expect(await members()).toEqual(['Mia*', 'Anna*', 'Tom*']);
  expect(await members(other)).toEqual(['Mia*', 'Anna*', 'Ben*', 'Tom*']);
  await invite(mia, itemCode, ben);
  // A personal invitation lifts the ban. Ben now stands last because he was added anew, and
  // without a star because the invitation brings no right.
  expect(await members()).toEqual(['Mia*', 'Anna*', 'Tom*', 'Ben']);
});

test('whoever comes later learns who has left and still stands in the entries', async () => {
  const running = await startService();
  const [mia, anna, ben, tom] = (await signUp(running, 'Mia', 'Anna', 'Ben', 'Tom')) as TestUser[];
  const itemCode = await shareItem(mia!, [anna!, ben!]);
  // The cost is split on Anna alone, so she remains in an entry after leaving, while Ben leaves no
  // trace.
  await anna!.ask('itemCostsData', cost('insert', itemCode, { split: JSON.stringify([anna!.userCode]) }));
  for (const former of [anna!, ben!]) await former.ask('itemUserData', { action: 'delete', itemCode });
  await invite(mia!, itemCode, tom!);
  const known = async () => {
    await tom!.ask('treeData');
    return [...tom!.tree.users.values()].map(({ name }) => name).filter((name) => name === 'Anna' || name === 'Ben');
  };
  expect(await known(), 'who has only been invited').toEqual([]);
  await tom!.ask('itemUserData', { action: 'accept', itemCode });
  expect(await known()).toEqual(['Anna']);
  // Ben has long left when this entry names him, and Tom must learn of him then too, not just at
  // the moment of joining.
  await mia!.ask('itemCostsData', cost('insert', itemCode, { split: JSON.stringify([ben!.userCode]) }));
  expect(await known()).toEqual(['Anna', 'Ben']);

  // Those who had come before that was so.
  tom!.tree.users.clear();
  // Brings the database back to the state before the schema step with `entryPeople` and runs that
  // step again over existing entries. Tom's list was emptied, so he gets both names back only if
  // the step itself finds the people in old entries.
  const file = new BetterSqlite(join(running.folder, 'korvalta.sqlite'));
  file.exec('DELETE FROM acquaintances; DROP VIEW entryPeople');
  file.exec(schema.find((step) => step.includes('entryPeople'))!);
  file.close();
  expect(await known()).toEqual(['Anna', 'Ben']);
});

test('whoever looks after the groups sees everybody in them, also those whom nobody there has met', async () => {
  const running = await startService();
  const [mia, ben, tom] = (await signUp(running, 'Mia', 'Ben', 'Tom')) as [TestUser, TestUser, TestUser];
  const { db } = running.app.service;
  // Ben becomes a tenant administrator as well, but has no part in creating the group or adding
  // Tom, so he stands for somebody who has never met him.
  db.run('UPDATE users SET tenantAdmin = 1 WHERE userCode IN (?, ?)', mia.userCode, ben.userCode);
  const { userGroupCode } = await mia.ask('userGroupData', { action: 'insert', name: 'Sailors' });
  const users = JSON.stringify([{ userCode: tom.userCode }]);
  await mia.ask('userGroupData', { action: 'add', object: 'user', userGroupCode, users });
  for (const admin of [mia, ben]) {
    await admin.ask('treeData');
    expect(admin.tree.userGroups[String(userGroupCode)]?.users).toEqual({ [tom.userCode]: true });
    expect(admin.tree.users.get(tom.userCode)).toMatchObject({ name: 'Tom' });
  }
  const items = JSON.stringify([await shareItem(mia, [])]);
  await mia.ask('userGroupData', { action: 'add', object: 'item', userGroupCode, items });
  await ben.ask('treeData');
  // Ben isn't in Mia's item, so the counts are how he learns that the group has one. Tom, a plain
  // member of the group, gets no `itemCount`.
  const counted = { items: {}, itemCount: 1, userCount: 1 };
  expect(ben.tree.userGroups[String(userGroupCode)], 'also of what he is not in').toMatchObject(counted);
  await tom.ask('treeData');
  expect(tom.tree.userGroups[String(userGroupCode)]).not.toHaveProperty('itemCount');
  await ben.ask('userGroupData', { action: 'delete', userGroupCode });
  const late = await mia.ask('userGroupData', { action: 'add', object: 'user', userGroupCode, users });
  expect(late, 'somebody else has deleted it').toMatchObject({ success: false, serverMessages: [{}] });
});

test('invitations go only to people whom one has met, or to addresses', async () => {
  const running = await startService();
  const [mia, tom] = (await signUp(running, 'Mia', 'Tom')) as [TestUser, TestUser];
  const itemCode = await shareItem(mia, []);
  const users = JSON.stringify([{ userCode: tom.userCode }]);
  // Knowing somebody's code isn't enough: Mia and Tom share nothing yet, so the invitation by code
  // is refused.
  expect((await mia.ask('itemUserData', { action: 'add', itemCode, users })).success).toBe(false);
  await invite(mia, itemCode, tom);
  expect(mia.tree.items.get(itemCode)!.members.has(tom.userCode)).toBe(true);
});

test('only so many people are invited by their addresses in a day, but any number by a tenant administrator', async () => {
  const running = await startService();
  const [mia, ben] = (await signUp(running, 'Mia', 'Ben')) as [TestUser, TestUser];
  const { db } = running.app.service;
  // One more than the fifty allowed in a day: `friend-0` to `friend-49` pass, and `friend-50` is
  // the only one in the errors.
  const emails = Array.from({ length: 51 }, (_, index) => `friend-${index}@example.org`);
  // The accounts exist beforehand, which shows that the limit counts the addresses invited and not
  // just the accounts newly created.
  db.transaction(() => {
    for (const email of emails) addUser(db, { email, password: '', langCode: 1 });
  });
  const users = JSON.stringify(emails.map((id) => ({ id })));
  const itemCode = await shareItem(ben, []);
  const limited = await ben.ask('itemUserData', { action: 'add', itemCode, users });
  expect(limited.errors).toEqual([{ message: expect.stringMatching(/^friend-50@example\.org .*50 people a day/) }]);

  db.run('UPDATE users SET tenantAdmin = 1 WHERE userCode = ?', mia.userCode);
  const { userGroupCode } = await mia.ask('userGroupData', { action: 'insert', name: 'Friends' });
  const added = await mia.ask('userGroupData', { action: 'add', object: 'user', userGroupCode, users });
  expect(added).toMatchObject({ success: true });
  expect(added.errors).toBeUndefined();
});

test('a request holds each code once, and a thousand at most', async () => {
  const running = await startService();
  const [mia, ben] = [await TestUser.signUp(running, 'Mia'), await TestUser.signUp(running, 'Ben')];
  const itemCode = await shareItem(mia, [ben]);
  const remove = (codes: number[]) =>
    mia.ask('itemUserData', { action: 'delete', itemCode, users: JSON.stringify(codes) });
  // One code over the limit of a thousand, and none of them belongs to a user of this test.
  const strangers = Array.from({ length: 1001 }, (_, index) => 1_000_000 + index);
  expect(await remove(strangers)).toMatchObject({ success: false });
  const users = JSON.stringify(strangers.map((userCode) => ({ userCode })));
  expect(await mia.ask('itemUserData', { action: 'add', itemCode, users })).not.toHaveProperty('errors');
  // Repetitions are dropped before counting: 5000 times Ben's code is a single code and stays
  // within the limit that 1001 different ones exceed.
  expect(await remove(new Array(5000).fill(ben.userCode))).toMatchObject({ success: true });
});

test('a large group comes to many items at once, but not to so many that everybody else waits', async () => {
  const running = await startService();
  const mia = await TestUser.signUp(running, 'Mia');
  const { db } = running.app.service;
  const userGroupCode = addGroup(db, mia.userCode, { name: 'Club', description: '', admin: 0, isPublic: 1 });
  db.change(() => {
    for (let count = 0; count < 150; count++) {
      const { userCode } = addUser(db, { name: 'x', email: `${count}@example.net`, password: '', langCode: 1 });
      db.insert('groupUsers', { userGroupCode, userCode });
    }
  });
  const items: unknown[] = [];
  for (let count = 0; count < 134; count++) items.push((await mia.send('itemData', itemForm(mia))).itemCode);
  const add = (count: number) => {
    // Each chosen item is combined with each person in the group, so the work grows with the
    // product: 134 items for 150 people are 20,100 invitations, 80 items are 12,000.
    const chosen = { items: JSON.stringify(items.slice(0, count)), groups: JSON.stringify([userGroupCode]) };
    return mia.send('itemUserData', { action: 'add', ...chosen });
  };
  const countInvited = () => db.all('SELECT 1 FROM members WHERE request_accepted = 1 AND userCode <> ?', mia.userCode);
  const tooMany = { success: false, serverMessages: [{ text: expect.stringContaining('too many invitations') }] };
  expect(await add(134)).toMatchObject(tooMany);
  // The refusal must come before anything is written, so that no part of the invitations remains.
  expect(countInvited()).toHaveLength(0);
  expect(await add(80)).toMatchObject({ success: true });
  expect(countInvited()).toHaveLength(80 * 150);

  // Nor when the group itself gets them.
  db.run('UPDATE users SET tenantAdmin = 1 WHERE userCode = ?', mia.userCode);
  const give = (parts: object) => mia.send('userGroupData', { action: 'add', userGroupCode, ...parts });
  const giveItems = (count: number) => give({ object: 'item', items: JSON.stringify(items.slice(0, count)) });
  expect(await giveItems(134)).toMatchObject(tooMany);
  // These 21 items are among the 80 that the people were already invited to, and 21 × 150 is only
  // 3,150. They also prepare the last check, since the group now owns them.
  expect(await giveItems(21)).toMatchObject({ success: true });
  const users = JSON.stringify(Array.from({ length: 1000 }, (_, count) => ({ id: `${count}@example.org` })));
  // The limit also holds from the other side: a thousand new people for the group's 21 items would
  // make 21,000 invitations, although the list of people itself is not too long.
  expect(await give({ object: 'user', users })).toMatchObject(tooMany);
});
