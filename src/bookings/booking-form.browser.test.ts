/*
 * Drives the booking form on a screen and checks what it sends, shows and keeps. Fakes in the
 * registry take the place of the item store, the calendar controller and the messages, so a test
 * decides what comes back, above all the lost answer marked with noAnswer. The first tests take a
 * booking through ending, deleting, saving and the change of a series. The later ones share open,
 * which builds items and form, and change, which alters the first item and tells the news; then
 * they read the text on the page. Records hold times in seconds, the model holds dates.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { holdClock } from '../base/clock.ts';
import { lookup } from '../base/registry.ts';
import { flyTo } from '../base/testing/fly-to.ts';
import { registerFake } from '../base/testing/registry-fake.ts';
import { until } from '../base/testing/until.ts';
import { App } from '../core/app.ts';
import type { InstructionMessage } from '../core/instruction-message.ts';
import { ModelShares } from '../model/booking.ts';
import { Item } from '../model/item.ts';
import { setRecords } from '../model/testing/records.ts';
import { client, press, showScreen, type } from '../toolkit/testing/screen.ts';
import { FormShare } from './booking-form.ts';

const ME = 1;
const HOUR = 3600;
const time = Math.floor(Date.now() / 1000);

beforeEach(() => void Object.assign(App.config, { myUserCode: ME, hasConnection: true }));

/**
 * Replaces what the item has booked by one booking under code 3 that began an hour ago. With
 * toDate an hour ahead it is running; with toDate and closeTime at the present it has ended.
 */
function book(item: Item, toDate: number, closeTime?: number): void {
  const booking = { shareCode: 3, userCode: ME, fromDate: time - HOUR, toDate, closeTime, bookingType: 0 };
  setRecords(item, { bookings: [booking] });
  item.finishUpdate();
}

// Both cases fail. With noAnswer nobody knows whether the booking was ended, so the form waits for
// news; the empty second case is a plain refusal, after which news must not close the form.
test.each([
  ['whose end seemed to fail is left as soon as the news tell that it has ended', { noAnswer: true }, 1],
  ['stays open when its user has not ended it after all, whatever the news', {}, 0],
])('a booking %s', async (_case, answer, left) => {
  const item = new Item({ itemCode: 5, name: 'Boat', userCode: ME, request_accepted: true });
  book(item, time + HOUR);
  const tell = (): unknown => client.tree.fireEvent('AppStoreItemSharesChanged', [item]);
  const showItemOptions = vi.fn(({ callback }) => callback?.(false, { success: false, ...answer }));
  registerFake('TreeStore', { ...lookup('TreeStore'), getItem: () => item });
  registerFake('itemOptions', { showItemOptions });
  showScreen(FormShare, { itemObject: item, data: item.getBooking(3) } as never);
  press('End booking');
  // The form starts to listen in the callback of this call, so news that came earlier would be
  // missed.
  await until(() => expect(showItemOptions).toHaveBeenCalledOnce());
  tell();
  expect(client.goBack, 'it still runs').not.toHaveBeenCalled();
  book(item, time, time);
  tell();
  expect(client.goBack).toHaveBeenCalledTimes(left);
});

// Both deletions stay without an answer. At the second one the item no longer has the booking, and
// that alone lets the form close.
test('a deletion is done when the booking is gone, though its answers were lost', async () => {
  const item = new Item({ itemCode: 5, name: 'Boat', userCode: ME, request_accepted: true });
  book(item, time + HOUR);
  const saveBooking = vi.fn(({ callback }) => callback({ success: false, noAnswer: true }));
  registerFake('TreeStore', { ...lookup('TreeStore'), getItem: () => item, rotate: () => {} } as never);
  registerFake('controllerCalendarForm', { saveBooking });
  const told: unknown[] = [];
  const showMessages = ({ messages: [message] }: { messages: InstructionMessage[] }): void => {
    told.push(message!.title?.text);
    // The question is answered with "Yes".
    [message!.buttonConfig ?? []].flat()[0]?.callback?.(undefined as never);
  };
  registerFake('controllerInstructions', { showMessages: showMessages as never });
  showScreen(FormShare, { itemObject: item, data: item.getBooking(3) } as never);
  press('Delete booking');
  await until(() => expect(told).toEqual(['Delete booking', 'No answer']));
  setRecords(item, { bookings: [] });
  press('Delete booking');
  await until(() => expect(client.goBack).toHaveBeenCalledOnce());
  expect(told).toEqual(['Delete booking', 'No answer', 'Delete booking']);
  const ids = saveBooking.mock.calls.map(([{ serverParams }]) => serverParams.insertId);
  // Comparing with ids[0] asks for the same id in both tries, and the length of the list for
  // exactly two calls.
  expect(ids).toEqual([expect.any(String), ids[0]]);
});

test('a booking whose answer was lost is never in its own way', async () => {
  const item = new Item({ itemCode: 5, name: 'Boat', userCode: ME, request_accepted: true });
  const saveBooking = vi.fn(({ callback }) => callback({ success: false, noAnswer: true }));
  registerFake('TreeStore', { ...lookup('TreeStore'), getItem: () => item });
  registerFake('controllerCalendarForm', { saveBooking, showConflicts: vi.fn() });
  const period = { fromDate: new Date((time - HOUR) * 1000), toDate: new Date((time + HOUR) * 1000) };
  const form = showScreen(FormShare, { itemObject: item, data: new ModelShares({ userCode: ME, ...period }) } as never);
  form.onSaveAction();
  // The first save did arrive: its hours are now in the store under code 3, while the form still
  // holds a booking without a code. A conflict check would stop the second save here.
  book(item, time + HOUR);
  form.onSaveAction();
  const ids = saveBooking.mock.calls.map(([{ serverParams }]) => serverParams.insertId);
  expect(ids).toEqual([expect.any(String), ids[0]]);
  const showNewDateTimePicker = vi.fn();
  registerFake('controllerCalendarForm', { showNewDateTimePicker });
  form.el.querySelector<HTMLElement>('.calendarpickerfield')?.click();
  await until(() => expect(showNewDateTimePicker).toHaveBeenCalledOnce());
  const { config } = showNewDateTimePicker.mock.lastCall?.[0] ?? {};
  // The picker has to know of the same doubt, or the stored hours could block a longer period.
  expect(config, 'to make it longer').toMatchObject({ ignoreConflicts: true, data: { isUnsure: true } });
});

test('what was changed can be taken back when the answer to the change was lost', async () => {
  const item = new Item({ itemCode: 5, name: 'Boat', userCode: ME, request_accepted: true });
  book(item, time + HOUR);
  const saveBooking = vi.fn(({ callback }) => callback({ success: false, noAnswer: true }));
  registerFake('TreeStore', {
    getItem: () => item,
    getUser: () => undefined,
    addListener: () => () => {},
    rotate: () => {},
  } as never);
  registerFake('controllerCalendarForm', { saveBooking });
  showScreen(FormShare, { itemObject: item, data: item.getBooking(3) } as never);
  // The second round types the empty text back, so the booking equals the opened one again. Save
  // has to work all the same and name info, because the service may hold "A bed" by then.
  for (const [index, note] of ['A bed', ''].entries()) {
    type('info', note);
    press('Save');
    await until(() => expect(saveBooking).toHaveBeenCalledTimes(index + 1));
  }
  const sent = saveBooking.mock.calls.map(([{ params }]) => params.activeShare.data.changedFields);
  expect(sent).toEqual([['info'], ['info']]);
});

test('a change of a series is asked for and names the time that was opened, also when it is the first', async () => {
  const item = new Item({ itemCode: 5, name: 'Boat', userCode: ME, request_accepted: true });
  const times = { fromDate: time + HOUR, toDate: time + 2 * HOUR };
  setRecords(item, { bookings: [{ shareCode: 3, userCode: ME, bookingType: 0, interval: 12, ...times }] });
  // Without this setting onSaveAction would stop the series with an alert, as the item names no
  // admin.
  item.setConfig('hasBookingsRepeat', 1, true);
  const showOptionSheet = vi.fn(({ config }) => config.elements[0].handler());
  const saveBooking = vi.fn();
  registerFake('TreeStore', { ...lookup('TreeStore'), getItem: () => item });
  registerFake('controllerViews', { showOptionSheet });
  registerFake('controllerCalendarForm', { saveBooking });
  const opened = item.getBooking(3)!;
  const form = showScreen(FormShare, { itemObject: item, data: opened } as never);
  // viewConfig.activeShare holds the very objects that the form works on, so this acts like a
  // newly chosen end: three hours ahead instead of two.
  form.viewConfig.activeShare![0]!.set('toDate', new Date((time + 3 * HOUR) * 1000));
  form.onSaveAction();
  expect(showOptionSheet).toHaveBeenCalledOnce();
  const { params, serverParams } = saveBooking.mock.lastCall![0];
  expect(params).toMatchObject({ internalMode: 11, compareShare: { data: { fromDate: opened.data.fromDate } } });
  expect(params.activeShare.data.changedFields, 'another device may have changed the rest').toEqual(['toDate']);
  expect(serverParams.insertId).toBeTruthy();
});

describe('while the form is open', () => {
  const SETTINGS = { hasBookings: 1, hasPricePer: 1, valuePricePerHour: 10 };
  let items: Item[];
  let form: FormShare;

  // The first of March, as months count from zero. The bookings of 10 March then lie ahead
  // whenever the tests run.
  beforeEach(() => holdClock(Date.UTC(2027, 2, 1)));
  afterEach(() => holdClock());

  // Each entry of settings makes one item, with codes from 5 on. What is known is added to the
  // booking, where a shareCode turns it into a stored one.
  function open(settings: Record<string, number>[], known: object = {}): void {
    items = settings.map((own, index) => {
      const item = new Item({ itemCode: 5 + index, name: ['Boat', 'Flat'][index], userCode: ME });
      for (const [name, value] of Object.entries({ ...SETTINGS, ...own })) item.setConfig(name, value, true);
      return item;
    });
    // Looks into items at each call, so an item taken out of the array is gone for the form, too.
    const getItem = (code: unknown): Item | undefined => items.find(({ itemCode }) => itemCode === code);
    registerFake('TreeStore', { ...lookup('TreeStore'), getItem });
    const times = { fromDate: new Date('2027-03-10T09:00Z'), toDate: new Date('2027-03-11T11:00Z') };
    const data = new ModelShares({ userCode: ME, ...times, ...known });
    const itemObject = items.length > 1 ? items.map(({ itemCode }) => itemCode) : items[0];
    form = showScreen(FormShare, { itemObject, data } as never);
  }

  // With an empty object nothing is changed, and the news just makes the form look again.
  function change(settings: Record<string, number>): void {
    for (const [name, value] of Object.entries(settings)) items[0]!.setConfig(name, value, true);
    client.tree.fireEvent('AppStoreItemChanged', items);
  }

  const read = (selector: string): (string | null)[] =>
    [...form.el.querySelectorAll(selector)].map(({ textContent }) => textContent);
  const readTimes = (): (string | null)[] => read('.calendarpickerfield .value');
  const readPrice = (): (string | null)[] => read('.x-form-fieldset-instructions div');

  test('a new booking costs what its item costs now, and takes whole days as soon as these are booked', () => {
    open([{}]);
    type('info', 'To the island');
    // Kept as read, because the hours on the screen depend on the time zone of the browser.
    const hours = readTimes();
    change({ valuePricePerHour: 100 });
    expect(readPrice()).toEqual(['Duration: 1 day, 2 hours', 'Price: 100.00 per hour, 2,600.00 in total']);
    change({ isBooking24h: 1 });
    expect(readTimes()).toEqual(['10.03.2027', '11.03.2027']);
    // Two whole days are 48 hours at 100, so 4,800; before, the 26 hours from 09:00 to 11:00 on
    // the next day made 2,600.
    expect(readPrice()).toEqual(['Duration: 2 days', 'Price: 2,400.00 per day, 4,800.00 in total']);
    change({ isBooking24h: 0 });
    expect(readTimes(), 'it was a mistake').toEqual(hours);
    expect(form.viewConfig.activeShare?.[0]?.data.info).toBe('To the island');
  });

  test('somebody who was to share a new booking is removed: the others bear it', () => {
    open([{}], { split: [ME, 2, 3] });
    // User 2 leaves another item, which must not touch this booking; only user 3 goes.
    client.tree.fireEvent('AppStoreItemUserRemoved', [
      { item: items[0]!, userCode: 3 },
      { item: new Item({ itemCode: 9 }), userCode: 2 },
    ]);
    expect(form.viewConfig.activeShare?.[0]?.data.split).toEqual([ME, 2]);
  });

  test('what is booked keeps its price and its time', () => {
    open([{}], { shareCode: 3, costsPer: 1 });
    change({ valuePricePerHour: 100, isBooking24h: 1 });
    // The booking's own costsPer of 1 counts, not the 100 of the item. The unit becomes the day,
    // 24 times 1, while the total still follows the 26 hours that were booked.
    expect(readPrice()).toEqual(['Duration: 1 day, 2 hours', 'Price: 24.00 per day, 26.00 in total']);
    expect(form.hasUnsavedValues()).toBe(false);
  });

  // The price is 26 hours at 1. As the only receiver he gets it all back, so 0.00 is left; with a
  // second receiver half of it stays to be paid.
  test.each([
    ['nobody else', [ME], '0.00'],
    ['somebody else, too', [ME, 2], '13.00'],
  ])('whoever gets the money of his own booking, and %s, reads what he pays', (_, splitReceiver, total) => {
    open([{}], { shareCode: 3, costsPer: 1, splitReceiver });
    expect(readPrice()[1]).toBe(`Price: 1.00 per hour, ${total} in total`);
  });

  test('what is left to pay for one who gets a part of the price follows those who share his booking', () => {
    open([{}], { split: [ME, 2, 4] });
    vi.spyOn(items[0]!, 'getMovementCostReceiver').mockReturnValue([ME, 5, 6, 7]);
    change({ valuePricePerHour: 1 });
    // Three share 26.00, so his part is 8.67; as one of four receivers he gets 6.50 back, which
    // leaves 2.17.
    expect(readPrice()[1]).toBe('Price: 1.00 per hour, 2.17 in total');
    client.tree.fireEvent('AppStoreItemUserRemoved', [{ item: items[0]!, userCode: 2 }]);
    // With two to share, his part is 13.00, less the same 6.50.
    expect(readPrice()[1]).toBe('Price: 1.00 per hour, 6.50 in total');
  });

  test('whoever shares a booking whose price its user gets reads all of it', () => {
    open([{}], { shareCode: 3, costsPer: 1, userCode: 2, split: [ME, 2], splitReceiver: [2] });
    expect(readPrice()[1]).toBe('Price: 1.00 per hour, 26.00 in total');
  });

  test('a series without an end says what its times to come cost by now, also when they are a booking of their own', () => {
    open([{}], { shareCode: 3, costsPer: 1, interval: 12 });
    const { fromDate, toDate } = form.viewConfig.compareShare!.data;
    const times = { fromDate: Number(fromDate) / 1000, toDate: Number(toDate) / 1000 };
    const others = { shareCode: 9, userCode: 2, fromDate: times.fromDate - HOUR, toDate: times.fromDate };
    // The same user, start and interval as the opened series, but under a code of its own and at
    // 10 per hour. The record above ends where this one begins and must not be taken for it.
    const later = { shareCode: 8, userCode: ME, interval: 12, costsPer: 10, splitReceiver: [2], ...times };
    setRecords(items[0]!, {
      bookings: [
        { bookingType: 0, ...others },
        { bookingType: 0, ...later },
      ],
    });
    change({});
    expect(readPrice()).toEqual(['Duration: 1 day, 2 hours', 'Price: 10.00 per hour, 260.00 in total']);
    expect(form.hasUnsavedValues()).toBe(false);
  });

  test('of several items, those that are booked by whole days say how long they are taken', () => {
    open([{}, { isBooking24h: 1 }]);
    // The form goes by hours as long as one item does. The Flat is taken on both days that the 26
    // hours touch.
    expect(readPrice()).toEqual(['Duration: 1 day, 2 hours', 'Flat: 2 days']);
  });

  test('of several items one is gone: the others can still be booked', () => {
    const saveBooking = vi.fn();
    registerFake('controllerCalendarForm', { saveBooking });
    open([{}, {}]);
    // The item has to be out of the store before the news is told, since the form then counts what
    // is left.
    client.tree.fireEvent('AppStoreItemRemoved', items.pop()!);
    expect(form.el.querySelector('.titleBarTop')?.textContent).toBe('Boat');
    form.onSaveAction();
    expect(saveBooking.mock.lastCall?.[0].params.itemCode).toEqual([5]);
  });

  // On that day 09:00 in UTC is 10:00 in Berlin and 04:00 in New York. Whole days keep their
  // dates.
  test.each([
    [0, ['10.03.27, 10:00', '11.03.27, 12:00'], ['10.03.27, 04:00', '11.03.27, 06:00']],
    [1, ['10.03.2027', '11.03.2027'], ['10.03.2027', '11.03.2027']],
  ])(
    'its user flies to New York: an hour is another one there, a day is not (%i)',
    async (isBooking24h, here, there) => {
      await flyTo('Europe/Berlin');
      open([{ isBooking24h }]);
      expect(readTimes()).toEqual(here);
      await flyTo('America/New_York');
      App.fireEvent('AppMinutesTicker');
      expect(readTimes()).toEqual(there);
    },
  );

  test('the last day of a series is that day for whoever looks at it from elsewhere', async () => {
    await flyTo('America/New_York');
    // The end is the midnight after the last day: the start of 1 May in Berlin, but 18:00 on 30
    // April in New York.
    const series = { shareCode: 3, interval: 12, interval_end: new Date('2027-05-01T00:00+02:00') };
    open([{ hasBookingsRepeat: 1 }], { ...series, timezone: 'Europe/Berlin' });
    expect(read('.displayValue .value')).toContain('30.04.2027');
  });
});
