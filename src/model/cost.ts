import { now, today } from '../base/clock.ts';
import { type Code, sameCode } from '../base/code.ts';
import {
  booleanField,
  type DataOf,
  DataRecord,
  dateField,
  listField,
  numberField,
  textField,
  valueField,
  wholeField,
} from '../base/record.ts';
import { parseDate, sameDay, startOfDay } from '../core/dates.ts';
import { getMonthInterval } from '../core/numbers.ts';
import type { CostInterval } from '../core/protocol.ts';
import { explainCost, GROUP_EXPENSE, shareByUsage, shareEqually, type UsageSums } from './cost-split.ts';
import { findUser, sameCodes } from './people.ts';
import { balanceChangeOf, type SplitExplanation } from './split-explanation.ts';

/** Kinds of cost entries beside the group expense. */
export const PAY_OFF = 2;
/** What a trip or a booking costs; the item makes these entries. */
export const MOVEMENT_COST = 10;
export const BOOKING_COST = 11;
/** Not a cost: here a balance period ends and the next begins. */
export const COST_BALANCE_RECORD = 99;

const timeField = () => dateField((value) => parseDate(value as Date | string | undefined));

/** A change of an attached picture that isn't saved yet has the status "new" or "deleted". */
export interface CostPicture {
  status?: string;
}

const costFields = {
  /** 0: new; -1: new and saved without a connection. */
  costsCode: wholeField(),
  /** The code of a recurring cost. What it has brought about so far are entries of their own. */
  costsIntervalCode: wholeField(),
  /** Who paid. */
  userCode: wholeField(),
  /** The entry of the payer whose counterpart this is. */
  parentCostsCode: wholeField(),
  toUserCode: wholeField(),
  /** Who shares the cost; of a payment the receiver. */
  split: listField<Code>(),
  /** The day of the expense, or the first one of a recurring cost. */
  valuta: timeField(),
  value: numberField(),
  savings: booleanField(),
  movements: booleanField(),
  bookings: booleanField(),
  /** 0, or how often it recurs: 1 monthly, 2 quarterly, 3 half-yearly, 4 yearly. */
  interval: wholeField(),
  info: textField(),
  sorter: textField(),
  costType: wholeField(),
  splitExplaination: valueField<SplitExplanation | undefined>(),
  pictures: listField<CostPicture>(),
  modifyTime: timeField(),
  createTime: timeField(),
};

/** Where an expense stands among those of its item: payments after what is shared, and what is repeated last. */
export function writeCostSorter(itemCode: Code, valuta: string, costType: number, isRepeated: boolean): string {
  const kind = isRepeated ? 30 : costType === GROUP_EXPENSE ? 10 : 20;
  return `${kind}_${itemCode}_${valuta}`;
}

/** What a form says of a cost, and the names by which it tells the service what its user has changed. */
export const COST_FIELDS = [
  'costType',
  'split',
  'value',
  'info',
  'savings',
  'movements',
  'bookings',
  'interval',
  'valuta',
] as const satisfies (keyof typeof costFields & keyof CostInterval)[];

const KIND = ['split', 'costType'];

/** Names of fields that have changed. Who shares a cost and what kind it is are changed together. */
export function withKind(names: readonly unknown[]): readonly unknown[] {
  return names.some((name) => KIND.includes(String(name))) ? [...names, ...KIND] : names;
}

export type CostData = DataOf<typeof costFields> & {
  itemCode?: Code;
  /** What the form wants done with the entry. */
  action?: string;
  /** Waits for a connection. */
  offlineId?: Code;
  /** Under the same one the service carries out a form only once. */
  insertId?: string;
  /** Whoever is a member when it arrives shares it. */
  isForAll?: boolean;
  /** What a cost made by the item comes from, and who gets it. */
  movementCode?: Code;
  bookingCode?: Code;
  splitReceiver?: Code[];
};

/** A cost of an item: an expense, a payment between members, a recurring cost. */
export class CostsDetailsModel extends DataRecord<CostData> {
  static override readonly fields = costFields;

  /** The store explains its entries itself, and so does the item; those that wait for a connection have neither. */
  protected override initRecord(): void {
    if (this.data.offlineId && !this.isCostsPer()) this.setCostsExpaination();
  }

  isNew(): boolean {
    return this.data.costsIntervalCode === 0 && this.data.costsCode === 0;
  }

  isFutureCost(): boolean {
    return Number(this.data.valuta) > now();
  }

  isInterval(): boolean {
    return this.data.interval !== 0;
  }

  isGroupExpense(): boolean {
    return this.data.costType === GROUP_EXPENSE;
  }

  isCostsPer(): boolean {
    return this.data.costType === MOVEMENT_COST || this.data.costType === BOOKING_COST;
  }

  /** When a recurring cost is due next, today included. */
  getNextExecution(): Date {
    return getMonthInterval(this.data.valuta as Date, this.data.interval, startOfDay(today()));
  }

  getUserName(): string | undefined {
    return findUser(this.data.userCode)?.name;
  }

  /** Whether both count as the same entry in a form. */
  equal(other: CostsDetailsModel): boolean {
    const isChanged = ({ status }: CostPicture): boolean => status === 'new' || status === 'deleted';
    return this.getDifferences(other).length === 0 && !this.data.pictures.some(isChanged);
  }

  /** What a form changes, but for the pictures. The time of day doesn't matter. */
  getDifferences({ data: other }: CostsDetailsModel): string[] {
    const { data } = this;
    return COST_FIELDS.filter((name) => {
      if (name === 'valuta') return !isSameDay(data.valuta, other.valuta);
      if (name === 'split') return data.toUserCode !== other.toUserCode || !sameCodes(data.split, other.split);
      return data[name] !== other[name];
    });
  }

  /** Explains the entry as the store will after it was saved. Without an item everybody's share is the same. */
  setCostsExpaination(item?: UsageSums): void {
    this.data.splitExplaination = explainCost(this.data, item ? shareByUsage(item) : shareEqually);
  }

  getSplitFromSplitExplaination(): string[] {
    return Object.keys(this.data.splitExplaination?.split ?? {});
  }

  getSplittedValue(userCode: Code): number {
    return this.data.splitExplaination?.split[userCode]?.splittedValue ?? 0;
  }

  getRealCostsValue(userCode: Code): number {
    return this.data.splitExplaination?.split[userCode]?.realCosts ?? 0;
  }

  getSavings(userCode: Code): number {
    return this.data.splitExplaination?.split[userCode]?.savings ?? 0;
  }

  getBalanceChange(userCode: Code): number {
    return balanceChangeOf(this.data.splitExplaination, userCode);
  }

  getFullCostsValue(userCode: Code): number {
    return this.data.split.some((member) => sameCode(member, userCode)) ? this.data.value : 0;
  }
}

function isSameDay(first: Date | undefined, second: Date | undefined): boolean {
  return first && second ? sameDay(first, second) : first === second;
}
