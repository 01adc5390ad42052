import type { Code } from '../base/code.ts';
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
import { parseDate } from '../core/dates.ts';
import { findUser, sameCodes } from './people.ts';
import { balanceChangeOf } from './split-explanation.ts';
import { splitUsage, type UsageExplanation } from './usage-split.ts';

/** Not a trip: here a balance period ends and the next begins. */
export const MOVEMENT_BALANCE_RECORD = 99;

const timeField = () => dateField((value) => parseDate(value as Date | string | undefined));

const movementFields = {
  itemCode: wholeField(),
  movementCode: wholeField(),
  movementType: wholeField(),
  /** Who logged it. */
  userCode: wholeField(),
  /** Who shares it and its cost. */
  split: listField<Code>(),
  /** Who gets the money. */
  splitReceiver: listField<Code>(),
  hasTrack: booleanField(),
  /** In the item's unit. */
  distance: numberField(),
  /** Price of a unit. */
  costsPer: numberField(),
  info: textField(),
  splitExplaination: valueField<UsageExplanation | undefined>(),
  createTime: timeField(),
  modifyTime: timeField(),
  sorter: textField(),
};

export type MovementData = DataOf<typeof movementFields>;

const SPLIT_FIELDS = ['distance', 'split', 'splitReceiver', 'costsPer'];

/** A trip with an item, or hours of its motor. */
export class MovementDetailsModel extends DataRecord<MovementData> {
  static override readonly fields = movementFields;

  protected override initRecord(): void {
    this.setSplitExplaination();
  }

  protected override afterFieldSet(name: string): void {
    if (SPLIT_FIELDS.includes(name)) this.setSplitExplaination();
  }

  isNew(): boolean {
    return this.data.movementCode === 0;
  }

  getUser() {
    return findUser(this.data.userCode);
  }

  getUserName(): string | undefined {
    return this.getUser()?.name;
  }

  /** Whether both count as the same entry in a form. */
  equal(other: MovementDetailsModel): boolean {
    return this.getDifferences(other).length === 0;
  }

  /** What a form changes. */
  getDifferences({ data: other }: MovementDetailsModel): string[] {
    const { data } = this;
    const changed: string[] = (['distance', 'info'] as const).filter((name) => data[name] !== other[name]);
    return sameCodes(data.split, other.split) ? changed : [...changed, 'split'];
  }

  /** Splits what the trip costs; nothing changes while distance or price is no number. */
  setSplitExplaination(): UsageExplanation | undefined {
    const { data } = this;
    const total = data.distance * data.costsPer;
    if (Number.isNaN(total)) return undefined;
    data.splitExplaination = splitUsage(total, data.split, data.splitReceiver, 'receipt');
    return data.splitExplaination;
  }

  getBalanceChange(userCode: Code): number {
    return balanceChangeOf(this.data.splitExplaination, userCode);
  }
}

const rowFields = { userCode: textField(), total: numberField() };

/** A row of the list of movements by person. */
export class MovementModel extends DataRecord<DataOf<typeof rowFields>> {
  static override readonly fields = rowFields;
}
