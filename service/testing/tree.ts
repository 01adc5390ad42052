/*
 * Plays the client's part in tests by keeping a local copy of what sync answers tell. `apply`
 * hands each entry to the part it concerns: items and conversations merge what is new into what
 * they have, while configuration, groups and checklists are replaced. `syncTime` and `messageKey`
 * remember how far the copy reaches, for the next request. `toPlain` then turns two such copies,
 * one grown step by step and one loaded afresh, into data that can be compared.
 */
import type {
  ActiveTracking,
  ChatMessage,
  Conversation,
  ItemEntry,
  MemberEntry,
  SyncEnvelope,
  SyncObject,
  UserConfig,
  UserEntry,
} from '../../src/core/protocol.ts';

/** What a client knows, as plain data: it grows with every answer, by the rules that clients go by. */
export class TestTree {
  syncTime = 0;
  messageKey = 0;
  config?: UserConfig;
  checklists: SyncObject<5>['checklists'] = {};
  userGroups: SyncObject<2>['userGroups'] = {};
  readonly users = new Map<number, UserEntry>();
  readonly items = new Map<number, TestItem>();
  readonly conversations = new Map<string, TestConversation>();

  apply({ force, data }: SyncEnvelope): void {
    // The plain fields need no clearing here, since entries replace them as a whole.
    if (force) for (const map of [this.users, this.items, this.conversations]) map.clear();
    // The order of the entries matters: messages need the user code from the configuration to
    // count badges, and entry 13 throws if its item isn't known yet.
    for (const { code, object } of data) {
      if (code === 99 && 'sy_ts' in object) this.syncTime = object.sy_ts;
      else if (code === 0) this.config = object;
      else if (code === 1) this.applyItems(object);
      else if (code === 2) this.applyUsers(object);
      else if (code === 3) this.applyMessages(object);
      else if (code === 4) this.applyReading(object);
      else if (code === 5) this.checklists = object.checklists;
      else if (code === 13) this.items.get(Number(object.itemCode))!.entry.settings = object.settings;
    }
  }

  /** For comparing clients: without what only tells of a change, and of conversations what every client has. */
  toPlain(): Record<'items' | 'users' | 'conversations', Record<string, unknown>> {
    const { config, users, userGroups, checklists, items, conversations } = this;
    const plain = {
      config,
      users: toRecord(users),
      userGroups,
      checklists,
      items: toRecord(items, (item) => item.toPlain(Number(config?.userCode))),
      conversations: toRecord(conversations, ({ badges, hasMore, messages }) => {
        // Chat codes in descending order put the newest first. Only ten are compared, so a client
        // that has gathered 14 equals one that has just loaded 10 and been told that there are
        // more.
        const codes = [...messages.keys()].sort((first, second) => second - first);
        return {
          badges,
          hasMore: hasMore || codes.length > 10,
          messages: codes.slice(0, 10).map((code) => messages.get(code)),
        };
      }),
    };
    // Drops each key that ends in "Dirty", at any depth, and with the round trip through JSON also
    // fields that are undefined.
    return JSON.parse(JSON.stringify(plain, (key, value) => (key.endsWith('Dirty') ? undefined : value)));
  }

  private applyItems({ modifiedObjects, deletedObjects }: SyncObject<1>): void {
    for (const entry of modifiedObjects) {
      const itemCode = Number(entry.itemCode);
      const known = this.items.get(itemCode);
      // Removed and invited anew, he is no member any more.
      const isKept = known && !(isMember(known.entry) && !isMember(entry));
      // The conversation goes whenever the item starts anew. If only the anonymity has changed, it
      // stays but its messages are dropped, as they were received under the other setting.
      if (!isKept) this.conversations.delete(`${itemCode}||1`);
      else if (isAnonymized(known.entry) !== isAnonymized(entry)) this.conversations.get(`${itemCode}||1`)?.forget();
      // A known item has to be reused, because lists that haven't changed are not sent again. A
      // new one makes sure that nothing from an earlier membership remains.
      const item = isKept ? known : new TestItem();
      item.apply(entry);
      this.items.set(itemCode, item);
    }
    for (const { itemCode } of deletedObjects) {
      this.items.delete(Number(itemCode));
      this.conversations.delete(`${itemCode}||1`);
    }
  }

  private applyUsers({ modifiedObjects, userGroups }: SyncObject<2>): void {
    for (const user of modifiedObjects) this.users.set(Number(user.userCode), user);
    this.userGroups = userGroups;
  }

  private applyMessages({ newMessages, tempKey, key, oldMessages }: SyncObject<3>): void {
    // Without messages the key is ignored, unless a `tempKey` confirms one that this client has
    // sent.
    if (Object.keys(newMessages).length === 0 && !tempKey) return;
    for (const [name, conversation] of Object.entries(newMessages)) {
      const known = this.conversations.get(name);
      if (known) known.add(conversation, oldMessages === true, Number(this.config?.userCode));
      else this.conversations.set(name, new TestConversation(conversation));
    }
    this.messageKey = key;
  }

  private applyReading(chatCodes: number[]): void {
    for (const { messages } of this.conversations.values()) {
      // The codes come without the name of their conversation, so each conversation is searched.
      // Badges stay as they are.
      for (const code of chatCodes) {
        const message = messages.get(code);
        if (message) message.messageRead = 1;
      }
    }
  }
}

function isMember({ invitation_accepted, request_accepted }: ItemEntry): boolean {
  return invitation_accepted && request_accepted;
}

/** The others are hidden from this member. */
function isAnonymized({ admin, config }: ItemEntry): boolean {
  // The value may come as a number or as text, hence `Number`.
  return admin === 0 && config.some(({ name, value }) => name === 'isAnonymized' && Number(value) === 1);
}

/** An item with its lists: a node that isn't dirty brings nothing. */
export class TestItem {
  /**
   * Unset until the first `apply`, which must come before any reading.
   */
  entry!: ItemEntry;
  readonly members = new Map<number, MemberEntry>();
  shares: unknown;
  costs: unknown;
  notes: unknown;
  location: unknown;
  movements: unknown;
  trip?: ActiveTracking | null;

  toPlain(myCode: number): object {
    const { members, trip, entry, ...lists } = this;
    // Takes the raw nodes out of the entry, since they only show what the last answer happened to
    // bring; the lists gathered in this object stand in for them.
    const { users: _, shares, costs, notes, location, ...fields } = entry;
    // Whoever records a trip knows by himself how far he is.
    const isOwn = trip?.userCode === myCode;
    return { ...fields, ...lists, members: toRecord(members), trip: isOwn ? trip.movementCode : trip };
  }

  apply(entry: ItemEntry): void {
    this.entry = entry;
    for (const member of entry.users.modifiedObjects) this.members.set(Number(member.userCode), member);
    for (const { userCode } of entry.users.deletedObjects) this.members.delete(Number(userCode));
    const { shares, costs, notes, location } = entry;
    const movement = location?.objectMovement;
    // A node that is absent or not dirty leaves the earlier list in place, here and below.
    if (shares?.objectDirty) this.shares = shares.object;
    if (costs?.objectDirty) this.costs = [costs.objectCosts, costs.objectInterval];
    if (notes.objectDirty) this.notes = notes.objectNotes;
    if (location?.objectDirty) this.location = [location.object, location.objectHist];
    if (movement?.objectDirty) this.movements = movement.object;
    // The trip can change without the list of movements, so either flag counts. A null ends the
    // trip.
    if (movement?.objectDirty || movement?.objectTrackingDirty) this.trip = movement.activeTracking;
  }
}

export class TestConversation {
  badges: number;
  hasMore: boolean;
  readonly messages: Map<number, ChatMessage>;

  constructor({ badges, hasMore, messages }: Conversation) {
    this.badges = badges;
    this.hasMore = hasMore;
    this.messages = new Map(messages.map((message) => [message.chatCode, message]));
  }

  forget(): void {
    this.messages.clear();
    // The messages have to be asked for again, so there is more to load, whatever was known
    // before.
    this.hasMore = true;
  }

  add({ badges, hasMore, messages }: Conversation, isOld: boolean, myCode: number): void {
    // Must be worked out before the next line stores the messages, or none would count as new.
    const added = messages.filter(({ chatCode }) => !this.messages.has(chatCode));
    for (const message of messages) this.messages.set(message.chatCode, message);
    // Older messages only tell whether still older ones exist; they never count as unread.
    if (isOld) {
      this.hasMore = hasMore;
      return;
    }
    const received = added.filter(({ fromUserCode }) => fromUserCode !== myCode).length;
    // Some may have been read on another device.
    if (added.length > 0 || messages.length === 0) this.badges = Math.min(this.badges + received, badges);
  }
}

function toRecord<Value>(
  map: ReadonlyMap<number | string, Value>,
  toPlain: (value: Value) => unknown = (value) => value,
): Record<string, unknown> {
  // JSON would write a Map as an empty object. Whole-number keys are also put in ascending order,
  // so it doesn't matter in which order the entries arrived.
  return Object.fromEntries([...map].map(([key, value]) => [key, toPlain(value)]));
}
