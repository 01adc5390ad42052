/*
 * Drives the promotion list and the promotion form in a real browser against fake controllers. A
 * test opens a screen, which leaves its requests with the shared client, then feeds in answers by
 * hand and checks the page, the requests or the messages. Views and option sheets are caught by
 * fakes that are registered anew before a test, together with the settings. Where two requests are
 * open, the newest is answered first, so the order of the answers matters.
 */
import './ads-controller.ts';
import { beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { registerFake } from '../../base/testing/registry-fake.ts';
import { until } from '../../base/testing/until.ts';
import { App } from '../../core/app.ts';
import type { PromotionRow } from '../../core/protocol.ts';
import { ImageClass } from '../../model/image.ts';
import { Position } from '../../model/location.ts';
import { PromotionDetailsModel } from '../../model/promotion.ts';
import { answer, client, press, showScreen, type } from '../../toolkit/testing/screen.ts';
import { ViewPromotion } from './promotion-form.ts';
import { PromotionList } from './promotion-list.ts';

interface Option {
  text: string;
  handler: () => void;
}

/**
 * Keeps what the list hands to the option sheet. The helpers read the last call, so a test has to
 * tap a row before it looks at the choices.
 */
const showOptionSheet = vi.fn<(request: { config: { elements: Option[] } }) => void>();
const options = (): Option[] => showOptionSheet.mock.lastCall![0].config.elements;
/**
 * Runs the handler of a choice as a tap would. A name that isn't on the sheet throws here, which
 * fails the test.
 */
const choose = (name: string): void =>
  options()
    .find(({ text }) => text === name)!
    .handler();

beforeEach(() => {
  // Some tests change these settings, such as superUser or the limits, and rely on this to undo it
  // for the next one.
  Object.assign(App.config, { superUser: false, appStatus: 2, promotion: { promotionLimit: 3 }, userConfig: {} });
  registerFake('controllerViews', {
    showOptionSheet: showOptionSheet as never,
    // Opened views are only noted, not built. A view without a viewConfig is noted with an empty
    // one, so that a test can match on it.
    showView: ({ view, config }) => {
      client.shown.push({ view, viewConfig: (config as { viewConfig?: object }).viewConfig ?? {} });
    },
  });
});

// --------------------------------------------------------------------------------------------------------- the list

const row = (changes: Partial<PromotionRow>): PromotionRow => ({
  AD_CD: 1,
  TYPE_CD: 1,
  AD_SHOWED: 0,
  AD_TAPPED: 0,
  USER_CD: 5,
  TITLE: 'Sailing',
  LOCATION: '47.4,8.5',
  RADIUS: 5,
  REFERENCE: '',
  LINK: '{"click":{"target":"https://a.example/?x=1+1","button":{"text":"Go (now)"}}}',
  STATUS_CD: 0,
  MESSAGE: '',
  LAST_SHOWED: '',
  CREATE_TIME: '2027-01-01 10:00:00 UTC',
  MODIFY_TIME: '2027-01-01 10:00:00 UTC',
  ...changes,
});

/**
 * Opens the list and answers the search it sends on opening with these rows. As superUser the list
 * has no invitation in front, which shifts the index of a row by one.
 */
function showList(rows: PromotionRow[], superUser = false): PromotionList {
  const screen = showScreen(PromotionList, { superUser });
  answer({ searchResults: rows } as object);
  return screen;
}

/**
 * Reads the titles in the order of the page. The invitations are list items too, so they appear
 * among the promotions.
 */
const titles = ({ el }: PromotionList): (string | null)[] =>
  [...el.querySelectorAll('.x-list-item .ux-standard-list-title')].map((title) => title.textContent);

test('what was shown last comes first, below the invitation to make something new', () => {
  // The rows are given in the wrong order on purpose: the dates have to put Late before Early, and
  // the empty LAST_SHOWED puts Never last. Sauna differs from Van by WISH, which moves it to the
  // wishes.
  const list = showList([
    row({ TITLE: 'Never' }),
    row({ TITLE: 'Early', LAST_SHOWED: '2026-12-01 10:00:00 UTC', AD_SHOWED: 3, AD_TAPPED: 1 }),
    row({ TITLE: 'Late', LAST_SHOWED: '2026-12-02 10:00:00 UTC', STATUS_CD: 4, MESSAGE: '<b>Too loud</b>' }),
    row({ TITLE: 'Sauna', TYPE_CD: 2, WISH: 1, LINK: '' }),
    row({ TITLE: 'Van', TYPE_CD: 2, LINK: '' }),
  ]);
  const promotions = ['New promotion', 'Late', 'Early', 'Never'];
  expect(titles(list)).toEqual([...promotions, 'New public item', 'Van', 'New wish', 'Sauna']);
  // Finding the tags in textContent proves that the message was shown as text and not turned into
  // markup.
  expect(list.el.textContent).toContain('Declined: <b>Too loud</b>');
  // One tap out of three showings is 33%. Without a showing the share has to be 0%, not the result
  // of dividing by zero.
  expect(list.el.textContent).toContain('Shown: 3, tapped: 1 (33%)');
  expect(list.el.textContent).toContain('Shown: 0, tapped: 0 (0%)');
});

test('whoever has left the list doesn’t hear that nobody has answered it', () => {
  const list = showList([row({})]);
  // Stands for the screen in front, which the fake viewport reports. It is emptied later, as if
  // the user had gone elsewhere.
  let shown: unknown = list;
  registerFake('viewport', { getActiveView: () => shown as never });
  list.search();
  list.showLocations();
  list.isGone = true;
  shown = undefined;
  // Two requests are open, the locations asked for last, so they are answered first. The names
  // only tell the reader which is which.
  for (const _request of ['locations', 'search']) answer({ success: false, noAnswer: true });
  expect(client.messages).toEqual([]);
});

test('the search takes what is typed character for character, and an unreadable promotion in its stride', () => {
  const list = showList([row({}), row({ TITLE: 'Rowing', LINK: '{' }), row({ TITLE: 'Van', TYPE_CD: 2, LINK: '' })]);
  // As a pattern, '1+1' would miss the link and '.' would match everything. As plain text '.'
  // finds only a.example, so Rowing with its broken link stays out. '(NOW)' finds 'Go (now)'
  // whatever the case, and 'ow' is in both 'now' and 'Rowing'.
  const found = ['1+1', '(NOW)', '.', 'ow'].map((searched) => {
    list.onSearchFieldInput(searched);
    return titles(list).join();
  });
  expect(found).toEqual(['Sailing', 'Sailing', 'Sailing', 'Sailing,Rowing']);
});

const ALWAYS = ['Edit', 'Preview', 'Show on map'];

// Status 0 can be paused and 3 activated by the owner, while 2 offers him neither. An
// administrator isn't offered the state a promotion already has: no 'In review' at 2, no 'Decline'
// at 4, no 'Approve' at 0.
test.each([
  [false, 0, ['Delete promotion', ...ALWAYS, 'Pause']],
  [false, 2, ['Delete promotion', ...ALWAYS]],
  [false, 3, ['Delete promotion', ...ALWAYS, 'Activate']],
  [true, 0, ['Delete promotion', 'Decline', 'In review', 'Show profile', ...ALWAYS]],
  [true, 2, ['Delete promotion', 'Decline', 'Show profile', ...ALWAYS, 'Approve']],
  [true, 4, ['Delete promotion', 'In review', 'Show profile', ...ALWAYS, 'Approve']],
] as const)('for an administrator (%s), status %i leaves these choices', (isAdministrator, status, expected) => {
  const list = showList([row({ STATUS_CD: status })], isAdministrator);
  // An owner has 'New promotion' at index 0 and his row below it. An administrator has the row
  // itself at index 0.
  list.onItemtapAction(isAdministrator ? 0 : 1);
  expect(options().map(({ text }) => text)).toEqual(expected);
});

// The higher of the two limits counts: with 3 and 5, three active promotions leave room, five
// don't. A general limit of 0 means no limit, so nine active ones pass even though the user's own
// limit is 1.
test.each([
  [3, 0, 3, 'alert'],
  [3, 5, 3, 'changeStatus'],
  [3, 5, 5, 'alert'],
  [0, 1, 9, 'changeStatus'],
])('with a limit of %i, or %i for the user, %i active ones: %s', (general, own, count, expected) => {
  Object.assign(App.config, { promotion: { promotionLimit: general }, userConfig: { promoLimit: own } });
  const active = Array.from({ length: count }, () => row({ LAST_SHOWED: '2026-12-01 10:00:00 UTC' }));
  const list = showList([...active, row({ STATUS_CD: 3 }), row({ TYPE_CD: 2, LINK: '' })]);
  // The active rows have a date and come first, at 1 to count, after the invitation at 0. The
  // paused row without a date follows at count + 1.
  list.onItemtapAction(count + 1);
  choose('Activate');
  const { action } = client.requests.at(-1)!;
  // When the limit stops the change, the last request is still the search from opening the list,
  // and one message is there.
  expect([action, client.messages.length]).toEqual(expected === 'alert' ? ['search', 1] : ['changeStatus', 0]);
  if (expected === 'alert') expect(client.messages[0]!.text).toContain(String(Math.max(general, own)));
});

// --------------------------------------------------------------------------------------------------------- the form

function showForm(values: object = {}): ViewPromotion {
  // A promotion that is complete and not yet made, as promoCode -1 says. The values of a test come
  // last and so replace these.
  const formValues = new PromotionDetailsModel({
    promoCode: -1,
    buttonText: 'Go',
    buttonLink: 'https://a.example',
    picture: 'a.jpg',
    position: new Position(47.4, 8.5),
    status: 2,
    ...values,
  });
  return showScreen(ViewPromotion, { formValues });
}

/**
 * What was sent on saving, in the order of sending, parsed from the JSON in the data of the
 * request.
 */
const saved = (): object[] =>
  client.requests.filter(({ action }) => action === 'save').map(({ data }) => JSON.parse(String(data)));

test('a promotion whose form was left before the answer got lost can be sent again', async () => {
  const form = showForm({ title: 'Flea market' });
  type('title', 'Flea market today');
  press('Create');
  // Saving doesn't send at once, so the form may only be left when the request is out.
  await until(() => expect(saved()).toHaveLength(1));
  form.isGone = true;
  const showMessages = vi.fn();
  registerFake('controllerInstructions', { showMessages });
  answer({ success: false, noAnswer: true } as object);
  const [{ buttonConfig }] = showMessages.mock.lastCall![0].messages;
  expect(buttonConfig[0].text).toBe('Try again');
  buttonConfig[0].callback();
  // The second attempt has to send exactly what the first one did, although the form is gone and
  // can't be read again.
  expect(saved()).toEqual([saved()[0], saved()[0]]);
  const search = vi.fn();
  // With the list in front when the second answer comes, the list has to search again, once.
  registerFake('viewport', { getActiveView: () => ({ viewName: 'panelPromotionList', search }) as never });
  answer({ promoCode: 12, status: 2 } as object);
  expect(search, 'the list shows what has become of it').toHaveBeenCalledOnce();
});

test('after a lost answer the form can be used, and after the first good one it changes what it has made', async () => {
  const form = showForm();
  const save = async (name: string): Promise<void> => {
    // Counts before pressing, so that the wait ends with the new request and not with one from an
    // earlier save.
    const count = saved().length;
    press(name);
    await until(() => expect(saved()).toHaveLength(count + 1));
  };
  const { formValues, uploads } = form.viewConfig;
  const picture = { status: 'new' as const, uploadId: 'new.jpg', selectImage: new ImageClass() };
  // The same picture is put in the uploads and in the form, as after choosing a new one.
  uploads!.uploadPicturesInProgress = [picture];
  formValues!.set('picture', [picture]);
  type('title', 'Flea market');
  await save('Create');
  answer({ success: false, noAnswer: true } as object);
  expect(form.hasUnsavedValues()).toBe(true);
  expect(client.messages).toMatchObject([{ title: 'No answer' }]);
  await save('Create');
  answer({ promoCode: 12, status: 2 } as object);
  // The message about the lost answer is still the first one, so only what came after it is
  // compared.
  expect(client.messages.slice(1)).toMatchObject([{ title: 'In review' }]);
  expect(form.hasUnsavedValues()).toBe(false);
  type('title', 'Book market');
  await save('Save');
  // Both attempts create, with -1 and the new picture. The third changes promotion 12: its picture
  // is already there, so none is sent, and only the title is named as changed.
  const made = { promoCode: -1, picture: [{ reference: 'new.jpg', status: 'new' }] };
  expect(saved()).toMatchObject([made, made, { promoCode: 12, picture: [], changedFields: ['title'] }]);
  const [first, second] = client.requests.filter(({ action }) => action === 'save');
  // The repeated request keeps its insertId, so that it can be recognised as the same promotion
  // and not a second one.
  expect(first!.insertId).toBe(second!.insertId);
});

test('everywhere needs no position, any other area does', () => {
  App.config.superUser = true;
  const form = showForm({ title: 'Market', position: '', positionRadius: 0 });
  expect(form.validateForm()).toBe(true);
  // Radius 0 stands for everywhere and passes without a position. Changing it to 5 makes the same
  // form invalid.
  form.input_position.viewConfig.onRadiusChange!(5);
  expect(form.validateForm()).toBe(false);
});

test('a preview shows the texts behind their keys, and the form keeps the keys', async () => {
  const form = showForm({ title: 'Market', buttonText: 'appres:more:', pictureText: 'Come' });
  await userEvent.click(form.el.querySelector('#promotionPreview')!);
  // Only 'more' is asked for: 'Come' is plain text and has no key to look up.
  await until(() => expect(client.requests.at(-1)).toMatchObject({ url: 'appData', keys: '["more"]' }));
  answer({ values: ['More'] } as object);
  expect(client.shown).toMatchObject([
    { view: 'panelAds', viewConfig: { data: { link: { click: { button: { text: 'More' } } } } } },
  ]);
  // The preview works on its own values. If it wrote 'More' back, saving would replace the key by
  // the text of one language.
  expect(form.viewConfig.formValues!.data.buttonText).toBe('appres:more:');
});
