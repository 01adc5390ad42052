/**
 * What client and service say to each other. Both compile against this file.
 * The names are those on the wire, misspelt ones included.
 */

/** Users, items and records have codes: numbers, or their digits as a text. Compare them by value. */
export type WireCode = number | string;

/** Switches travel as 0 and 1. */
export type Flag = 0 | 1;

/** "2024-03-15 12:30:00 UTC" */
export type UtcTime = string;

/** "2024-03-15 12:30 UTC TZEurope/Berlin": a moment, and the zone it was entered in. */
export type ZonedTime = string;

/** "2024-03-15 12:30:00" without a zone, on the clock of `serverTime` of the application's configuration. */
export type ServerTime = string;

// ------------------------------------------------------------------------------------- numbers with a meaning

/** The item is locked, or only its administrators may do this: why something was refused. */
export const LOCKED = 1;
export const FOR_ADMINISTRATORS = 2;

/** In place of somebody's code: everybody who shares the item. */
export const EVERYBODY = 1;

/** The item that new accounts find in their list. */
export const SAMPLE_ITEM_CODE = 216;

/** What the distances of an item are measured in. */
export const KILOMETRES = 0;
export const MILES = 1;
export const MOTOR_HOURS = 2;

/** Whether others may know where a trip goes that is being recorded. */
export const SHOWN_TRIP = 10;
export const HIDDEN_TRIP = 11;

/** How much of a series is deleted, from one of its times on. It is changed with all that follow only. */
export const AND_LATER = 1;
export const ONLY_THIS = 2;
export const CHANGE_AND_LATER = 11;

/** What a super user decides about an item that strangers shall find, and does with a link. */
export const APPROVE = 1;
export const DECLINE = 2;
export const MAKE_PRIVATE = 3;
export const DELETE_LINK = 1;
export const RESET_LINK = 2;

// ---------------------------------------------------------------------------------------------- the answer

/** Every answer of the service. The fields of a single path stand beside these. */
export interface Answer {
  success: boolean;
  /** Only "this log-in is not accepted"; an ordinary answer has none. */
  code?: 0;
  /** Hints, shown one after another; not for background requests. */
  serverMessages?: InstructionMessage[];
  /** Boxes that wait for an answer, shown after the request's callback. */
  message?: ServerMessage[];
  /** What changed since the `sy_ts` of the request. Applied when `success` is false, too. */
  sync?: SyncEnvelope;
  /** A full-screen promotion, shown before the request's callback. */
  adObject?: PromotionObject;
  error?: { errorCode: typeof LOCKED | typeof FOR_ADMINISTRATORS };
  /** A path's own result, such as that of a search. */
  object?: unknown;
  /** Made by the client when the answer could not be read; never sent. */
  responseInvalid?: boolean;
}

/** A hint or an alert. Title and text are markup: a name in them is escaped. */
export interface InstructionMessage {
  title: { text: string; ui?: 'confirm' | 'decline' };
  text: string;
  /** `weblink` is an address to open. */
  buttonConfig?: { text: string; ui?: string; weblink?: string }[];
}

/** A message box. Title and text are markup. */
export interface ServerMessage {
  title: string;
  msg: string;
  config?: {
    /** 1: announces a new version of the client. */
    msgType?: number;
    /** `text` is a key of the text table. */
    buttons?: { text: string; itemId?: string; ui?: string }[];
    /** Where the user's answer is reported. */
    returnCall?: { address: string; key: string };
  };
}

/** 1: somebody's promotion, with a picture, a text and a button. 2: an item that others may join. */
export type PromotionType = 1 | 2;

export interface PromotionObject {
  adCode: WireCode;
  /** Of this showing. Both codes go back with what becomes of it. */
  adShowCode: WireCode;
  typeCode: PromotionType;
  itemCode?: WireCode;
  /** File name of the picture. */
  reference: string;
  link: PromotionLink;
}

/** How a promotion looks, and what a tap on it does. */
export interface PromotionLink {
  /** Styles of the whole, as in a style sheet. */
  style?: string;
  /** Changes the promotion on the device before it is shown. */
  plugin?: string;
  text?: { title?: string; value?: string; style?: string; color?: string };
  click?: { target?: string; button?: { text?: string; color?: string; bgColor?: string } };
  /** The picture stands beside the text, and not behind it. */
  reference?: { fit?: boolean };
}

/** 0 active, 1 deleted, 2 in review, 3 paused, 4 declined. */
export type PromotionStatus = 0 | 1 | 2 | 3 | 4;

/** A promotion, or an item that everybody can find, in the list of "promoData". */
export interface PromotionRow {
  AD_CD: WireCode;
  TYPE_CD: PromotionType;
  AD_SHOWED: number;
  AD_TAPPED: number;
  USER_CD: WireCode;
  ITEM_CD?: WireCode;
  ITEM_NAME?: string;
  ITEM_DESCRIPTION?: string;
  /** 1: the item is a wish. */
  WISH?: Flag;
  TITLE: string;
  /** "52.37,9.73" */
  LOCATION: string;
  RADIUS: number;
  /** File name of the picture; empty without one. */
  REFERENCE: string;
  /** A `PromotionLink` as JSON; items have none. */
  LINK: string;
  STATUS_CD: PromotionStatus;
  MESSAGE: string;
  /** Empty when it never was. */
  LAST_SHOWED: UtcTime | '';
  CREATE_TIME: UtcTime;
  MODIFY_TIME: UtcTime;
}

/** Where and when a promotion was shown. */
export interface PromotionShowing {
  LAT: number;
  LNG: number;
  TITLE: string;
  SHOW_TIME: UtcTime;
  /** Empty: it wasn't tapped. */
  TAP_TIME: UtcTime | '';
  /** To whom, for super users only. */
  USER_CD?: WireCode;
}

/** The answer to "promoData". */
export interface PromotionAnswer extends Answer {
  searchResults?: PromotionRow[];
  locations?: PromotionShowing[];
  /** What was saved. */
  promoCode?: WireCode;
  /** What it is now: whoever changes a promotion may have to wait for its approval. */
  status?: PromotionStatus;
}

/** The answer to "appData" with "appRes": texts in the order of their keys. */
export interface TextsAnswer extends Answer {
  values?: string[];
}

/** How the log of the client begins what goes wrong between it and the service, which tells such errors by these. */
export const ANSWER_ERROR = 'ConrollerApp';
export const WAITING_ERROR = 'RequestBlocker';

// ------------------------------------------------------------------------------- the application's configuration

/** 1 English, 2 German, 3 French, 4 Spanish. */
export type LanguageCode = 1 | 2 | 3 | 4;

/** The text table in one language. */
export interface Language {
  langCode: LanguageCode;
  version: string;
  lang: Record<string, string>;
}

export interface CurrencyEntry {
  code: number;
  symbol: string;
  /** Against the service's common base; null when there is no rate. */
  exchange: number | null;
  /** Lower-case locales for which this currency comes first. */
  defaults: string[];
}

export interface CountryCurrencyEntry {
  /** "DE" */
  countryCode: string;
  code: number;
  symbol: string;
  exchange: number | null;
}

export interface CodeLists {
  currency: { currencies: CurrencyEntry[]; currCountries: CountryCurrencyEntry[] };
  languages: LanguageCode[];
}

export interface AppSettings {
  /** Milliseconds between two synchronisations. */
  synchronizeInterval: number;
  /** The same while a chat is open. */
  synchronizeChatInterval: number;
  formatDate: string;
  formatDateShort: string;
  formatDateDay: string;
  formatTime: string;
  formatDateTime: string;
  /** "de-de" */
  locale: string;
  /** A language tag for numbers, "de-DE". */
  localIdentifier: string;
  serverTime: ServerTime;
  /** Screens are destroyed when they are left. */
  viewDestroy: boolean;
  loggingActivated: boolean;
  loggingLimit: number;
  tracking: boolean;
  /** A position for maps when there is none. */
  spot?: { lat: number; lng: number };
  facebookAppID?: string;
  facebookPermissions?: string;
  facebookPostPermissions?: string;
  publicItemsNeedApproval: Flag;
  /** Public items one must have before one may search for others'. */
  publicSearchLimitPublicItems: number;
  locationTracking: {
    positionMinTrashold: number;
    positionAccuracyTrashold: number;
    maxInitializeAccuratePositionRequests: number;
    trackingPositionInterval: number;
    submittingPositionInterval: number;
  };
  promotion: { promotionLimit: number };
}

export interface AppConfiguration {
  /** Only when the client's texts are older or of another language. */
  lang?: Language;
  codes: CodeLists;
  config: AppSettings;
}

/** The answer to "bin/appConfig". */
export interface AppConfigAnswer extends Answer {
  config?: AppConfiguration;
  newVersion?: NewVersion;
  /** Only for a log-in by a value in the page's address, and with `userConfig`. */
  aid?: string;
  /** Only when a super user looks at the client as somebody else. */
  userConfig?: UserConfig;
}

export interface NewVersion {
  /** True: this client may no longer be used. */
  versionExpired: boolean;
  /** Until when it may be. */
  expires?: string;
}

// ----------------------------------------------------------------------------------------------- the account

/** What the actions of "account" answer, each its own fields. */
export interface AccountAnswer extends Answer {
  /** The credential of this log-in, kept by the client in place of a password. */
  aid?: string;
  /** Seconds until the next try is heard. */
  timeout?: number;
  /**
   * "confirm": "invalid" when the code can no longer be confirmed, "password" when only the password was wrong,
   * "codeOrPassword" when the service doesn't say which. Otherwise it was the code.
   */
  status?: 'invalid' | 'password' | 'codeOrPassword';
  /** "invalid": how often the code was wrong. 0: it has expired. */
  count?: number;
  /** "add": there were too many codes. Seconds until the next one. */
  nextCode?: number;
  /** "add": the last one that this browser has asked for is still good. */
  hasCode?: boolean;
  /** "confirm": this account is new, its profile comes next. */
  newUser?: boolean;
  /** "getUsers": those of the accounts asked for that have logged in on this device. */
  users?: RememberedUser[];
  /** "init" and "confirm" bring only the texts. */
  config?: { lang?: Language };
}

export interface RememberedUser {
  /** As it was asked for. */
  email: string;
  name: string;
  /** File name under kvi/user/ */
  pic: string | null;
}

/** The answer to "userData" with the action "changeLang". */
export interface LanguageAnswer extends Answer {
  langObject?: Language;
}

/** The answer to "tempPicture". */
export interface TemporaryPictureAnswer extends Answer {
  /** File name under kvi/temp/ */
  temp_file?: string;
}

/** The answer to "eula". */
export interface LicenceAnswer extends Answer {
  /** Markup */
  data?: string;
}

/** The answer to "bin/versions". */
export interface VersionsAnswer extends Answer {
  versions?: VersionNews[];
}

/** A version of the client and what is new in it, as "bin/versions" lists them. */
export interface VersionNews {
  version: string;
  /** One date, or one for each of "web", "iOS" and "Android"; none while it isn't released. */
  releasedate?: string | Record<string, string>;
  /** Changes for everybody, and those for "iOS", "Android", "noApp" or "desktop". */
  text?: string[];
  os?: Record<string, string[]>;
}

// ------------------------------------------------------------------------------------- what is entered in an item

/** The answer to "calendarData". */
export interface BookingAnswer extends Answer {
  /** The first booking that was added or changed. */
  firstId?: WireCode;
  /** The booking that is in the way. */
  conflicts?: { shareCode: WireCode };
}

/** The answer to "itemCostsData". */
export interface CostAnswer extends Answer {
  /** "batch": the `offlineId` of each entry that was carried out. */
  successList?: WireCode[];
}

/** The answer to "itemMovementData". */
export interface MovementAnswer extends Answer {
  /** "startTracking" */
  movementCode?: WireCode;
  /** Who records a trip with the item already. */
  trackingAlreadyActive?: { userCode: WireCode }[];
  /** "updateTracking": the items whose trips are over, though this client goes on with them. */
  endedTrips?: WireCode[];
  /** What the item's meter showed last: the one that was sent isn't higher. */
  lastReading?: number;
  /** "getTrack": whose it is, and its points. */
  userCode?: WireCode;
  track?: { lat: number; lng: number }[];
}

/** The answer to "chatDataUser", and to comments on notes. */
export interface MessageAnswer extends Answer {
  chatCode?: number;
  /** A picture's name under kvi/chatImages/, and its height by its width. */
  fileName?: string;
  scale?: number;
}

/** The answer to "itemNotesData". */
export interface NoteAnswer extends MessageAnswer {
  firstId?: WireCode;
}

/** The answer to "itemData". */
export interface ItemAnswer extends Answer {
  /** "insert" */
  itemCode?: WireCode;
  /** "sio": the booking that was ended, else the trip that was added. */
  firstId?: WireCode;
  /** "getItem" */
  itemData?: ItemPreview;
  /** "itemStatistics" */
  data?: StatisticsLine[];
  /** "statistics" */
  statistics?: ItemStatistics;
}

// ------------------------------------------------------------------------------- figures of items and of people

/** How an item is used and what it costs. Days are those of the clock that was asked for; the lists are in order. */
export interface ItemStatistics {
  itemCreateTime: ServerTime;
  /** Former members are among them as long as something is left of them. */
  itemUsers: { userCode: WireCode; name: string; hasData: boolean; hasLeft?: boolean }[];
  /** How much has happened on a day: "Y-m-d". */
  itemActivity: { date: string; value: number }[];
  itemBookings: CountedBooking[];
  itemTotalCosts: CountedCost[];
  /** What is paid next. */
  itemTotalFutureCosts: { userCode: WireCode; value: number; info: string }[];
}

/** Each time of a repeating booking by itself, "Y-m-d H:i" on the clock that it was booked by. */
export interface CountedBooking {
  userCode: WireCode;
  fromDate: string;
  toDate: string;
}

export interface CountedCost {
  userCode: WireCode;
  /** "Y-m-d" */
  date: string;
  value: number;
  savings: Flag;
  split: WireCode[];
}

/** How actively somebody shares, from 0 to 100, and his place among all users: today and at his best. */
export interface SharingPerformance {
  levelToday: number;
  positionToday: number;
  level: number;
  position: number;
  /** "Y-m-d"; missing when he hasn't begun yet. */
  date?: string;
}

/** The answer to "userData". */
export interface UserDataAnswer extends Answer {
  /** "statistics" */
  statistics?: { performanceMax: SharingPerformance };
}

/** A number that says how something is used: the key of its name, and how it is shown. */
export interface StatisticsLine {
  title: string;
  info: string;
}

// ---------------------------------------------------------------------------------- items and people for others

/** An item as those see it who have nothing to do with it; its members begin with the owner. */
export interface ItemPreview
  extends Pick<ItemEntry, 'itemCode' | 'itemCodePublic' | 'name' | 'info' | 'isPublic' | 'picture' | 'config'>,
    Pick<ItemEntry, 'tag1' | 'tag2' | 'tag3' | 'tag4' | 'tag5'> {
  users: MemberEntry[];
  location: Pick<LocationNode, 'object' | 'objectHist'>;
}

/** The answer to "itemUserData" and "userGroupData". */
export interface PeopleAnswer extends Answer {
  /** Why some of the chosen people couldn't be added. */
  errors?: { message: string }[];
  userGroupCode?: WireCode;
}

// ------------------------------------------------------------------------------------ looking after the service

/** The answer to "appData", which only super users get. */
export interface AppDataAnswer<Statistics = unknown> extends Answer {
  statistics?: Statistics;
  /** "getItemsToApprove" */
  itemsToApprove?: ItemToApprove[];
  hasMore?: boolean;
  /** "locations" */
  locations?: { users: UserPlace[]; items: ItemPlace[] };
  /** "iplocation" */
  ipData?: AddressPlace;
}

/** Roughly where an internet address is. */
export interface AddressPlace {
  city: string;
  country: string;
  lat: number;
  lng: number;
}

/** The answer to "test": what those check and repair who look after the service. They read most of it themselves. */
export interface TestAnswer extends Answer, Partial<AddressPlace> {
  /** "itemList": the codes of all items. */
  itemList?: number[];
  /** "split": the item's costs that count, and those that can't. */
  processedCostCodes?: number[];
  failedCodes?: number[];
  [info: string]: unknown;
}

export type StatisticsPeriod = 'today' | '24hours' | 'thismonth' | '30days';

/** "daylyStats": how busy the service has been. Times are in UTC. */
export interface DailyStatistics {
  period: StatisticsPeriod;
  minDate: string;
  maxDate: string;
  charts: {
    /** By the minute "Y-m-d H:i", of longer periods by the hour "Y-m-d H". */
    appActivity: { date: string; value: number }[];
    /** Sums, by what they count. */
    dailyStats: Record<string, number>;
  };
}

/** Something was counted on a day, or in an hour or a minute. There is no row where nothing happened. */
export interface StatisticsRow {
  /** "Y-m-d" on the user's calendar; with hours or minutes it is in UTC. */
  date: string;
  value: number | string;
  userCode?: WireCode;
  [field: string]: unknown;
}

/** "statistics": figures by the day. Sent back as `fromDate`, `maxDate` asks for what has come since. */
export interface ServiceStatistics {
  /** Since when there are figures. */
  minDate: string;
  maxDate: string;
  charts: Record<string, StatisticsRow[]>;
}

/** "errorStatistics" */
export interface ErrorStatistics extends ServiceStatistics {
  groupedErrors: GroupedErrorRow[];
}

export interface GroupedErrorRow {
  date: string;
  text: string;
  /** 1 in the client, 2 between client and service, 3 in the service. */
  type: number;
  count: number;
}

/** "getAppSummary": how much there is of what, with items that strangers can find and with others. */
export interface ServiceSummary {
  minDate: string;
  maxDate: string;
  charts: { counts: Record<string, { public: number; private: number }> };
}

/** Where a user or an item is, and how active. Times are in UTC. */
interface ActivePlace {
  USER_CD: WireCode;
  NAME: string;
  LAT: number;
  LNG: number;
  JOIN_TIME: string;
  MODIFY_TIME: string;
  ACTIVITIES: number;
}

export interface UserPlace extends ActivePlace {
  ERRORS: number;
  ALL_ITEMS: number;
  /** Only users have this one. */
  CREATE_ITEMS: number;
}

export interface ItemPlace extends ActivePlace {
  ITEM_CD: WireCode;
  USER_COUNT: number;
  /** Kilometres around it in which strangers find it: 0 none, -1 everywhere. */
  PUBLIC: number;
}

/** An item that waits until somebody has looked at it. */
export interface ItemToApprove {
  code: WireCode;
  name: string;
  info: string;
  /** The owner, above his items. */
  group: string;
  sortAndGroupBy: string;
  /** Its path on the service; empty: none. */
  picture: string;
  category: number;
}

// ---------------------------------------------------------------------------------------- profiles and searches

/** The answer to "userProfile". */
export interface UserProfileAnswer extends Answer {
  object?: Pick<UserEntry, 'userCode' | 'name' | 'picture' | 'online'> & {
    /** The person's own items, and others that the person has a part in. */
    items: ItemPreview[];
    foreignItems: ItemPreview[];
    /** Only for those who look after the service. */
    statistics?: UserStatistics;
  };
}

/** Figures by their names. */
export type UserStatistics = Record<string, number>;

/** What the service has found: the rows of one page. What they hold depends on the kind of search. */
export interface SearchAnswer extends Answer {
  object?: { searchResults: object[]; hasMore: boolean };
  /** "item" and "wish": about where the user is, for a client that doesn't know. */
  roughPosition?: { lat: number; lng: number };
}

/** An item or a wish that everybody near it can find. */
export interface FoundItem extends ItemPreview {
  /** It has prices. */
  valuePricePer: Flag;
  /** -1: none. */
  valueCurrency: number;
  valuePricePerHour: number;
  valuePricePerDistance: number;
  valueMovementUnit: number;
  wishPrice: number;
  wishPersons: number;
}

/** Somebody whom a search by name has found. */
export interface FoundPerson extends Pick<UserEntry, 'userCode' | 'name' | 'picture'> {
  city?: string;
  /** Whole kilometres, when both places are known. */
  distance?: number;
  info: string;
}

// ----------------------------------------------------------------- searches of those who look after the service

/** "userActivity": somebody, and how active he is. Times are in UTC. */
export interface UserActivityRow {
  USER_CD: WireCode;
  USER_NAME: string;
  EMAIL: string;
  PICTURE_REFERENCE: string;
  JOIN_TIME: string;
  LAST_ACTIVITY: string;
  ACTIVITY: number;
  ITEMS: number;
  TOTAL_ERRORS: number;
  DEVICE: string;
  OS: string;
  OS_VERSION: string;
  APPVERSION: string;
  LAT: number | '';
  LNG: number | '';
}

/** "userActivityDetails": something that somebody has done, or an error. */
export interface ActivityEntryRow {
  ID: WireCode;
  /** "0" is a page, "1" to "3" are errors. */
  TYPE: string;
  TEXT: string;
  /** Empty where it isn't known any more. */
  IP: string;
  CLIENT_VERSION: string;
  DEVICE: string;
  CREATE_TIME: string;
  USER_CD: WireCode;
  USER_NAME: string;
  PICTURE_REFERENCE: string;
}

/** "itemActivity": an item, how much of each kind it has, and what its preview shows. */
export interface ItemActivityRow {
  ITEM_CD: WireCode;
  ITEM_NAME: string;
  PICTURE_REFERENCE: string;
  CREATE_TIME: string;
  LAST_ACTIVITY: string;
  VISIBILITY: number;
  STATUS: number;
  APPROVED: number;
  ACTIVITY: number;
  USERS: number;
  BOOKINGS: number;
  COSTS: number;
  LOCATIONS: number;
  NOTES: number;
  MOVEMENTS: number;
  TRACKS: number;
  itemData: ItemPreview;
}

/** "linking": a link that somebody has shared. */
export interface LinkRow {
  LINK_TRACKING_CD: WireCode;
  TRACKING_ID: string;
  TRACKING_INFO: string;
  /** What it belongs to; empty: nothing of that kind. */
  ITEM_CD: WireCode;
  AD_SHOW_CD: WireCode;
  USER_CD: WireCode;
  SHOWED: number;
  VIEWED: number;
  CREATE_TIME: string;
  LAST_ACTIVITY: string;
}

/** Where a link was opened, or followed by somebody with an account; then it has no `SHOW_TIME`. */
export interface LinkPlace {
  LAT: number;
  LNG: number;
  LAST_ACTIVITY: string;
  /** Of the promotion that the link was in. */
  TITLE: string;
  SHOW_TIME: string;
}

// ------------------------------------------------------------------------------------------- contacts and links

/** Somebody in the contacts of a device who has an account. "contacts" answers with a list of them. */
export interface ContactAccount extends Pick<UserEntry, 'userCode' | 'picture'> {
  /** As it was asked for. */
  email: string;
}

/** The answer to "bin/link": what a link that is shared carries. */
export interface LinkAnswer extends Answer {
  keys?: {
    key: string;
    /** The public code of the item that the link invites to. */
    itemCode?: string;
  };
  /** "locations", which only super users get. */
  locations?: LinkPlace[];
}

// -------------------------------------------------------------------------------------------- what has changed

export interface SyncEnvelope {
  /** The whole tree: the client empties its own first. */
  force: boolean;
  /** Applied in this order. */
  data: SyncEntry[];
}

/** One kind of change; `code` tells which. */
export type SyncEntry =
  | { code: 0; object: UserConfig }
  | { code: 1; object: ItemsEntry }
  | { code: 2; object: UsersEntry }
  | { code: 3; object: MessagesEntry }
  /** The user's own messages that have been read now. */
  | { code: 4; object: number[] }
  | { code: 5; object: { checklists: Record<string, CheckList> } }
  | { code: 13; object: { itemCode: WireCode; settings: ItemUserSettings } }
  | { code: 121; object: { itemCode: WireCode; chatUserCode: WireCode; messages: unknown } }
  | { code: 99; object: SyncParameters };

export type SyncEntryCode = SyncEntry['code'];

/** The payload of the entries with one code: `SyncObject<1>` is that of the items. */
export type SyncObject<C extends SyncEntryCode> = Extract<SyncEntry, { code: C }>['object'];

/** A new synchronisation time, or none. */
export type SyncParameters = { sy_ts: number } | { sync: 'nothing' | 'messages' };

/** The user's own record and settings. Always whole; it replaces the one before. */
export interface UserConfig {
  userCode: WireCode;
  name: string;
  email: string;
  /** File name under kvi/user/ */
  picture: string | null;
  joinTime: UtcTime;
  objectDirty: boolean;
  /** Administers the service. */
  superUser: boolean;
  guiStyle: number;
  /** 1: once-only hints are shown. */
  demo: Flag;
  locationTracking: number;
  inAppNotification: Flag;
  inAppNotificationSound: Flag;
  promo: Flag;
  promoLimit?: number;
  business: Flag;
  toolbarDocked: string;
  /** Last known position: latitude, longitude. */
  p: [number, number] | null;
  /** The user's own patterns, "M/d/yy" and "h:mm a"; missing when none were chosen. */
  formatDate?: string;
  formatTime?: string;
  /** "0": no tenant. */
  mandant: Tenant | '0';
}

/** An organisation with its own look and features: any of its settings by name, and these. */
export interface Tenant {
  mandantCode?: number;
  isKorvalta?: boolean;
  /** It has a style sheet, a script. */
  css?: boolean;
  js?: boolean;
  isMandantAdmin?: boolean;
  bookingCloseCheckList?: WireCode;
  [setting: string]: unknown;
}

export interface CheckList {
  id: WireCode;
  name: string;
  list: ({ text: string } | { appres: { id: string; params?: Record<string, unknown> } })[];
}

// ---------------------------------------------------------------------------------------------------- items

export interface ItemsEntry {
  modifiedObjects: ItemEntry[];
  deletedObjects: { itemCode: WireCode }[];
}

/** An item as one user may see it. A node whose `objectDirty` is false brings no data: it is unchanged. */
export interface ItemEntry {
  itemCode: WireCode;
  itemCodePublic: string;
  /** The owner. */
  userCode: WireCode;
  /** 1: deleted. */
  status: Flag;
  name: string;
  info: string;
  isPublic: number;
  /** 1: this user administers the item. */
  admin: Flag;
  tag1: WireCode;
  tag2: WireCode;
  tag3: WireCode;
  tag4: WireCode;
  tag5: WireCode;
  /** This user has accepted the invitation. */
  invitation_accepted: boolean;
  /** The item's administrator has accepted this user. */
  request_accepted: boolean;
  /** How many people share the item, also those whom this user must not know. */
  activeUsers?: number;
  modifyTime: UtcTime;
  /** The fields above, `settings` and `picture` have changed. */
  objectDirty: boolean;
  settings: ItemUserSettings;
  picture: ItemPictures | null;
  /** Always the whole list. */
  config: ItemSetting[];
  users: { modifiedObjects: MemberEntry[]; deletedObjects: { userCode: WireCode }[] };
  shares: BookingsNode | null;
  costs: CostsNode | null;
  /** Must not be missing in an update: that would empty the notes. */
  notes: NotesNode;
  location: LocationNode | null;
  messages: null;
}

/** Which news of an item reach this user. */
export interface ItemUserSettings {
  emailNotification: number;
  pushNotification: number;
}

export interface ItemSetting {
  name: string;
  value: string | number | boolean | null;
}

export interface ItemPictures {
  /** The file name of the main picture. */
  displayPic: string;
  object: {
    /** "1" to "5" */
    pictureId: string;
    /** File name under kvi/item/ */
    reference: string;
    displayPic: Flag;
  }[];
}

export interface MemberEntry {
  userCode: WireCode;
  name: string;
  admin: Flag;
  invitation_accepted: boolean;
  request_accepted: boolean;
  costsReceiver: Flag;
  picture: string | null;
  online: Flag;
  objectDirty: boolean;
  messages: null;
}

/** A node whose `objectDirty` is true carries its whole list. */
export interface BookingsNode {
  objectDirty: boolean;
  object?: Booking[];
}

export interface Booking {
  shareCode: WireCode;
  /** The booking as which its series began: parts of a series have it in common. */
  seriesCode: WireCode;
  userCode: WireCode;
  /** The driver's name, when it is somebody else. */
  driver: string;
  fromDate: ZonedTime;
  toDate: ZonedTime;
  /** 0 once, 11 daily, 12 weekly */
  interval: 0 | 11 | 12;
  interval_end: ZonedTime | null;
  /** 0 booking, 1 blocked time, 99 balance record */
  bookingType: 0 | 1 | 99;
  split: WireCode[];
  splitReceiver: WireCode[];
  /** Price of an hour. */
  costsPer: number;
  info: string;
  /** "Europe/Berlin" */
  timezone: string;
  status: number;
  /** When its use was ended; null while it isn't. */
  closeTime: UtcTime | null;
  createTime: UtcTime;
  modifyTime: UtcTime;
}

export interface CostsNode {
  objectDirty: boolean;
  objectCosts?: Cost[];
  objectInterval?: CostInterval[];
  /** What the user has entered lately. */
  arrived?: ArrivedCost[];
}

/** A client whose request got no answer knows by its `insertId` which cost has come of it. */
export interface ArrivedCost {
  insertId: string;
  /** One of both; the other is 0. */
  costsCode: number;
  costsIntervalCode: number;
}

export interface Cost {
  costsCode: WireCode;
  /** Who paid. */
  userCode: WireCode;
  /** The entry that this one answers; 0 for none. */
  parentCostsCode: WireCode;
  /** Who received a payment between two members. */
  toUserCode: WireCode;
  /** 1 group expense, 2 payment between members, 3 own expense, 99 balance record */
  costType: 1 | 2 | 3 | 99;
  /** Empty: all members. */
  split: WireCode[];
  value: number;
  valuta: UtcTime;
  info: string;
  savings: Flag;
  /** Split by distance, by booked hours. */
  movements: Flag;
  bookings: Flag;
  pictures: CostPicture[];
  createTime: UtcTime;
  modifyTime: UtcTime;
  /** "10_" (payments and balance records "20_", repeated costs "30_"), item code, "_", time of `valuta` */
  sorter: string;
}

export interface CostPicture {
  picCode: WireCode;
  /** File name under kvi/cost/ */
  reference: string;
  status: 'saved';
}

/** A cost that repeats. Its executed entries are ordinary costs. */
export interface CostInterval extends Omit<Cost, 'costsCode'> {
  costsIntervalCode: WireCode;
  interval: 1 | 2 | 3 | 4;
  lastProcessDate: UtcTime | null;
}

export interface NotesNode {
  objectDirty: boolean;
  objectNotes?: Note[];
}

export interface Note {
  noteCode: WireCode;
  userCode: WireCode;
  title: string;
  info: string;
  /** 1: stays on top. */
  sticky: Flag;
  createTime: ServerTime;
  modifyTime: ServerTime;
  objectDirty: boolean;
  /** Its comments have changed. */
  noteChatDirty: boolean;
  noteChat: { objectNotes: NoteComment[] } | null;
}

/** Comments come oldest first. */
export interface NoteComment {
  itemNoteChatCode: WireCode;
  fromUserCode: WireCode;
  text: string;
  chatObject: string | null;
  /** Its sender's client knows it by this key until it hears that it has arrived. */
  tempKey?: string | null;
  createTime: ServerTime;
}

export interface ItemPosition {
  itemLocationLat: number;
  itemLocationLng: number;
}

export interface LocationNode {
  objectDirty: boolean;
  object?: ItemPosition | null;
  /** Newest first. */
  objectHist?: { userCode: WireCode; createTime: ServerTime; latLng: ItemPosition }[];
  objectMovement: MovementNode;
}

export interface MovementNode {
  objectDirty: boolean;
  objectTrackingDirty: boolean;
  object?: Movement[];
  activeTracking?: ActiveTracking | null;
}

/** A trip that is being recorded. */
export interface ActiveTracking {
  userCode: WireCode;
  movementCode: WireCode;
  status: typeof SHOWN_TRIP | typeof HIDDEN_TRIP;
  /** Kilometres */
  distance: number;
  tracks?: { lat: number; lng: number }[];
}

export interface Movement {
  itemCode: WireCode;
  movementCode: WireCode;
  /** 0 trip, 99 balance record */
  movementType: 0 | 99;
  userCode: WireCode;
  split: WireCode[];
  splitReceiver: WireCode[];
  /** In the item's unit. */
  distance: number;
  /** Price of a unit. */
  costsPer: number;
  hasTrack: Flag;
  info: string;
  createTime: UtcTime;
  modifyTime: UtcTime;
}

// --------------------------------------------------------------------------------------------- users and groups

export interface UsersEntry {
  modifiedObjects: UserEntry[];
  deletedObjects: { userCode: WireCode }[];
  /** Always all of them, by their codes. */
  userGroups: Record<string, UserGroup>;
}

export interface UserEntry {
  userCode: WireCode;
  name: string;
  picture: string | null;
  online: Flag;
  /** 1: the account is gone. */
  deleted: Flag;
  objectDirty: boolean;
}

export interface UserGroup {
  name: string;
  description: string;
  admin: Flag;
  isPublic: Flag;
  owner: WireCode;
  /** Those whom, and which, the client knows. */
  users: Record<string, unknown>;
  items: Record<string, unknown>;
  /** For who administers the organisation: how many there are in all. */
  userCount?: number;
  itemCount?: number;
  createTime: UtcTime;
  modifyTime: UtcTime;
}

// --------------------------------------------------------------------------------------------------- messages

export interface MessagesEntry {
  /** By item code or 0, "||", user code or 1. */
  newMessages: Record<string, Conversation>;
  /** The next `sy_id`. */
  key: number;
  /** These are older ones that were asked for. */
  oldMessages?: true;
  /** Confirms the message that this request brought. */
  tempKey?: { messagesObjectKey: string; oldKey: string; newKey: number };
}

export interface Conversation {
  itemCode: WireCode;
  itemName: string;
  itemPicture: string | null;
  toUserCode: WireCode;
  toUserName: string;
  toUserPicture: string | null;
  /** Unread ones. */
  badges: number;
  /** There are older ones. */
  hasMore: boolean;
  /** Newest first. */
  messages: ChatMessage[];
}

export interface ChatMessage {
  chatCode: number;
  fromUserCode: WireCode;
  fromUserName: string;
  fromUserPicture: string | null;
  online: Flag;
  text: string;
  messageRead: Flag;
  /** A card as JSON, or a picture. */
  object: string | null;
  /** Its sender's client knows it by this key until it hears that it has arrived. */
  tempKey?: string | null;
  createTime: ServerTime;
}
