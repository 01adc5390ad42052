import { now } from '../base/clock.ts';
import { App } from '../core/app.ts';
import { replaceLanguageText } from '../core/texts.ts';
import type { Item } from '../model/item.ts';
import { type MovementData, MovementDetailsModel } from '../model/movement.ts';

/** Where members are hidden from each other, an entry can be corrected for as long. */
const CORRECTION_TIME = 300_000;

/** The trip that a form is opened with: a copy of what is there, or a new one of the user alone. */
export function createEntry(item: Item, data: Partial<MovementData> = {}): MovementDetailsModel {
  const { split = [], splitReceiver = [], costsPer } = data;
  return new MovementDetailsModel({
    userCode: App.config.myUserCode,
    ...data,
    itemCode: item.itemCode,
    split: split.length > 0 ? [...split] : [App.config.myUserCode],
    splitReceiver: splitReceiver.length > 0 ? [...splitReceiver] : item.getMovementCostReceiver(),
    costsPer: Number.isFinite(costsPer) ? costsPer : item.getConfig('valuePricePerDistance', true),
    info: replaceLanguageText(data.info),
  });
}

/** A new trip costs what its item costs now, which can change while the form is open. What is entered keeps its price. */
export function followPrice(entry: MovementDetailsModel, item: Item): void {
  if (!entry.isNew()) return;
  entry.set('splitReceiver', item.getMovementCostReceiver());
  entry.set('costsPer', item.getConfig('valuePricePerDistance', true));
}

/** Whether it is too late to correct the entry. */
export function isLocked({ data }: MovementDetailsModel, item: Item): boolean {
  if (!item.isAnonymized() || !data.movementCode || !data.createTime) return false;
  return now() - data.createTime.getTime() > CORRECTION_TIME;
}

/** How far the item went since its counter was read last: never backwards. */
export function readCounter(value: number, lastReading: number): number {
  return Number(Math.max(0, value - lastReading).toFixed(2));
}
