import { MINUTE, now, today } from '../base/clock.ts';
import { type Code, sameCode } from '../base/code.ts';
import { lookup } from '../base/registry.ts';
import { App } from '../core/app.ts';
import { getTomorrow } from '../core/dates.ts';
import { toMetres, toUnits } from '../core/distance.ts';
import { logError } from '../core/log.ts';
import type { CheckList } from '../core/protocol.ts';
import { text } from '../core/texts.ts';
import type { ModelShares } from '../model/booking.ts';
import type { Item } from '../model/item.ts';
import type { ItemSettingName } from '../model/item-config.ts';
import { getPriceOfBooking } from '../model/item-prices.ts';
import { carryOver, clockOf } from '../model/wall-clock.ts';

/** Something that can be done when a member has finished with an item, or an entry of its check list. */
export interface UseOption {
  /** "booking", "movement", "position", or "checkList" with the place of the entry in its list. */
  id: string;
  group: 'options' | 'checklist';
  name: string;
  text?: string;
  /** At the top right. */
  value: string;
  /** What it costs; in a check list, that the entry is missing. */
  info?: string;
  alert?: boolean;
  /** Of the booking, or of the recorded trip. */
  code?: Code;
  price?: number;
  priceFormatted?: string;
  distanceInMeter?: number;
}

export interface UseOptionsConfig {
  /** false leaves the recorded trip out. */
  tracking?: boolean;
  /** false leaves the position out. */
  location?: boolean;
  /** The booking that is to end, when it isn't the one that runs. */
  bookingCode?: Code;
}

interface Price {
  priceFormatted: string;
  pricePerFormatted: string;
}

type CheckListEntry = CheckList['list'][number];

/** "12.00 € (0.30 km)"; empty where nothing has a price. */
export function describePrice({ priceFormatted, pricePerFormatted }: Price): string {
  return priceFormatted && `${priceFormatted} (${pricePerFormatted})`;
}

/** What can be done at the end of a use, with the prices of one member. Without a check list, there is null. */
export function getItemOptions(
  item: Item,
  userCode = App.config.myUserCode as Code,
  { tracking, location, bookingCode }: UseOptionsConfig = {},
): { options: UseOption[]; checklist: UseOption[] | null } {
  const options: UseOption[] = [];
  if (tracking !== false && item.isTracking(App.config.myUserCode)) options.push(describeTrip(item, userCode));
  if (location !== false && canPlace(item)) {
    const key = 'item.tracking.record.stop.message.option.position';
    options.push({ id: 'position', group: 'options', name: text(key), text: text(`${key}.text`), value: '' });
  }
  const booking = bookingCode ? findBooking(item, bookingCode) : getOwnRunningBooking(item);
  if (booking) options.push(describeBooking(item, booking, userCode));
  return { options, checklist: readCheckList(item) };
}

/** What is paid is the distance that is kept, to a hundredth of its unit. */
function describeTrip(item: Item, userCode: Code): UseOption {
  const { distance, movementCode } = item.tracking;
  const unit = item.getConfig('valueMovementUnit');
  const price = item.getPriceForDistance(toMetres(toUnits(distance / 1000, unit), unit), userCode);
  const key = 'item.tracking.record.stop.message.option.movement';
  return {
    ...price,
    distanceInMeter: distance,
    id: 'movement',
    group: 'options',
    code: movementCode,
    name: text(key),
    text: text(`${key}.text`),
    value: price.distanceInUnitFormatted,
    info: describePrice(price),
  };
}

function canPlace(item: Item): boolean {
  if (Number(item.getUser(App.config.myUserCode)?.admin ?? 0) !== 0) return item.isOn('hasLocation');
  return item.isOn('hasLocationUserChange', true) && !item.isOn('isLocked');
}

/** Of a series it's the time that runs. */
function findBooking(item: Item, bookingCode: Code): ModelShares | undefined {
  const booking = item.getBookingAt(bookingCode, today());
  return booking?.isRunning() ? booking : item.getBooking(bookingCode);
}

function getOwnRunningBooking(item: Item): ModelShares | undefined {
  const booking = item.getFirstShare(null, true);
  return booking?.isRunning() && sameCode(booking.data.userCode, App.config.myUserCode) ? booking : undefined;
}

/** What he will pay: the booking as it will stand when it has ended. */
function describeBooking(item: Item, booking: ModelShares, userCode: Code): UseOption {
  const price = getPriceOfBooking(item, booking.copy({ toDate: getEnd(item, booking) }), userCode);
  const isDayTaken = item.isOn('isBooking24h') && booking.isRunning();
  return {
    ...price,
    id: 'booking',
    group: 'options',
    code: booking.data.shareCode,
    name: text('item.form.shares.endBookingButton'),
    text: text(`item.tracking.record.stop.message.option.booking.text${isDayTaken ? '.tomorrow' : ''}`),
    value: price.durationInUnitFormatted,
    info: describePrice(price),
  };
}

/**
 * Whoever is late pays what he has booked, and a day that has begun counts where whole days are booked. Of an hour, only
 * full minutes count.
 */
function getEnd(item: Item, { data }: ModelShares): Date {
  const whereBooked = new Date(carryOver(now(), clockOf(data.dayZone), clockOf()));
  const end = item.isOn('isBooking24h') ? Number(getTomorrow(whereBooked)) : Math.floor(now() / MINUTE) * MINUTE;
  return new Date(Math.min(Number(data.toDate), end));
}

// ---------------------------------------------------------------------------------------------- check list

function readCheckList(item: Item): UseOption[] | null {
  const entries = findEntries(item);
  return (
    entries?.flatMap((entry, index) => {
      const name = nameEntry(item, entry);
      return name === undefined ? [] : [{ id: `checkList${index}`, group: 'checklist' as const, name, value: '' }];
    }) ?? null
  );
}

/** An organisation can have one for all of its things; otherwise the item's own counts. */
function findEntries(item: Item): CheckListEntry[] | undefined {
  const { mandant } = App.config.userConfig ?? {};
  const shared: unknown = typeof mandant === 'object' ? mandant.bookingCloseCheckList : undefined;
  if (shared && item.isMandantItem()) return Array.isArray(shared) ? shared : loadEntries(shared as Code);
  const id = item.getConfig('checkList');
  return Number(id) ? loadEntries(id) : undefined;
}

function loadEntries(id: Code): CheckListEntry[] {
  const { list } = lookup('TreeStore').getCheckList(id) ?? {};
  if (!list) logError('Could not load checklist', id);
  return list ?? [];
}

/** What the user reads. Entries of an organisation can name a text, with settings or values of the item in it. */
function nameEntry(item: Item, entry: CheckListEntry): string | undefined {
  if ('text' in entry) return entry.text;
  if (!entry.appres?.id) return undefined;
  const { id, params } = entry.appres;
  return text(
    id,
    Object.values(params ?? {}).map((param) => readParameter(item, param as TextParameter)),
  );
}

interface TextParameter {
  config?: ItemSettingName;
  index?: number;
  prop?: string;
}

function readParameter(item: Item, { config, index, prop }: TextParameter): string {
  if (prop) return String((item as unknown as Record<string, unknown>)[prop] ?? '');
  const value: unknown = config && item.getConfig(config);
  return String((index === undefined ? value : (value as unknown[] | undefined)?.[index]) ?? '');
}
