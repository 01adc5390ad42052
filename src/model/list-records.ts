import type { Code } from '../base/code.ts';
import type { MarkupValue } from '../base/markup.ts';
import {
  booleanField,
  type DataOf,
  DataRecord,
  dateField,
  ownField,
  textField,
  valueField,
  wholeField,
} from '../base/record.ts';
import { parseDate } from '../core/dates.ts';
import { readServerTime } from '../core/server-time.ts';

/** The rows of lists that show something else than an item's own records. */

const countryFields = {
  country_code: textField(),
  country_name: textField(),
  phone_prefix: textField(),
  country_iso_code: textField(),
};

export class ModelCountry extends DataRecord<DataOf<typeof countryFields>> {
  static override readonly fields = countryFields;
}

const chatLineFields = {
  chatCode: textField(),
  userName: textField(),
  fromUserCode: wholeField(),
  online: booleanField(),
  shareCode: textField(),
  text: textField(),
  /** What the line is about, such as a booking. */
  object: ownField(parseObject),
  createTime: dateField(readServerTime),
  displayTime: dateField(readServerTime),
};

/** What a line of a chat knows beside that. */
interface ChatLineExtras {
  fromUserName?: string;
  /** "error" when it didn't arrive, another value while it is on its way. */
  temporary?: string;
  messageRead?: unknown;
  /** The texts of several messages in one bubble, and their codes; oldest first. */
  compressText?: string[];
  compressCodes?: string[];
}

/** A line of a chat. */
export class UserChatModel extends DataRecord<DataOf<typeof chatLineFields> & ChatLineExtras> {
  static override readonly fields = chatLineFields;
}

/** Older lines hold a text that is no JSON; it stays as it is. */
function parseObject(value: unknown): unknown {
  if (typeof value !== 'string' || value === '') return value;
  try {
    return JSON.parse(value);
  } catch {
    return value;
  }
}

/** A button that shows when a row is swiped. */
export interface SwipeButton {
  /** What the list reports when it is tapped. */
  name: string;
  text: string;
  /** Address of a picture that is drawn in the colour of the text. */
  icon?: string;
  style?: { background: string };
  cls?: string;
}

/** What a row is sorted and grouped by, where its screen puts that in. */
export interface RowOrder {
  sorter?: string;
  sorter2?: string;
  group?: { id?: string; code?: Code };
}

const messagesListFields = {
  picture: valueField<unknown>(),
  subPicture: valueField<unknown>(),
  name: textField(),
  itemCode: textField(),
  toUserCode: textField(),
  messages: valueField<unknown>(),
  createTime: dateField(parseDate),
  displayTime: dateField(parseDate),
  lastMessageText: textField(),
  lastMessageObject: textField(),
  lastMessageUserName: textField(),
};

/** A row of the conversation list, or of the item list. */
export class MessagesListModel extends DataRecord<DataOf<typeof messagesListFields> & RowOrder> {
  static override readonly fields = messagesListFields;
}

const searchedUserFields = {
  userCode: textField(),
  name: textField(),
  picture: textField(),
  location: valueField<unknown>(),
  results: valueField<unknown>(),
};

/** A person whom the service found. */
export class ModelSearchedUsers extends DataRecord<DataOf<typeof searchedUserFields> & { info?: string }> {
  static override readonly fields = searchedUserFields;
}

const personFields = { userCode: textField(), name: textField(), picture: textField(), sorter: textField() };

/** What a row of people knows beside that. */
export interface PersonRow {
  userGroupCode?: string;
  itemCode?: Code;
  /** Address of the picture; groups have none. */
  image?: string;
  info?: MarkupValue;
  /** The heading that the row stands under; `sorter` orders the headings. */
  group?: string;
  /** Orders the rows below a heading. */
  sortName?: string | number;
  /** What a search looks into, when that isn't the name. */
  filterValues?: string;
  /** How far away the item is. */
  distance?: string;
  /** The row has a box and can be marked. */
  selectable?: boolean;
  /** The row leads on. */
  clickable?: boolean;
  /** Wants to join, and nobody has answered yet. */
  hasAsked?: boolean;
  /** A contact of the device without an account: his address stands for the code. */
  isNonAppUser?: boolean;
  /** The service has found the person. */
  isServerSearchResult?: boolean;
  /** A button at the right end: what the list reports, and its text. */
  button?: { id: string; name: string };
  swipeConfig?: SwipeButton[];
}

/** A person in a list, or a group of people, or an item that people are invited to. */
export class ServerUserModel extends DataRecord<DataOf<typeof personFields> & PersonRow> {
  static override readonly fields = personFields;
}

/** A row that its screen fills as it likes. */
export class ModelGeneric<D extends object = Record<string, unknown>> extends DataRecord<
  DataOf<typeof personFields> & D
> {
  static override readonly fields = personFields;
}

const contactFields = {
  name: textField(),
  serverName: textField(),
  givenName: textField(),
  middleName: textField(),
  familyName: textField(),
  sortAndGroupBy: textField(),
  phoneNumbers: valueField<unknown>(),
  emails: valueField<unknown>(),
  userCode: textField(),
  picture: textField(),
};

/** An address in the contacts of the device. */
export class ModelContacts extends DataRecord<DataOf<typeof contactFields> & { id?: number; email?: string }> {
  static override readonly fields = contactFields;
}
