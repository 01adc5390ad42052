import { expect } from 'vitest';
import type { TestUser } from './client.ts';

/** Everything that an item can do is switched on. */
const ALL_FEATURES = {
  hasBookings: 1,
  hasBookingsRepeat: 1,
  hasLocation: 1,
  hasMovement: 1,
  hasCosts: 1,
  hasNotes: 1,
  hasPricePer: 1,
  valuePricePerHour: 2,
  valuePricePerDistance: 0.5,
  valueCurrency: 43,
};

/** What the form of an item sends: always all settings. A new item has no code. */
export function itemForm(owner: TestUser, itemCode = -1, settings: object = {}): Record<string, unknown> {
  const known = owner.tree.items.get(itemCode)?.entry.config ?? [];
  const config = { ...ALL_FEATURES, ...Object.fromEntries(known.map(({ name, value }) => [name, value])), ...settings };
  const texts = { itemName: 'Van', itemInfo: 'Blue' };
  return { action: 'insert', data: 'itemEntry', itemCode, ...texts, config: JSON.stringify(config) };
}

/** A new item with members who have accepted the invitation. */
export async function shareItem(owner: TestUser, members: TestUser[], settings: object = {}): Promise<number> {
  const saved = await owner.ask('itemData', itemForm(owner, -1, settings));
  expect(saved).toMatchObject({ success: true });
  const itemCode = Number(saved.itemCode);
  for (const member of members) {
    await invite(owner, itemCode, member);
    expect(await member.ask('itemUserData', { action: 'accept', itemCode })).toMatchObject({ success: true });
  }
  await owner.ask('treeData');
  return itemCode;
}

export async function invite(owner: TestUser, itemCode: number, { email }: TestUser): Promise<void> {
  const users = JSON.stringify([{ name: email, id: email }]);
  expect(await owner.ask('itemUserData', { action: 'add', itemCode, users })).toMatchObject({ success: true });
}

const HOUR = 60 * 60 * 1000;
/** The same for the whole test, also when the hour changes meanwhile. */
const START = Math.floor(Date.now() / HOUR);

/** A time as forms write it, on a clock that shows UTC: some hours from the full hour in which the test began. */
export function hoursFromNow(hours: number): string {
  return new Date((START + hours) * HOUR).toISOString().slice(0, 16).replace('T', ' ');
}

export const timezone = JSON.stringify({ name: 'UTC', offset: 0 });

/** The parameters of a request about bookings of one item. */
export function booking(action: string, itemCode: number, entry: object): Record<string, unknown> {
  const data = { [itemCode]: [{ shareCode: -1, interval: 0, interval_end: null, info: '', bookingType: 0, ...entry }] };
  return { action, itemCode, timezone, data: JSON.stringify(data) };
}

export function cost(action: string, itemCode: number, entry: object = {}): Record<string, unknown> {
  const valuta = `${hoursFromNow(-1)}:00`;
  return {
    action,
    itemCode,
    timezone,
    valuta,
    value: 90,
    costType: 1,
    info: 'Diesel',
    split: 'null',
    pics: '[]',
    ...entry,
  };
}
