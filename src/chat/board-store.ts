import { today } from '../base/clock.ts';
import { Store } from '../base/store.ts';
import { beginLine, getSimpleTime } from '../core/dates.ts';
import { UserChatModel } from '../model/list-records.ts';
import { type ChatCode, isOlder } from '../model/message.ts';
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

  /** Two people may have written at the same time, and each has seen his own message first. */
  isInOrder(): boolean {
    const codes = this.records.flatMap(codesOf).filter(Boolean);
    return codes.every((code, index) => index === 0 || !isOlder(code, codes[index - 1] as string));
  }

  /** The row that shows a message, alone or with others. */
  findRow(chatCode: ChatCode): UserChatModel | undefined {
    return this.records.find((record) => codesOf(record).includes(String(chatCode)));
  }
}
