import { HOUR } from '../base/clock.ts';
import { type Code, sameCode } from '../base/code.ts';
import { getNiceTime } from '../core/dates.ts';
import { unitsPerKilometre } from '../core/distance.ts';
import { getLength } from '../core/lengths.ts';
import { writeAmount } from '../core/numbers.ts';
import { text } from '../core/texts.ts';
import type { ModelShares } from './booking.ts';
import type { ItemSettingName, ItemSettings, NumberSettingName } from './item-config.ts';
import { negative } from './split-explanation.ts';

/** What an item is asked about its prices. */
export interface PricedItem {
  isOn(name: 'isBooking24h'): boolean;
  getConfig<N extends ItemSettingName>(name: N): ItemSettings[N];
  getConfig(name: NumberSettingName, followDependency: boolean): number;
  getDistanceUnit(): string;
}

function toUnit(item: PricedItem, metres: number): number {
  return (metres / 1000) * unitsPerKilometre(item.getConfig('valueMovementUnit'));
}

/** "12.50 km", or in miles where the item counts them. */
export function writeMetres(item: PricedItem, metres: number): string {
  return `${writeAmount(toUnit(item, metres))} ${item.getDistanceUnit()}`;
}

/** What a distance costs a member. */
export function getPriceForDistance(item: PricedItem, metres: number, userCode?: Code) {
  const distance = toUnit(item, metres);
  const pricePer = item.getConfig('valuePricePerDistance', true);
  const price = withoutOwnShare(item, distance * pricePer, userCode);
  return {
    distanceInMeter: metres,
    distanceInUnitFormatted: writeMetres(item, metres),
    price,
    priceFormatted: formatPrice(item, price, pricePer),
    pricePerFormatted: formatPricePer(
      pricePer,
      text('item.edit.movement.valueMovementPer.title.short', [item.getDistanceUnit()]),
    ),
  };
}

/** What a time would cost a member if he booked it now. */
export function getPriceForBooking(item: PricedItem, from: Date, to: Date, userCode?: Code) {
  const length = getLength(from, to);
  const pricePer = item.getConfig('valuePricePerHour', true);
  return writeBookingPrice(item, length, pricePer, withoutOwnShare(item, (length / HOUR) * pricePer, userCode));
}

/** What a member pays for his booking, at the price of an hour that it was booked at. */
export function getPriceOfBooking(item: PricedItem, booking: ModelShares, userCode: Code) {
  // Whoever gets more than he pays has nothing to pay.
  const price = Math.max(0, negative(booking.getBalanceChange(userCode)));
  return writeBookingPrice(item, booking.getLength(), booking.data.costsPer, price);
}

function writeBookingPrice(item: PricedItem, length: number, pricePer: number, price: number) {
  const isDaily = item.isOn('isBooking24h');
  const unit = isDaily ? 'item.form.price.interval.1.label' : 'item.edit.movement.valueBookingPerHour.title.short';
  return {
    durationInHours: length / HOUR,
    durationInUnitFormatted: getNiceTime(new Date(length), new Date(0), 2, false, { shortStyle: true, delimiter: '' }),
    price,
    priceFormatted: formatPrice(item, price, pricePer),
    pricePerFormatted: formatPricePer(isDaily ? 24 * pricePer : pricePer, text(unit)),
  };
}

/** Who receives a part of the price doesn't pay that part. */
function withoutOwnShare(item: PricedItem, price: number, userCode?: Code): number {
  const receivers = item.getConfig('valuePricePerReceiver');
  return receivers?.some((receiver) => sameCode(receiver, userCode)) ? price - price / receivers.length : price;
}

function formatPrice(item: PricedItem, price: number, pricePer: number): string {
  return pricePer === 0 ? '' : writeAmount(price, item.getConfig('valueCurrency'));
}

function formatPricePer(pricePer: number, unit: string): string {
  return pricePer === 0 ? '' : `${writeAmount(pricePer)} ${unit}`;
}
