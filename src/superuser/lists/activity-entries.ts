import { type DataOf, DataRecord, dateField, textField } from '../../base/record.ts';
import { getNiceTime, parseDate } from '../../core/dates.ts';
import type { ActivityEntryRow } from '../../core/protocol.ts';
import type { SwipeButton } from '../../model/list-records.ts';
import { nameError, PAGE, readPage } from '../reported-events.ts';
import { ActivityStore } from './activity-store.ts';

const fields = {
  IP: textField(),
  TEXT: textField(),
  CLIENT_VERSION: textField(),
  DEVICE: textField(),
  CREATE_TIME: dateField(parseDate),
};

interface Extras extends Omit<ActivityEntryRow, keyof typeof fields> {
  /** What happened exactly, where the text only says of which kind it was. */
  INFO: string;
  /** How long after it the next one followed. */
  TIME_BETWEEN: string;
  swipeConfig?: SwipeButton[];
}

/** Something that somebody has done, or an error. */
export class ModelUserActivityDetails extends DataRecord<DataOf<typeof fields> & Extras> {
  static override readonly fields = fields;
}

/** What was done, the newest first. With each page it is told anew how long ago the first entry was. */
export class EntriesStore extends ActivityStore<ModelUserActivityDetails> {
  override model = ModelUserActivityDetails;
  override mode = 'userActivityDetails' as const;
  /** What a screen adds to an entry. */
  addDetails: (row: ActivityEntryRow) => Pick<Extras, 'swipeConfig'> = () => ({});
  /** All that has come since the last search. */
  private entries: (ActivityEntryRow & Pick<Extras, 'INFO'>)[] = [];

  override loadFirstPage(rows: object[], hasMore: boolean): void {
    this.entries = [];
    super.loadFirstPage(rows, hasMore);
  }

  protected override addRows(rows: object[]): void {
    this.loadRecords(this.prepare(rows));
  }

  override prepare = (rows: object[]): object[] => {
    this.entries.push(...(rows as ActivityEntryRow[]).map((row) => ({ ...describe(row), ...this.addDetails(row) })));
    return this.entries.map((entry, index) => ({
      ...entry,
      TIME_BETWEEN: getNiceTime(parseDate(entry.CREATE_TIME), parseDate(this.entries[index - 1]?.CREATE_TIME), 2),
    }));
  };
}

function describe(row: ActivityEntryRow): ActivityEntryRow & Pick<Extras, 'INFO'> {
  const { TYPE, TEXT } = row;
  if (TYPE === PAGE) return { ...row, TEXT: readPage(TEXT), INFO: '' };
  return { ...row, TEXT: nameError(TYPE) ?? TEXT, INFO: TEXT };
}
