import { today } from '../base/clock.ts';
import { type Code, sameCode } from '../base/code.ts';
import type { CurrencyExchange } from '../components/currency-field.ts';
import { App } from '../core/app.ts';
import { createInsertId } from '../core/helpers.ts';
import { replaceLanguageText } from '../core/texts.ts';
import { type CostData, CostsDetailsModel, PAY_OFF } from '../model/cost.ts';
import { GROUP_EXPENSE } from '../model/cost-split.ts';
import type { Item } from '../model/item.ts';

/** What the device remembers of the last entry of an item. */
export interface LastEntry {
  movements?: boolean;
  bookings?: boolean;
  currency?: CurrencyExchange;
}

/** The entry that a form is opened with: a copy of what is there, or a new one for all members. */
export function createEntry(item: Item, data: Partial<CostData> | undefined, last: LastEntry): CostsDetailsModel {
  return new CostsDetailsModel({
    userCode: App.config.myUserCode,
    costType: GROUP_EXPENSE,
    valuta: today(),
    movements: last.movements && isSharedBy(item, 'movements'),
    bookings: last.bookings && isSharedBy(item, 'bookings'),
    insertId: createInsertId(),
    ...data,
    split: [...(data?.split ?? item.getUserCodes(false, true))],
    info: replaceLanguageText(data?.info),
    pictures: [...(data?.pictures ?? [])],
    itemCode: item.itemCode,
  });
}

const SETTINGS = {
  movements: ['hasMovement', 'hasMovementCosts'],
  bookings: ['hasBookings', 'hasBookingCosts'],
} as const;

/** Whether an item's costs can be shared by how far everybody went, or by what everybody has booked. */
export function isSharedBy(item: Item, use: keyof typeof SETTINGS): boolean {
  return SETTINGS[use].every((name) => item.isOn(name, true));
}

/** Money for exactly one other person is a payment to him; everything else is shared. */
export function setReceivers({ data }: CostsDetailsModel, userCodes: readonly Code[]): void {
  const [only] = userCodes;
  const isPayOff = userCodes.length === 1 && !sameCode(only, App.config.myUserCode);
  data.split = [...userCodes];
  data.costType = isPayOff ? PAY_OFF : GROUP_EXPENSE;
}

export function roundToCents(value: number): number {
  return Number(value.toFixed(2));
}
