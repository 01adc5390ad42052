import type { Code } from '../base/code.ts';
import type { ChatCode } from './message.ts';
import { getConversationKey, Messages } from './messages.ts';

export interface Correspondent {
  userCode?: Code;
  name?: string;
  picture?: string | null;
}

/** All conversations that the client knows. */
export class MessagesList {
  messages: Record<string, Messages> = {};
  /** What the service has sent up to now. */
  private key?: number;
  /** Unread ones by item; "0" for those between two people. */
  private totals?: Map<string, number>;

  getMessages(itemCode?: Code | null, toUserCode?: Code | null): Messages | undefined {
    return this.messages[getConversationKey(itemCode, toUserCode)];
  }

  /** The one between the user and somebody else, which may still be empty. */
  getDirectChat({ userCode, name, picture }: Correspondent): Messages {
    const known = this.getMessages(0, userCode);
    return known ?? new Messages({ itemCode: 0, toUserCode: userCode, toUserName: name, toUserPicture: picture });
  }

  addMessages(conversation: Messages): void {
    this.messages[getConversationKey(conversation.itemCode, conversation.toUserCode)] = conversation;
    this.forgetTotals();
  }

  removeMessages(itemCode?: Code | null, toUserCode?: Code | null): void {
    delete this.messages[getConversationKey(itemCode, toUserCode)];
    this.forgetTotals();
  }

  /** Those in which something was written. */
  getMessagesList(): Record<string, Messages> {
    return Object.fromEntries(Object.entries(this.messages).filter(([, conversation]) => !conversation.temporary));
  }

  setRead(chatCodes: readonly ChatCode[]): void {
    for (const conversation of Object.values(this.messages)) conversation.setRead(chatCodes);
  }

  /**
   * Unread messages: of an item, with `true` of all items, without an item of everybody, or with `directOnly` of the
   * chats between two people.
   */
  getTotalBadges(item?: Code | boolean | null, directOnly = false): number {
    this.totals ??= this.sumBadges();
    const direct = this.totals.get('0') ?? 0;
    if (item && item !== true) return this.totals.get(String(item)) ?? 0;
    if (!item && directOnly) return direct;
    const all = [...this.totals.values()].reduce((sum, badges) => sum + badges, 0);
    return item === true ? all - direct : all;
  }

  private sumBadges(): Map<string, number> {
    const totals = new Map<string, number>();
    for (const conversation of Object.values(this.messages)) {
      const key = conversation.isDirectChat() ? '0' : String(conversation.itemCode);
      totals.set(key, (totals.get(key) ?? 0) + conversation.badges);
    }
    return totals;
  }

  /** A conversation's count has changed. */
  forgetTotals(): void {
    this.totals = undefined;
  }

  setKey(key: number): void {
    this.key = key;
  }

  getKey(): number | undefined {
    return this.key;
  }
}
