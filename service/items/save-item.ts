import { MOST_LETTERS } from '../../src/core/text-lengths.ts';
import type { User } from '../accounts.ts';
import { renewConversations } from '../chat/post.ts';
import { type Database, seconds } from '../database.ts';
import { noteAdded } from '../events.ts';
import { randomToken } from '../secrets.ts';
import { updateClosing } from './booking-terms.ts';
import { type Position, readPosition, readText, readTitle } from './input.ts';
import { introduceMembers } from './introductions.ts';
import { type ItemRow, type Membership, noteChange, receiversOf, renewReceivers } from './item.ts';
import { type AdminChanges, changeAdmins, linkMember } from './members.ts';
import { setPlace } from './places.ts';
import { renewRequests } from './preview.ts';
import { APPROVED, DECLINED, type ItemSettings, readSettings, USED_WHILE_WAITING, WAITING } from './settings.ts';

/** An item as its form sends it. Of one that is there, it names only what was changed. */
export interface ItemForm {
  name?: string;
  info?: string;
  config: Partial<Record<keyof ItemSettings, unknown>>;
  /** Who is to administer it from now on, and who no longer. Without it, `itemAdmins` of the settings names them all. */
  admins?: ListChanges;
  /** The same for those who get the price of its use: `valuePricePerReceiver`. */
  receivers?: ListChanges;
}

export type ListChanges = Required<Pick<AdminChanges, 'added' | 'removed'>>;

/** Adds an item, which its maker owns, and answers its code. A public one may have to be approved first. */
export function addItem(db: Database, user: User, form: ItemForm, needsApproval = false): number {
  const { settings, position, ...texts } = readItem(form);
  const { userCode } = user;
  const config = {
    ...settings,
    isApproved: settings.isPublic === 0 || !needsApproval ? APPROVED : WAITING,
    isPublicFixed: 0,
    checkList: 0,
    adminInfoVisibility: 0,
    itemAdmins: [],
    valuePricePerReceiver: [],
  };
  return db.change((rev) => {
    const lists = ['rev', 'sharesRev', 'costsRev', 'notesRev', 'locationRev', 'movementRev', 'trackingRev', 'trackRev'];
    noteAdded(db, 'items', userCode);
    const itemCode = db.insert('items', {
      itemCodePublic: randomToken().slice(0, 16),
      userCode,
      ...texts,
      ...position,
      config: JSON.stringify(config),
      createTime: seconds(),
      modifyTime: seconds(),
      ...Object.fromEntries(lists.map((name) => [name, rev])),
    });
    linkMember(db, itemCode, userCode, { invitation_accepted: true, request_accepted: true, admin: true });
    return itemCode;
  });
}

/** What the form doesn't name stays as it is, and so does what isn't decided there. */
export function changeItem(db: Database, membership: Membership, form: ItemForm, needsApproval = false): void {
  const { item, settings: before, member } = membership;
  const { name = item.name, info = item.info } = form;
  const { settings: wanted, position, ...texts } = readItem({ name, info, config: { ...before, ...form.config } });
  const { itemCode } = item;
  db.change((rev) => {
    if (form.config.itemAdmins) changeAdmins(db, itemCode, readAdmins(db, membership, wanted, form.admins));
    const settings = {
      ...wanted,
      isPublicFixed: before.isPublicFixed,
      checkList: before.checkList,
      adminInfoVisibility: before.adminInfoVisibility,
      isWish: before.isWish,
      isApproved: needsApproval || item.isDeclined ? approvalAfter(before, wanted) : APPROVED,
      itemAdmins: [],
      valuePricePerReceiver: readReceivers(db, item, chooseReceivers(membership, wanted, form.receivers)),
    };
    db.update('items', { itemCode }, { ...texts, config: JSON.stringify(settings), modifyTime: seconds() });
    noteChange(db, itemCode, rev);
    renewRequests(db, itemCode, before, settings);
    if (position) setPlace(db, item, member.userCode, position, settings.hasLocation === 1);
    updateClosing(db, item);
    if (String(receiversOf(item, settings)) !== String(receiversOf(item, before))) renewReceivers(db, itemCode, rev);
    if (settings.isAnonymized !== before.isAnonymized) renewViews(db, itemCode, rev);
  });
}

function readItem({ name, info, config }: ItemForm) {
  const { itemLocation, itemTags, ...settings } = readSettings(config);
  const [lat, lng] = itemLocation;
  const position: Position | undefined = itemLocation.length === 2 ? readPosition({ lat, lng }) : undefined;
  const tags = itemTags.slice(0, 5).map((tag) => readText(tag, MOST_LETTERS.itemTag));
  return {
    name: readTitle(name, MOST_LETTERS.itemName),
    info: readText(info, MOST_LETTERS.itemInfo),
    settings: { ...settings, itemTags: tags, itemLocation: [] } satisfies ItemSettings,
    position,
  };
}

/** The owner stays an administrator, and so does whoever says who else is one. */
function readAdmins(
  db: Database,
  { item: { itemCode, userCode }, member }: Membership,
  { itemAdmins }: ItemSettings,
  changes?: ListChanges,
): AdminChanges {
  const wanted = itemAdmins.map(Number);
  const sql = 'SELECT userCode FROM members WHERE itemCode = ? AND removed = 0 AND admin = 1';
  const present = db.all<{ userCode: number }>(sql, itemCode).map((admin) => admin.userCode);
  const { added = wanted, removed = present.filter((code) => !wanted.includes(code)) } = changes ?? {};
  return { added, removed: removed.filter((code) => code !== userCode && code !== member.userCode) };
}

function approvalAfter({ isPublic, isApproved }: ItemSettings, wanted: ItemSettings): number {
  if (wanted.isPublic === 0) return APPROVED;
  if (isPublic === 0) return USED_WHILE_WAITING;
  return isApproved === DECLINED ? WAITING : isApproved;
}

function chooseReceivers({ item, settings }: Membership, wanted: ItemSettings, changes?: ListChanges): number[] {
  if (!changes) return wanted.valuePricePerReceiver.map(Number);
  const { added, removed } = changes;
  return [...receiversOf(item, settings).filter((code) => !removed.includes(code)), ...added];
}

/** Members who get what the item's use costs; none when it's the owner, whoever that will be. */
function readReceivers(db: Database, { itemCode, userCode }: ItemRow, wanted: number[]): number[] {
  const sql = 'SELECT userCode FROM members WHERE itemCode = ? AND removed = 0 AND request_accepted = 1';
  const members = db.all<{ userCode: number }>(sql, itemCode).map((member) => member.userCode);
  const receivers = members.filter((code) => wanted.includes(code));
  return receivers.length === 1 && receivers[0] === userCode ? [] : receivers;
}

/** Members are hidden from each other from now on, or no longer. */
function renewViews(db: Database, itemCode: number, rev: number): void {
  db.run('UPDATE members SET viewRev = ? WHERE itemCode = ?', rev, itemCode);
  const members = db.all<{ userCode: number }>('SELECT userCode FROM members WHERE itemCode = ?', itemCode);
  const userCodes = members.map(({ userCode }) => userCode);
  renewConversations(db, itemCode, userCodes, rev);
  introduceMembers(db, itemCode, userCodes);
}
