import { today } from '../base/clock.ts';
import { Store } from '../base/store.ts';
import { beginLine, getSimpleTime } from '../core/dates.ts';
import { UserChatModel } from '../model/list-records.ts';
import type { ChatCode } from '../model/message.ts';
import { codesOf } from './board-rows.ts';

/** The rows of a conversation, day by day. */
export class BoardStore extends Store<UserChatModel> {
  override model = UserChatModel;
  private day = today().getDate();

  /** Since it was asked last, midnight has passed. */
  isOtherDay(): boolean {
    const { day } = this;
    this.day = today().getDate();
    return this.day !== day;
  }

  override getGroupString({ data }: UserChatModel): string {
    return beginLine(getSimpleTime(data.createTime ?? new Date(0), { time: false, week: true, writtenMonth: true }));
  }

  /** The row that shows a message, alone or with others. */
  findRow(chatCode: ChatCode): UserChatModel | undefined {
    return this.records.find((record) => codesOf(record).includes(String(chatCode)));
  }
}
