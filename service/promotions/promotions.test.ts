/*
 * Runs promotions through a started service by the calls that a client makes; each test has its
 * own service and users from gather(). Forms built by ad() are saved, statuses switched, and the
 * result is mostly read back from the list. Where a state is hard to reach by calls, the database
 * or a file's times are written directly. Steps within a test build on each other, so their order
 * matters.
 */
import { existsSync, utimesSync } from 'node:fs';
import { join } from 'node:path';
import sharp from 'sharp';
import { expect, test } from 'vitest';
import type { PromotionLink, PromotionObject, PromotionRow, PromotionStatus } from '../../src/core/protocol.ts';
import { grantRights } from '../rights.ts';
import { type Running, startService, TestUser } from '../testing/client.ts';
import { booking, hoursFromNow, itemForm, shareItem } from '../testing/items.ts';
import { tidyUp } from '../tidy.ts';

const [ACTIVE, DELETED, IN_REVIEW, PAUSED, DECLINED] = [0, 1, 2, 3, 4] as const;

/**
 * A complete form that is accepted as it stands. The changes come last and replace whole top-level
 * fields, so a changed link must bring its own text and click. The code -1 means that it is still
 * to be added.
 */
const ad = (changes: object = {}): Record<string, unknown> => ({
  promoCode: -1,
  typeCode: 1,
  title: 'Sailing',
  positionLat: 47.4,
  positionLng: 8.5,
  positionRadius: 25,
  link: {
    text: { value: 'Every Sunday', color: '#fff' },
    click: { target: 'https://example.org', button: { text: 'Come', color: '#fff', bgColor: '#000' } },
    reference: { fit: false },
  },
  message: '',
  picture: [],
  status: IN_REVIEW,
  ...changes,
});

/**
 * The form travels as a JSON string inside the call. Using an insertId twice repeats the same
 * sending; without one, two equal new forms add two promotions.
 */
const save = (user: TestUser, changes: object = {}, insertId?: string) =>
  user.send('promoData', { action: 'save', data: JSON.stringify(ad(changes)), insertId });
const setStatus = (user: TestUser, promoCode: unknown, status: PromotionStatus) =>
  user.send('promoData', { action: 'changeStatus', promoCode, status });
const list = async (user: TestUser, all = 0): Promise<PromotionRow[]> =>
  (await user.send('promoData', { action: 'search', all })).searchResults as PromotionRow[];

async function gather(settings: object = {}) {
  const running: Running = await startService(settings);
  const [mia, ben, root] = await Promise.all(['Mia', 'Ben', 'Root'].map((name) => TestUser.signUp(running, name)));
  const { db } = running.app.service;
  grantRights(db, { superUsers: [root!.email], tenantAdmins: [] });
  // All users get the very place that ad() uses, well within its radius of 25.
  db.run('UPDATE users SET lat = 47.4, lng = 8.5');
  return { ...running, mia: mia!, ben: ben!, root: root!, db };
}

test('owners switch between active and paused, and a super user decides on everything', async () => {
  const { mia, ben, root, db } = await gather();
  const { promoCode } = await save(mia, { status: ACTIVE });
  // add() reads the wished status only from a super user; from Mia, active becomes in review.
  expect(await list(mia), 'it waits, whatever was asked for').toMatchObject([
    { STATUS_CD: IN_REVIEW, AD_CD: promoCode },
  ]);
  // What the owner may reach from each status. Staying as it is counts as allowed, so a waiting or
  // declined promotion lists itself, although its owner couldn't choose that status from
  // elsewhere.
  const mine: Record<PromotionStatus, PromotionStatus[]> = {
    [ACTIVE]: [ACTIVE, DELETED, PAUSED],
    // What is gone already needs no deletion.
    [DELETED]: [DELETED],
    [IN_REVIEW]: [DELETED, IN_REVIEW],
    [PAUSED]: [ACTIVE, DELETED, PAUSED],
    [DECLINED]: [DELETED, DECLINED],
  };
  const everything: PromotionStatus[] = [ACTIVE, DELETED, IN_REVIEW, PAUSED, DECLINED];
  for (const [before, allowed] of Object.entries(mine)) {
    // A deleted promotion gives all three the same answer, because findPromotion() no longer finds
    // it, not even for Root. Otherwise the stranger achieves nothing and the super user
    // everything.
    for (const [user, expected] of [
      [mia, allowed],
      [ben, Number(before) === DELETED ? allowed : []],
      [root, Number(before) === DELETED ? allowed : everything],
    ] as const) {
      const done: PromotionStatus[] = [];
      for (const status of everything) {
        // Each wish starts again from the same status. Without this reset, one success would
        // change what the next calls are allowed to do.
        db.run('UPDATE promotions SET status = ? WHERE promoCode = ?', Number(before), Number(promoCode));
        if ((await setStatus(user, promoCode, status)).success) done.push(status);
      }
      expect(done, `${user.email} from ${before}`).toEqual(expected);
    }
  }
});

test('what others see of a promotion is looked at again when its owner has changed it', async () => {
  const { mia, ben, root } = await gather();
  const { promoCode } = await save(mia, {}, 'abc');
  // The repeated insertId makes this a correction of the promotion just added: same code, new
  // title, no second entry.
  expect(await save(mia, { title: 'Rowing' }, 'abc'), 'the first answer was lost').toMatchObject({ promoCode });
  expect(await list(mia)).toMatchObject([{ TITLE: 'Rowing', LOCATION: '47.4,8.5', RADIUS: 25 }]);
  await setStatus(root, promoCode, PAUSED);
  const again = { promoCode, title: 'Rowing', status: PAUSED };
  // Place and radius aren't among what has to be looked at again, so the owner's switch to active
  // takes effect at once.
  expect(await save(mia, { ...again, positionRadius: 5, status: ACTIVE })).toMatchObject({ status: ACTIVE });
  // Title, link and picture are. The new title overrides the wish for active and sends the
  // promotion back to review.
  expect(await save(mia, { ...again, title: 'Racing', status: ACTIVE })).toMatchObject({ status: IN_REVIEW });
  await setStatus(root, promoCode, PAUSED);
  // This form was opened while the promotion waited and still says in review. As changedFields
  // names only the radius, the stored status stays, and the approval isn't undone.
  const opened = {
    ...again,
    title: 'Racing',
    status: IN_REVIEW,
    positionRadius: 10,
    changedFields: ['positionRadius'],
  };
  expect(await save(mia, opened), 'approved while the form was open').toMatchObject({ success: true, status: PAUSED });
  expect(await save(root, { ...again, message: 'Fine', positionRadius: 0 })).toMatchObject({ status: PAUSED });
  expect(await list(mia)).toMatchObject([{ TITLE: 'Rowing', MESSAGE: 'Fine', RADIUS: 0 }]);

  // The first form fails because the promotion is Mia's. The others would add one and differ from
  // ad() in a single field, so that each refusal has one cause, such as a blank title or a missing
  // latitude.
  const refused: [TestUser, object][] = [
    [ben, again],
    [ben, { positionRadius: 0 }],
    [ben, { title: ' ' }],
    [ben, { positionLat: null }],
    [ben, { picture: [{ status: 'new', reference: '../../korvalta.db' }] }],
    [ben, { link: null }],
  ];
  for (const [user, changes] of refused) {
    expect(await save(user, changes), JSON.stringify(changes)).toMatchObject({ success: false });
  }
  expect((await ben.send('promoData', { action: 'search', all: 1 })).success).toBe(false);
  expect((await ben.send('promoData', { action: 'locations', all: 1 })).success).toBe(false);
  expect([(await list(ben)).length, (await list(root, 1)).length]).toEqual([0, 1]);
  // Styles and what runs on the device would reach everybody's screen.
  await save(ben, { link: { ...(ad().link as object), plugin: 'rate', style: 'position:fixed' } });
  // For an ordinary user's new promotion readContent() leaves both undefined, and JSON.stringify()
  // drops such keys, so they are absent rather than null.
  expect(JSON.parse((await list(ben))[0]!.LINK)).not.toHaveProperty('plugin');
  expect(JSON.parse((await list(ben))[0]!.LINK)).not.toHaveProperty('style');
});

test('of a promotion that is open on two devices, each saves only what was changed there', async () => {
  const { mia, root } = await gather();
  const { promoCode } = await save(mia);
  const { text, click } = ad().link as Required<PromotionLink>;
  const longer = { link: { text: { ...text, value: 'Every Sunday at ten' }, click } };
  const elsewhere = { link: { text, click: { ...click, target: 'https://example.org/sailing' } }, positionLat: 47.5 };
  // ad() fills in the rest of each form, so the later ones also bring outdated values, such as
  // Root's title 'Sailing' after 'Sailing school'. Only the fields named beside them may be
  // stored.
  for (const [user, changes, changedFields] of [
    [mia, longer, ['pictureText']],
    [mia, elsewhere, ['buttonLink', 'position']],
    [mia, { title: 'Sailing school' }, ['title']],
    [root, { status: ACTIVE, message: 'Fine' }, ['status', 'message']],
  ] as const) {
    expect(await save(user, { promoCode, ...changes, changedFields })).toMatchObject({ success: true });
  }
  const [row] = await list(mia);
  expect(row).toMatchObject({ TITLE: 'Sailing school', LOCATION: '47.5,8.5', STATUS_CD: ACTIVE, MESSAGE: 'Fine' });
  expect(JSON.parse(row!.LINK)).toMatchObject({
    text: { value: 'Every Sunday at ten', color: '#fff' },
    click: { target: 'https://example.org/sailing', button: { text: 'Come' } },
  });
});

test('a promotion that is sent again leaves alone what another device has changed since', async () => {
  const { mia } = await gather();
  const { promoCode } = await save(mia, {}, 'new');
  const read = async () => (await list(mia)).map(({ TITLE, LOCATION }) => [TITLE, LOCATION]);
  const change = { promoCode, title: 'Sailing school', changedFields: ['title'] };
  // The title goes from 'Sailing' to 'Sailing school' and on to 'Cancelled'. The repeated 'change'
  // and 'new' say nothing that they didn't say before, so neither brings its old title back.
  await save(mia, change, 'change');
  await save(mia, { promoCode, title: 'Cancelled', changedFields: ['title'] }, 'elsewhere');
  await save(mia, change, 'change');
  await save(mia, {}, 'new');
  expect(await read()).toEqual([['Cancelled', '47.4,8.5']]);
  // Compared with what 'new' said first, only the latitude differs, and only that is stored.
  // savePromotion() ignores the changedFields of a form whose code still says new.
  await save(mia, { positionLat: 47.5, changedFields: ['positionLat'] }, 'new');
  expect(await read()).toEqual([['Cancelled', '47.5,8.5']]);
});

test('a promotion that was deleted on another device after a lost answer is saved anew, once', async () => {
  const { mia } = await gather();
  const { promoCode } = await save(mia, {}, 'abc');
  await setStatus(mia, promoCode, DELETED);
  // The insertId still leads to the deleted promotion, which findPromotion() doesn't return, so
  // the form is added as a new one.
  const again = await save(mia, {}, 'abc');
  expect(again).toMatchObject({ success: true, status: IN_REVIEW });
  expect(await save(mia, { title: 'Rowing' }, 'abc')).toMatchObject({ success: true, promoCode: again.promoCode });
  expect(await list(mia)).toMatchObject([{ TITLE: 'Rowing' }]);
});

test('a title can be changed in a form whose picture another device has replaced', async () => {
  const { mia } = await gather();
  const draw = (background: string) => sharp({ create: { width: 8, height: 6, channels: 3, background } }).png();
  const upload = async (colour: string) => {
    const { temp_file: reference } = await mia.send('tempPicture', { id: 1 }, await draw(colour).toBuffer());
    return { picture: [{ status: 'new', reference }] };
  };
  const first = await upload('red');
  const { promoCode } = await save(mia, first, 'abc');
  const second = { promoCode, ...(await upload('blue')), changedFields: ['picture'] };
  expect(await save(mia, second)).toMatchObject({ success: true });
  // Names the red picture, which the blue one has replaced by now. That is no reason to refuse,
  // since the picture isn't among the changed fields.
  const title = { promoCode, ...first, title: 'Sailing', changedFields: ['title'] };
  expect(await save(mia, title)).toMatchObject({ success: true });
  const unanswered = { ...first, title: 'Rowing' };
  expect(await save(mia, unanswered, 'abc'), 'the first answer was lost').toMatchObject({ success: true, promoCode });
  expect(await list(mia)).toMatchObject([{ TITLE: 'Rowing', REFERENCE: second.picture[0]!.reference }]);
});

test('a picture belongs to one promotion: nobody else takes it, and with it the right to delete it', async () => {
  const { mia, ben } = await gather();
  const picture = await sharp({ create: { width: 8, height: 6, channels: 3, background: 'red' } })
    .png()
    .toBuffer();
  const { temp_file: reference } = await mia.send('tempPicture', { id: 1 }, picture);
  const own = { picture: [{ status: 'new', reference }] };
  const { promoCode } = await save(mia, own, 'abc');
  expect(await save(mia, own, 'abc'), 'the first answer was lost').toMatchObject({ success: true, promoCode });
  // add() and changePromotion() each take a picture, so Ben tries both: with a new promotion and
  // with one that he already has.
  expect(await save(ben, own)).toMatchObject({ success: false });
  const { promoCode: other } = await save(ben);
  expect(await save(ben, { ...own, promoCode: other })).toMatchObject({ success: false });
});

test('the picture of a promotion that was refused goes after a day', async () => {
  const { mia, app, folder, db } = await gather();
  const drawing = sharp({ create: { width: 9, height: 9, channels: 3, background: 'red' } });
  // The picture is kept before the form is checked. An empty title is refused only afterwards, and
  // leaves a file that no promotion names.
  const send = async (title: string) => {
    const { temp_file: reference } = await mia.send('tempPicture', { id: 1 }, await drawing.png().toBuffer());
    const { success } = await save(mia, { title, picture: [{ reference, status: 'new' }] });
    const file = join(folder, 'kvi/ad/large', String(reference));
    // Sets the file's times to 1970, far more than a day ago. Both files are equally old, so age
    // alone doesn't decide.
    utimesSync(file, 0, 0);
    return { success, file };
  };
  const sent = [await send(''), await send('Sailing')];
  expect(sent.map(({ success }) => success)).toEqual([false, true]);
  // Today it has been tidy already.
  tidyUp({ pictures: app.service.pictures, db: Object.create(db) });
  // Nothing here waits for tidyUp() to finish, so the check repeats until the unused file has
  // gone.
  await expect.poll(() => sent.map(({ file }) => existsSync(file))).toEqual([false, true]);
});

test('nobody has more active promotions than allowed', async () => {
  const { mia, root } = await gather();
  const codes = [];
  for (let count = 0; count < 4; count++) codes.push((await save(mia)).promoCode);
  // The owner can't activate a promotion that is in review, so Root pauses all four first.
  for (const code of codes) await setStatus(root, code, PAUSED);
  const results = [];
  // One after the other, as each call counts what is active by then: 0, 1 and 2 are below the
  // limit of 3, while the fourth finds 3 and is refused.
  for (const code of codes) results.push((await setStatus(mia, code, ACTIVE)).success);
  expect(results).toEqual([true, true, true, false]);
  const refused = await save(mia, { promoCode: codes[3], status: ACTIVE });
  expect(refused, 'and is told why').toMatchObject({
    success: false,
    serverMessages: [{ text: expect.stringContaining('3 active promotions') }],
  });
});

test('a new booking brings a promotion now and then, and its showing and tap count once', async () => {
  const { mia, ben, root } = await gather({ promotionsPerDay: 1 });
  const itemCode = await shareItem(ben, []);
  let hour = 10;
  // Each booking starts two hours after the one before and lasts one, 12 to 13, then 14 to 15, so
  // that they don't overlap.
  const book = async (user: TestUser, code: number, params: object = {}) => {
    hour += 2;
    const times = { fromDate: hoursFromNow(hour), toDate: hoursFromNow(hour + 1) };
    const answer = await user.send('calendarData', { ...booking('insert', code, times), ...params });
    expect(answer.success).toBe(true);
    return answer.adObject as PromotionObject | undefined;
  };
  const click = { target: 'appres:link.app.iOS', button: { text: 'appres:more' } };
  const { promoCode } = await save(mia, { link: { text: { value: 'appres:yes:' }, click } });
  await ben.send('userData', { action: 'changeLang', langCode: 2 });
  expect(await book(ben, itemCode), 'not approved yet').toBeUndefined();
  await setStatus(root, promoCode, ACTIVE);
  expect(await book(ben, itemCode, { noAd: 'true' })).toBeUndefined();
  expect(await book(mia, await shareItem(mia, [])), 'her own').toBeUndefined();
  const shown = await book(ben, itemCode);
  expect(shown).toMatchObject({ adCode: promoCode, typeCode: 1 });
  expect(shown!.link, 'in his language').toMatchObject({
    text: { value: 'Ja' },
    click: { ...click, button: { text: 'Mehr' } },
  });
  expect(await book(ben, itemCode), 'once a day').toBeUndefined();

  const { adShowCode } = shown!;
  const report = (user: TestUser, event: object) => user.send('adData', { adShowCode, adCode: promoCode, ...event });
  const seen = { adShowTime: '2027-01-01 10:00:00', adLoc: '{"lat":47.4123,"lng":8.5123}' };
  expect((await report(mia, seen)).success, 'not issued to her').toBe(false);
  // The repeats succeed too, since the row is Ben's; the times set first stay.
  for (const event of [seen, seen, { adTapTime: '2027-01-01 10:00:05' }, { adTapTime: '2027-01-01 10:00:06' }]) {
    expect((await report(ben, event)).success).toBe(true);
  }
  expect(await list(mia)).toMatchObject([{ AD_SHOWED: 1, AD_TAPPED: 1, LAST_SHOWED: expect.stringContaining(' UTC') }]);
  const where = async (user: TestUser, all: number) =>
    (await user.send('promoData', { action: 'locations', all, promoCode })).locations;
  const place = { LAT: 47.4123, LNG: 8.5123, TITLE: 'Sailing' };
  // Compared exactly, so a USER_CD would fail here: the owner learns neither who saw it nor the
  // precise place, 47.4123 becoming 47.41.
  expect(await where(mia, 0), 'not where he lives').toEqual([
    { ...place, LAT: 47.41, LNG: 8.51, SHOW_TIME: expect.any(String), TAP_TIME: expect.stringMatching(/./) },
  ]);
  expect(await where(root, 1)).toMatchObject([{ ...place, USER_CD: ben.userCode }]);
  expect(await where(ben, 0)).toEqual([]);
});

test("an item's own settings say whether it is promoted", async () => {
  const { mia, ben, root } = await gather({ promotionsPerDay: 5 });
  // Public within 10 but not promoted: the item enters Mia's list as paused, without a promotion
  // form.
  const itemCode = await shareItem(mia, [], { isPublic: 10, isPublicPromote: 0, itemLocation: [47.4, 8.5] });
  const own = await shareItem(ben, []);
  const [row] = await list(mia);
  expect(row).toMatchObject({ TYPE_CD: 2, ITEM_CD: itemCode, STATUS_CD: PAUSED, LAST_SHOWED: '' });
  const times = { fromDate: hoursFromNow(30), toDate: hoursFromNow(31) };
  expect((await ben.send('calendarData', booking('insert', own, times))).adObject).toBeUndefined();
  expect((await setStatus(mia, row!.AD_CD, ACTIVE)).success).toBe(true);
  const later = { fromDate: hoursFromNow(32), toDate: hoursFromNow(33) };
  const { adObject } = await ben.send('calendarData', booking('insert', own, later));
  expect(adObject).toMatchObject({ typeCode: 2, itemCode, link: { click: { target: 'item' } } });

  const config = async (name: string) => {
    await mia.ask('treeData');
    return mia.tree.items.get(itemCode)!.entry.config.find((entry) => entry.name === name)?.value;
  };
  expect(await config('isPublicPromote')).toBe(1);
  await setStatus(root, row!.AD_CD, DECLINED);
  expect((await setStatus(mia, row!.AD_CD, ACTIVE)).success).toBe(false);
  expect(await setStatus(mia, row!.AD_CD, DELETED)).toMatchObject({ success: true });
  // Deleting only makes the item private, so it is still in Mia's tree while the list is empty.
  expect([await config('isPublic'), await list(mia)]).toEqual([0, []]);
  // Public again, the item has its former code, because its row in promotions was never removed.
  await mia.ask('itemData', itemForm(mia, itemCode, { isPublic: 5 }));
  expect(await list(mia)).toMatchObject([{ AD_CD: row!.AD_CD }]);
});
