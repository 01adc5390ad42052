/*
 * Checks when the preview account's answers replace those of the service, and what they contain.
 * Each test goes through `ask`, which sets who is logged in and hands the request to getResponse
 * together with the service's answer. A promise means that the demonstration answers; undefined
 * means that the service's answer stands. The clock is set by hand, because the contents are dated
 * relative to the present.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { App } from '../../core/app.ts';
import { parseDate } from '../../core/dates.ts';
import type { LanguageCode, SyncObject, UserConfig } from '../../core/protocol.ts';
import { AppRes } from '../../core/texts.ts';
import type { ClientAnswer, Params } from '../request.ts';
import { getResponse } from './account.ts';
import type { FoundItem } from './search.ts';

const [FIRST = '', SECOND = ''] = App.config.previewAccountEmails;
const OTHER = 'mia@example.org';

const fromService = (values: object = {}): ClientAnswer => ({
  success: true,
  sync: { force: false, data: [] },
  ...values,
});

/** `user`: who the service has said that the user is. */
function ask(url: string, params: Params, user?: string, answer = fromService()): Promise<ClientAnswer> | undefined {
  // Without a user the configuration is empty, as before the service has said who it is; then only
  // the parameters of the request can tell.
  App.config.userConfig = user ? ({ email: user } as UserConfig) : undefined;
  return getResponse({ url, params }, answer);
}

// Only Date is faked, so real timers and promises go on working in the awaited calls. Months count
// from 0: this is noon UTC on 10 January.
beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'], now: Date.UTC(2027, 0, 10, 12) }));
afterEach(() => void vi.useRealTimers());

describe('the demonstration takes the place of what the service says', () => {
  // The last column lists the codes of the sync entries in their exact order. The two starts
  // expect five of them, the later requests fewer.
  const kinds: [name: string, url: string, params: Params, user: string | undefined, codes: number[]][] = [
    ['at a log-in', 'account', { action: 'init', email: SECOND }, OTHER, [99, 0, 2, 1, 3]],
    ['at a start with the stored log-in', 'bin/appConfig', { uid: FIRST }, undefined, [99, 0, 2, 1, 3]],
    ['afterwards', 'treeData.php', {}, FIRST, [99, 2, 1, 3]],
    ['in an open chat', 'chatDataUser', { action: 'pullUnReadMessages' }, FIRST, [4, 3, 99]],
    ['for older messages', 'chatData', {}, FIRST, [3, 99]],
  ];
  it.each(kinds)('%s', async (_name, url, params, user, codes) => {
    const { success, sync } = (await ask(url, params, user)) ?? {};
    // `force` has to be true exactly for the lists of five codes, the full starts; an addition to
    // a running app must leave it false.
    expect([success, sync?.force, sync?.data.map(({ code }) => code)]).toEqual([true, codes.length === 5, codes]);
  });

  it('also when the service fails, but a failed log-in stays one', async () => {
    const failed = { success: false, responseInvalid: true };
    expect(await ask('treeData', {}, FIRST, failed)).toMatchObject({ success: true });
    // Not awaited on purpose: the refusal to answer is undefined itself, not a promise of it.
    expect(ask('account', { action: 'init', email: FIRST }, FIRST, failed)).toBeUndefined();
  });
});

it.each([
  ['somebody else logs in', 'account', { action: 'init', email: OTHER }, FIRST],
  ['the password is checked', 'account', { action: 'weblogin', email: FIRST }, undefined],
  ['somebody else is logged in', 'treeData', { uid: FIRST }, OTHER],
  ['something is written', 'chatDataUser', { action: 'insert' }, FIRST],
  ['something else is asked for', 'itemData', { action: 'getItem' }, FIRST],
])('the service’s answer stands when %s', (_name, url, params, user) => {
  expect(ask(url, params, user)).toBeUndefined();
});

it('speaks the user’s language', async () => {
  const read = async (langCode: LanguageCode): Promise<unknown[]> => {
    AppRes.langCode = langCode;
    const { sync } = (await ask('bin/appConfig', { uid: FIRST })) as ClientAnswer;
    const get = <C extends 0 | 1>(code: C) => sync?.data.find((entry) => entry.code === code)?.object as SyncObject<C>;
    const car = get(1).modifiedObjects.find(({ itemCode }) => itemCode === '127');
    const setting = (name: string) => car?.config.find((entry) => entry.name === name)?.value;
    const { object } = (await ask('search', {}, FIRST)) as { object: { searchResults: FoundItem[] } };
    const camera = object.searchResults.at(-1)?.location.object.itemLocationLat;
    return [get(0).formatDate, setting('valueMovementUnit'), setting('valueCurrency'), Math.round(camera ?? 0)];
  };
  // The values are independent of each other: language 4 shares '145' with language 1, but '0'
  // with 2 and 3. The latitude is rounded to whole degrees, so small shifts of the place don't
  // matter.
  expect(await read(1)).toEqual(['M/d/yy', '1', '145', 41]);
  expect(await read(2)).toEqual([undefined, '0', '43', 48]);
  expect(await read(3)).toEqual([undefined, '0', '43', 49]);
  expect(await read(4)).toEqual([undefined, '0', '145', -35]);
});

it('has one balance period of the car behind it and two before it, and all is said in order and nothing in the future, at every hour and everywhere', async () => {
  // The first two zones lie at UTC+14 and UTC-11, so the local date differs from the UTC date for
  // much of the day, in opposite directions.
  for (const place of ['Pacific/Kiritimati', 'Pacific/Pago_Pago', 'Europe/Berlin']) {
    vi.stubEnv('TZ', place);
    for (let hour = 0; hour < 24; hour++) {
      // On this day, the last Sunday in March, Berlin changes to summer time at 01:00 UTC, so the
      // loop also crosses a local day of 23 hours.
      vi.setSystemTime(Date.UTC(2027, 2, 28, hour, 5));
      const { sync } = (await ask('bin/appConfig', { uid: FIRST })) as ClientAnswer;
      const chats = sync?.data.find(({ code }) => code === 3)?.object as SyncObject<3>;
      for (const { messages, itemName } of Object.values(chats.newMessages)) {
        // Sorted by number, since as text '10' would come before '9'. The times must then already
        // be ascending, which makes the last one the latest for the check against the present.
        const inOrder = [...messages].sort((one, other) => Number(one.chatCode) - Number(other.chatCode));
        const times = inOrder.map(({ createTime }) => Number(parseDate(`${createTime} UTC`)));
        expect(times, itemName).toEqual([...times].sort((one, other) => one - other));
        expect(times.at(-1)).toBeLessThan(Date.now());
      }
      const items = sync?.data.find(({ code }) => code === 1)?.object as SyncObject<1>;
      // The first share is the finished period and must end before now; each later one must begin
      // after now. So the order of the list matters here.
      const [past, ...future] = items.modifiedObjects[0]?.shares?.object ?? [];
      expect(Number(parseDate(past?.toDate)), `${place}, ${hour}:05`).toBeLessThan(Date.now());
      for (const { fromDate } of future) expect(Number(parseDate(fromDate))).toBeGreaterThan(Date.now());
    }
  }
  vi.unstubAllEnvs();
});
