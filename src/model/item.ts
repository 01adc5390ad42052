import { type Code, sameCode } from '../base/code.ts';
import type { Markup } from '../base/markup.ts';
import { Observable } from '../base/observable.ts';
import { lookup } from '../base/registry.ts';
import { AppCodes } from '../core/codes.ts';
import { clone, compare } from '../core/helpers.ts';
import type {
  Booking,
  BookingsNode,
  CostsNode,
  ItemEntry,
  ItemSetting,
  MemberEntry,
  MovementNode,
} from '../core/protocol.ts';
import { readServerTime } from '../core/server-time.ts';
import { MandantConfig } from '../core/tenant.ts';
import { replaceLanguageText, text } from '../core/texts.ts';
import type { BookedHours } from './booked-hours.ts';
import type { ModelShares } from './booking.ts';
import { ItemStoreBooking } from './booking-store.ts';
import type { CostsDetailsModel } from './cost.ts';
import type { CostPeriods } from './cost-periods.ts';
import { ItemStoreCost } from './cost-store.ts';
import {
  ItemConfig,
  type ItemSettingName,
  type ItemSettings,
  type ItemSwitchName,
  type ListChanges,
  type NumberSettingName,
} from './item-config.ts';
import { type CostsPerPerson, isBalanced, listAllCosts, sumCostsPerPerson } from './item-costs.ts';
import { ItemLocation } from './item-location.ts';
import { ItemMembers } from './item-members.ts';
import { ItemNotes } from './item-notes.ts';
import { type ItemPicture, ItemPictureList, type PictureNode } from './item-pictures.ts';
import { getPriceForBooking, getPriceForDistance } from './item-prices.ts';
import {
  changeable,
  changeableBooking,
  getApprovalInfo,
  getStatus,
  type ItemStatus,
  isActive,
  isAvailable,
  isUnapproved,
  mayAddCosts,
  mayBook,
} from './item-status.ts';
import { ItemTracking, type TrackedPosition } from './item-tracking.ts';
import type { ItemUser } from './item-user.ts';
import type { LocationModel, Position } from './location.ts';
import type { LoggedMovement } from './logged-movement.ts';
import type { MovementDetailsModel } from './movement.ts';
import type { NoteDetailsModel } from './note.ts';

export interface ItemEvents {
  configChange: [name: string, value: unknown];
  UpdatedBookings: [];
  UpdatedCosts: [];
  UpdatedMovements: [];
  /** What somebody owes may be another amount now. */
  BalanceChange: [];
  UpdatedUsers: [];
  Destroy: [];
  TrackingStarted: [lat: number, lng: number, userCode: Code];
  /** The distance is the whole one, in metres. */
  TrackingPointAdded: [lat: number, lng: number, distance: number, info: unknown, userCode: Code];
  TrackingStopping: [];
  TrackingStopped: [];
  ForeignItemTrackingActive: [];
  ForeignItemTrackingStopped: [];
  transferWish: [];
}

/** The item's own fields, as they come with its entry. */
const OWN_FIELDS = [
  'name',
  'status',
  'invitation_accepted',
  'request_accepted',
  'info',
  'isPublic',
  'admin',
  'tag1',
  'tag2',
  'tag3',
  'tag4',
  'tag5',
  'settings',
  'objectDirty',
  'userCode',
  'activeUsers',
] as const;

const TAGS = ['tag1', 'tag2', 'tag3', 'tag4', 'tag5'] as const;
/** Categories whose use is counted in hours of the motor. */
const MOTOR_HOURS = [2, 3, 11];
const MOVING = [0, 1, 2, 3, 10, 11];

interface ItemBookings {
  readonly store: ItemStoreBooking;
  /** As the service sent them. */
  object: Booking[];
  objectDirty: boolean;
  bookingsPerUserObject?: BookedHours;
}

interface ItemCostEntries {
  readonly store: ItemStoreCost;
  objectDirty: boolean;
  arrived?: CostsNode['arrived'];
  costsPerUserObject?: CostsPerPerson;
}

/** What a form can change besides the settings that say so themselves. */
interface FormValues extends Pick<ItemSettings, 'isApproved' | 'itemTags' | 'itemLocation'> {
  name: string;
  info: string;
  pictures: unknown;
}

export interface ItemChanges {
  name?: string;
  info?: string;
  config: Partial<ItemSettings>;
  admins?: ListChanges;
  /** Who gets the price of its use. */
  receivers?: ListChanges;
}

/** What an item is made from outside the tree: everything may be missing. */
export type ItemData = Partial<Omit<ItemEntry, 'users' | 'shares' | 'costs' | 'notes' | 'location' | 'config'>>;

/**
 * Something that people share, with everything that the client knows of it: its members, settings, bookings, costs,
 * trips, notes and places. Results that are handed out are snapshots: a later change makes new ones.
 */
export class Item extends Observable<ItemEvents> {
  itemCode?: Code;
  itemCodePublic?: string;
  /** The owner. */
  userCode?: Code;
  /** 1: deleted. */
  status = 0;
  name = '';
  info = '';
  /** The user is invited and has said yes. */
  invitation_accepted = false;
  /** The user is a member. */
  request_accepted = false;
  isPublic = 0;
  /** 1: the user administers the item. */
  admin: number = 0;
  tag1?: Code;
  tag2?: Code;
  tag3?: Code;
  tag4?: Code;
  tag5?: Code;
  settings?: ItemEntry['settings'];
  objectDirty?: boolean;
  /** How many share it: the user may not know all of them. */
  activeUsers?: number;
  modifyTime?: Date;
  messages?: unknown;

  config = new ItemConfig();
  private readonly members = new ItemMembers();
  readonly pictures = new ItemPictureList();
  readonly notes = new ItemNotes();
  readonly shares: ItemBookings = { store: new ItemStoreBooking({ itemObject: this }), object: [], objectDirty: false };
  readonly costs: ItemCostEntries = { store: new ItemStoreCost({ itemObject: this }), objectDirty: false };
  readonly location = new ItemLocation(this);
  readonly tracking = new ItemTracking(this);
  /** The lists that have come since the costs were last explained. */
  updatedObjects = { bookings: false, costs: false, movement: false };

  /** Of a copy for a form: what it said at first. The item itself may have been changed by others since. */
  private copied?: FormValues;
  /** A form shows where the user is, since nobody has said where the item is. */
  hasFoundPlace = false;

  constructor(data: ItemData = {}) {
    super();
    this.itemCode = data.itemCode;
    this.itemCodePublic = data.itemCodePublic;
    this.takeOwnFields(data);
  }

  /** Takes over what the entry says of the item itself. */
  takeOwnFields(data: ItemData): void {
    for (const name of OWN_FIELDS) if (data[name] !== undefined) Object.assign(this, { [name]: data[name] });
    this.name = replaceLanguageText(this.name);
    this.info = replaceLanguageText(this.info);
    this.admin = Number(this.admin);
    this.pictures.set(data.picture);
  }

  // ------------------------------------------------------------------------------------------- settings

  /**
   * A setting: the tenant's where it has set one, else the item's own. With `followDependency` it is 0 while the one
   * that it depends on is off.
   */
  getConfig<N extends ItemSettingName>(name: N): ItemSettings[N];
  getConfig(name: NumberSettingName, followDependency: boolean): number;
  getConfig(name: ItemSettingName, followDependency = false): unknown {
    const ofTenant = MandantConfig.getConfig(name as never, followDependency) as {
      value: unknown;
      isDefault: boolean;
    } | null;
    if (ofTenant && !ofTenant.isDefault) return ofTenant.value;
    return this.config.getConfig(name, 'name', followDependency)?.data.value;
  }

  isOn(name: ItemSwitchName, followDependency = false): boolean {
    return this.getConfig(name, followDependency) !== 0;
  }

  /** Sets one setting or several. What comes from the service is `initial`: nobody needs to save it. */
  setConfig(name: string | readonly ItemSetting[], value?: unknown, initial = false): void {
    if (typeof name !== 'string') {
      for (const setting of name) this.setConfig(setting.name, setting.value, initial);
      if (initial) this.config.initConfig();
      return;
    }
    this.config.setConfig(name, value, initial);
    if (!initial) this.fireEvent('configChange', name, value);
  }

  /** Changes one of the item's own fields, for a form. */
  updateValue(property: 'name' | 'info' | (typeof TAGS)[number], value: string): void {
    Object.assign(this, { [property]: value });
    this.fireEvent('configChange', property, value);
  }

  printConfig(): string {
    return `ItemConfig: ${this.name}\n${'*'.repeat(28)}${this.config.printConfig()}`;
  }

  // -------------------------------------------------------------------------------------- what it was told

  setShares(node?: BookingsNode | null): void {
    if (!node) return;
    this.updatedObjects.bookings = true;
    this.shares.object = node.object ?? [];
    this.shares.objectDirty = true;
    this.shares.store.hasWholeDays = this.isOn('isBooking24h');
    this.shares.store.updateData(this.shares.object);
    this.shares.bookingsPerUserObject = undefined;
    this.fireBalanceChange();
    this.fireEvent('UpdatedBookings');
  }

  setCosts(node?: CostsNode | null): void {
    if (!node) return;
    this.updatedObjects.costs = true;
    this.costs.objectDirty = true;
    this.costs.arrived = node.arrived;
    this.costs.store.updateData([...(node.objectCosts ?? []), ...(node.objectInterval ?? [])]);
    this.fireBalanceChange();
    this.fireEvent('UpdatedCosts');
  }

  setMovement(node?: MovementNode | null): void {
    if (!node) return;
    const { location } = this;
    location.objectMovement = { ...node };
    if (node.objectDirty && node.object) {
      this.updatedObjects.movement = true;
      location.storeMovement.updateData(node.object);
      location.movementsPerUserObject = undefined;
      this.fireBalanceChange();
      this.fireEvent('UpdatedMovements');
    }
    this.tracking.mirror(node.activeTracking);
  }

  setNotes(node?: ItemEntry['notes'] | null): void {
    this.notes.set(node, this.itemCode);
  }

  setLocation(node?: ItemEntry['location']): void {
    if (!node) return;
    this.location.set(node);
    this.setConfig('hasLocation', 1);
    const position = node.object;
    this.setConfig('itemLocation', position ? [position.itemLocationLat, position.itemLocationLng] : []);
  }

  setMessages(messages: unknown): void {
    this.messages = messages;
  }

  setModifyTime(time: string): void {
    this.modifyTime = readServerTime(time);
  }

  fireBalanceChange(): void {
    this.costs.costsPerUserObject = undefined;
    this.fireOnce('BalanceChange');
  }

  /**
   * At the end of an update: who bears which part of the costs follows from what was booked and driven by now. While
   * the item shows no costs that waits, since they may be switched on again. It shows them also where only its use costs
   * something: the expenses from before are settled with that.
   */
  finishUpdate(): void {
    if (this.shares.store.hasWholeDays !== this.isOn('isBooking24h')) this.reloadShares();
    const { bookings, costs, movement } = this.updatedObjects;
    if (!(bookings || costs || movement) || !this.hasBalances()) return;
    this.costs.store.updateCostExplainPath();
    this.fireBalanceChange();
    this.updatedObjects = { bookings: false, costs: false, movement: false };
  }

  /** Time has passed: what is over counts, and series go on. */
  keepUp(): void {
    if (!this.shares.store.isOutdated()) return;
    this.suspendEvents(true);
    this.reloadShares();
    this.finishUpdate();
    this.resumeEvents();
  }

  /** Nobody has changed a booking. */
  private reloadShares(): void {
    const { objectDirty, object } = this.shares;
    this.setShares({ objectDirty: true, object });
    this.shares.objectDirty = objectDirty;
  }

  // -------------------------------------------------------------------------------------------- members

  get users(): ItemUser[] {
    return this.members.list;
  }

  setUsers(users: ItemUser[]): void {
    this.members.set(users);
  }

  setUser(entry: MemberEntry): void {
    this.members.update(entry);
    this.forgetSums();
    this.fireOnce('UpdatedUsers');
  }

  /** They name every member. */
  private forgetSums(): void {
    this.shares.bookingsPerUserObject = undefined;
    this.location.movementsPerUserObject = undefined;
    this.fireBalanceChange();
  }

  /** The member stays in the list until everybody has heard of it. */
  removeUser(userCode: Code): void {
    const member = this.getUser(userCode);
    if (!member) return;
    member.objectDirty = true;
    member.removed = true;
    this.forgetSums();
    this.fireEvent('UpdatedUsers');
  }

  deleteUser(userCode: Code): void {
    this.members.delete(userCode);
  }

  getUser(userCode?: Code): ItemUser | undefined {
    return this.members.get(userCode);
  }

  getUserIndex(userCode: Code): number | undefined {
    const member = this.getUser(userCode);
    return member && this.users.indexOf(member);
  }

  isUser(userCode: Code): boolean {
    return this.getUser(userCode) !== undefined;
  }

  getUsers(withoutMe = false, onlyAccepted = false, withoutDeleted = false): ItemUser[] {
    return this.members.find(withoutMe, onlyAccepted, withoutDeleted);
  }

  getUserCodes(withoutMe = false, onlyAccepted = false): Code[] {
    return this.getUsers(withoutMe, onlyAccepted).map(({ userCode }) => userCode as Code);
  }

  getItemOwner(): ItemUser | undefined {
    return this.getUser(this.userCode);
  }

  getMovementCostReceiver(): Code[] {
    return this.users.filter(({ costsReceiver }) => costsReceiver).map(({ userCode }) => userCode as Code);
  }

  getUserGroups() {
    return lookup('TreeStore').getUserGroupForItem(this.itemCode as Code, { model: false });
  }

  isShared(): boolean {
    return lookup('TreeStore').getItem(this.itemCode as Code) !== undefined;
  }

  /** Requests that wait for an administrator. */
  getUserBadges(): number {
    return this.admin === 1 ? this.members.countRequests() : 0;
  }

  getBadges(): number {
    if (!this.request_accepted) return 0;
    // Until it's approved, nobody gets to what was written there.
    const unread = isUnapproved(this) ? 0 : lookup('TreeStore').messagesList.getTotalBadges(this.itemCode);
    return unread + this.getUserBadges() + (this.invitation_accepted ? 0 : 1);
  }

  // ---------------------------------------------------------------------------------------- what it is

  getName(): string {
    return this.name;
  }

  /** The user must not see who the others are. */
  isAnonymized(): boolean {
    return this.isOn('isAnonymized') && this.admin === 0;
  }

  isMandantItem(): boolean {
    const admins = MandantConfig.getConfigValue('mandantAdmins' as never) as unknown;
    return Array.isArray(admins) && admins.some((userCode) => sameCode(userCode, this.userCode));
  }

  hasMotorHours(): boolean {
    return MOTOR_HOURS.includes(this.getConfig('category'));
  }

  hasMovement(): boolean {
    return MOVING.includes(this.getConfig('category'));
  }

  /** Whether a member sees where it is or how far it went. */
  hasPositionOrTrips(userCode: Code | undefined): boolean {
    if (this.isTracking(userCode)) return true;
    return (this.isOn('hasLocation') || this.isOn('hasMovement')) && !this.isOn('isWish');
  }

  getDistanceUnit(): string {
    return text(`item.edit.location.movement.unit.${this.getConfig('valueMovementUnit')}`);
  }

  getCurrencySymbol(): string {
    return AppCodes.getCurrencySymbol(this.getConfig('valueCurrency'), '');
  }

  isActive(withInvitation = false): boolean {
    return isActive(this, withInvitation);
  }

  isAvailable(): boolean {
    return isAvailable(this);
  }

  isBookable(): boolean {
    return this.isActive(true) && this.isOn('hasBookings');
  }

  getStatus(): ItemStatus {
    return getStatus(this);
  }

  /** Whether the user may change the item now. When not, he is told why. */
  changeable(): boolean {
    return changeable(this);
  }

  /** The same for a booking that is added or changed. */
  changeableBooking(): boolean {
    return changeableBooking(this);
  }

  mayBook(): boolean {
    return mayBook(this);
  }

  mayAddCosts(): boolean {
    return mayAddCosts(this);
  }

  getApprovalInfo(): Markup {
    return getApprovalInfo(this);
  }

  // ----------------------------------------------------------------------------------------- pictures, notes

  get picture(): PictureNode | undefined {
    return this.pictures.node;
  }

  getPicture(large = false): string | undefined {
    return this.pictures.getAddress(large);
  }

  setPictures(node?: Parameters<ItemPictureList['set']>[0]): void {
    this.pictures.set(node);
  }

  setPicture(picture: Parameters<ItemPictureList['setPicture']>[0]): void {
    this.pictures.setPicture(picture);
  }

  setDisplayPicture(pictureId: Code): void {
    this.pictures.setDisplayPicture(pictureId);
  }

  getPictures(): ItemPicture[] | undefined {
    return this.pictures.getAll();
  }

  hasPictures(): boolean {
    return this.pictures.hasPictures();
  }

  getPicturePictureIndex(pictureId: Code): number | undefined {
    return this.pictures.getIndex(pictureId);
  }

  getPictureById(pictureId: Code): ItemPicture | undefined {
    return this.pictures.getById(pictureId);
  }

  getDisplayPic(): ItemPicture | undefined {
    return this.pictures.getDisplayPic();
  }

  getNote(noteCode: Code): NoteDetailsModel | undefined {
    return this.notes.get(noteCode);
  }

  forEachNote(fn: (note: NoteDetailsModel['data']) => void): void {
    for (const { data } of this.notes.objectNotes) fn(data);
  }

  // ------------------------------------------------------------------------------------------- bookings

  getFirstShare(userCode?: Code | null, withoutBlocked = false): ModelShares | undefined {
    return this.shares.store.getFirstBooking(userCode, withoutBlocked);
  }

  getFinishedBookings(onlyUnclosed = false, userCode?: Code | null): ModelShares[] {
    return this.shares.store.getFinishedBookings(onlyUnclosed, userCode);
  }

  getAllBookings(withBlocked = false): ModelShares[] {
    return this.shares.store.getAllBookings(withBlocked);
  }

  getBooking(shareCode: Code): ModelShares | undefined {
    return this.shares.store.getBooking(shareCode);
  }

  getBookingAt(shareCode: Code, date: Date): ModelShares | undefined {
    return this.shares.store.getBookingAt(shareCode, date);
  }

  forEachBooking(fn: (booking: ModelShares['data']) => void): void {
    for (const { data } of this.shares.store.rawData) fn(data);
  }

  getBookingsPerPersonAsObject(): BookedHours {
    this.shares.bookingsPerUserObject ??= this.shares.store.getBookingsPerPersonAsObject().finalize(this.users);
    return this.shares.bookingsPerUserObject;
  }

  // --------------------------------------------------------------------------------------- places and trips

  getLocation(): Position | undefined {
    return this.location.get();
  }

  getNewestLocation(): LocationModel | undefined {
    return this.location.getNewest();
  }

  getMovement(movementCode: Code): MovementDetailsModel | undefined {
    return this.location.storeMovement.getMovement(movementCode);
  }

  getAllMovements(): MovementDetailsModel[] {
    return this.location.storeMovement.getAllMovements();
  }

  forEachMovement(fn: (movement: MovementDetailsModel['data']) => void): void {
    for (const { data } of this.location.storeMovement.rawData) fn(data);
  }

  getMovementPerPersonAsObject(): LoggedMovement {
    const { location } = this;
    location.movementsPerUserObject ??= location.storeMovement.getMovementPerPersonAsObject().finalize(this.users);
    return location.movementsPerUserObject;
  }

  isTracking(userCode?: Code): boolean {
    return this.tracking.isActive(userCode);
  }

  startTracking(lat: number, lng: number, movementCode: Code): void {
    this.tracking.start(lat, lng, movementCode);
  }

  addTrack(position: TrackedPosition): void {
    this.tracking.add(position);
  }

  beforeStopTracking(): void {
    this.tracking.beforeStop();
  }

  stopTracking(): void {
    this.tracking.stop();
  }

  // ------------------------------------------------------------------------------------------------ costs

  getCost(costsCode: Code): CostsDetailsModel | undefined {
    return this.costs.store.getCost(costsCode);
  }

  getCostInterval(costsIntervalCode: Code): CostsDetailsModel | undefined {
    return this.costs.store.getCostInterval(costsIntervalCode);
  }

  forEachCost(fn: (cost: CostsDetailsModel['data']) => void): void {
    for (const { data } of this.costs.store.rawData) fn(data);
  }

  /** Whether members can owe each other something: also where only the use of the item has a price. */
  hasBalances(): boolean {
    return this.isOn('hasCosts') || this.isOn('hasPricePer');
  }

  /** Everything that counts as a cost, by balance period, the latest change first. */
  getAllCosts(withoutDefinitions = false): CostPeriods {
    return listAllCosts(this, withoutDefinitions);
  }

  /** What everybody has paid, bears and owes, by balance period. */
  getCostsPerPersonAsObject(): CostsPerPerson {
    this.costs.costsPerUserObject ??= sumCostsPerPerson(this);
    return this.costs.costsPerUserObject;
  }

  isCostsBalanced(): boolean {
    return isBalanced(this.getCostsPerPersonAsObject().getNewest().users, ({ balance }) => balance);
  }

  isBookingsBalanced(): boolean {
    return isBalanced(this.getBookingsPerPersonAsObject().getNewest().users, ({ total }) => total);
  }

  isMovementsBalanced(): boolean {
    return isBalanced(this.getMovementPerPersonAsObject().getNewest().users, ({ total }) => total);
  }

  getPriceForDistance(metres: number, userCode?: Code) {
    return getPriceForDistance(this, metres, userCode);
  }

  getPriceForBooking(from: Date, to: Date, userCode?: Code) {
    return getPriceForBooking(this, from, to, userCode);
  }

  // ------------------------------------------------------------------------------------- copies for forms

  /** A copy that a form can change: members, settings and pictures, no records. It isn't in the tree. */
  clone(): Item {
    const copy = new Item({ itemCode: this.itemCode, itemCodePublic: this.itemCodePublic } as ItemData);
    for (const name of OWN_FIELDS) Object.assign(copy, { [name]: this[name] });
    copy.settings = this.settings && { ...this.settings };
    copy.objectDirty = false;
    copy.pictures.set(this.pictures.copyNode());
    copy.setUsers(this.members.copy());
    copy.config = this.config.clone();
    copy.copied = copy.getFormValues();
    return copy;
  }

  private getFormValues(): FormValues {
    return {
      name: this.name,
      info: this.info,
      isApproved: this.getConfig('isApproved'),
      pictures: clone(this.pictures.getComparable()),
      itemTags: TAGS.map((tag) => this[tag] ?? ''),
      itemLocation: this.getConfig('itemLocation'),
    };
  }

  /** Whether a changed copy still says the same as the item it came from. */
  isEqualConfig(other: Item): boolean {
    // A position that was found by itself is nothing that the user has to save.
    const { itemLocation: _own, ...values } = this.getFormValues();
    return compare(values, this.copied ?? other.getFormValues()) && !this.config.hasConfigChanges();
  }

  /** Where a form says that the item is. A place that nobody has chosen only helps strangers to find it. */
  getChosenPlace(): ItemSettings['itemLocation'] {
    const isUnneeded = this.hasFoundPlace && this.getConfig('isPublic') === 0;
    return isUnneeded ? (this.copied?.itemLocation ?? []) : this.getConfig('itemLocation');
  }

  /** What the form has changed in a copy: others change the item meanwhile. */
  getChanges(): ItemChanges {
    const { name, info, itemTags } = this.getFormValues();
    const { copied } = this;
    const itemLocation = this.getChosenPlace();
    return {
      name: name === copied?.name ? undefined : name,
      info: info === copied?.info ? undefined : info,
      config: {
        ...this.config.getChangedConfig(),
        ...(compare(itemTags, copied?.itemTags) ? {} : { itemTags }),
        ...(copied && compare(itemLocation, copied.itemLocation) ? {} : { itemLocation }),
      },
      admins: this.config.getListChanges('itemAdmins'),
      receivers: this.config.getListChanges('valuePricePerReceiver'),
    };
  }

  isEqual(other: Item): boolean {
    return this.isEqualConfig(other);
  }

  override destroy(): void {
    this.fireEvent('Destroy');
    super.destroy();
  }
}
