/*
 * Keeps promotions of two kinds in one table and answers them as one list: those written by users,
 * with their data in the row, and public items, whose row holds little more than a code. An item's
 * title, owner and status are read from the item each time, and a change of its status goes to its
 * settings instead of the row. changeStatus() checks the user's right before anything is stored.
 */
import type { PromotionLink, PromotionRow, PromotionStatus } from '../../src/core/protocol.ts';
import { ACTIVE, DECLINED, DELETED, IN_REVIEW, PAUSED } from '../../src/model/promotion.ts';
import type { User } from '../accounts.ts';
import { Refused } from '../calls.ts';
import { type Database, seconds } from '../database.ts';
import { changeSettings } from '../items/approval.ts';
import { getItem, type ItemRow, settingsOf } from '../items/item.ts';
import { picturesOf } from '../items/item-fields.ts';
import { APPROVED, type ItemSettings, DECLINED as NOT_APPROVED, WAITING } from '../items/settings.ts';
import { toMessage } from '../refusals.ts';
import { toLanguageCode } from '../texts.ts';
import { utcTime } from '../times.ts';

/** A promotion as the database keeps it. Of an item, only its codes and times count. */
export interface Promotion {
  promoCode: number;
  userCode: number | null;
  /**
   * Null for a promotion that a user has written. Otherwise userCode is null, and the item tells
   * the owner.
   */
  itemCode: number | null;
  title: string;
  link: string;
  reference: string;
  message: string;
  lat: number | null;
  lng: number | null;
  radius: number;
  /**
   * For an item this stays active and says nothing: statusOfItem() has the true one.
   */
  status: PromotionStatus;
  createTime: number;
  modifyTime: number;
}

interface CountedPromotion extends Promotion {
  showed: number;
  tapped: number;
  lastShowed: number | null;
}

/** Everybody's, or those of one user. The items that strangers can find are among them. */
export function listPromotions(db: Database, userCode?: number): PromotionRow[] {
  addPublicItems(db);
  // A showing that was issued but not reported has no showTime, and count() skips nulls: three
  // rows, two of them seen and one tapped, give 2 and 1. The LEFT JOIN keeps promotions without
  // showings, with 0.
  const sql = `SELECT promotions.*, count(showTime) AS showed, count(tapTime) AS tapped, max(showTime) AS lastShowed
    FROM promotions LEFT JOIN promotionShowings USING (promoCode) WHERE status <> ${DELETED} GROUP BY promoCode`;
  // The owner is compared only after toRow(), because an item's row has no userCode.
  return db
    .all<CountedPromotion>(sql)
    .flatMap((promotion) => toRow(db, promotion) ?? [])
    .filter((row) => userCode === undefined || row.USER_CD === userCode);
}

/** They get a code as soon as somebody looks at them here. */
export function addPublicItems(db: Database): void {
  // Without IS NOT NULL, one user's promotion would put a null into the subquery's list, NOT IN
  // would then never be true, and no item would be added. Items that have a row are left out, so
  // calling this again adds nothing twice.
  const sql = `INSERT INTO promotions (itemCode, status, createTime, modifyTime)
    SELECT itemCode, ${ACTIVE}, createTime, modifyTime FROM items WHERE json_extract(config, '$.isPublic') <> 0
      AND itemCode NOT IN (SELECT itemCode FROM promotions WHERE itemCode IS NOT NULL)`;
  db.run(sql);
}

function toRow(db: Database, promotion: CountedPromotion): PromotionRow | undefined {
  const { promoCode, showed, tapped, lastShowed, createTime, modifyTime, title, reference, link } = promotion;
  const counts = { AD_CD: promoCode, AD_SHOWED: showed, AD_TAPPED: tapped };
  const times = {
    LAST_SHOWED: lastShowed === null ? ('' as const) : utcTime(lastShowed),
    CREATE_TIME: utcTime(createTime),
    MODIFY_TIME: utcTime(modifyTime),
  };
  if (promotion.itemCode === null) {
    return {
      ...counts,
      ...times,
      TYPE_CD: 1,
      USER_CD: promotion.userCode!,
      TITLE: title,
      LOCATION: writePlace(promotion),
      RADIUS: promotion.radius,
      REFERENCE: reference,
      LINK: link,
      STATUS_CD: promotion.status,
      MESSAGE: promotion.message,
    };
  }
  const item = getItem(db, promotion.itemCode)!;
  const settings = settingsOf(item);
  // An item that is private again keeps its row and its code, but isn't listed.
  if (settings.isPublic === 0) return undefined;
  // A negative isPublic means no limit of distance and is answered as radius 0.
  return {
    ...counts,
    ...times,
    TYPE_CD: 2,
    USER_CD: item.userCode,
    ITEM_CD: item.itemCode,
    ITEM_NAME: item.name,
    ITEM_DESCRIPTION: item.info,
    WISH: settings.isWish === 1 ? 1 : 0,
    TITLE: item.name,
    LOCATION: writePlace(item),
    RADIUS: Math.max(0, settings.isPublic),
    REFERENCE: picturesOf(db, item.itemCode)?.displayPic ?? '',
    LINK: '',
    STATUS_CD: statusOfItem(settings),
    MESSAGE: '',
  };
}

function writePlace({ lat, lng }: Pick<ItemRow, 'lat' | 'lng'>): string {
  return lat === null || lng === null ? '' : `${lat},${lng}`;
}

export function findPromotion(db: Database, promoCode: number | undefined): Promotion | undefined {
  const sql = `SELECT * FROM promotions WHERE promoCode = ? AND status <> ${DELETED}`;
  return promoCode === undefined ? undefined : db.get<Promotion>(sql, promoCode);
}

export function getPromotion(db: Database, promoCode: number | undefined): Promotion {
  const promotion = findPromotion(db, promoCode);
  if (!promotion) throw new Refused();
  return promotion;
}

// ------------------------------------------------------------------------------------------------------- the status

/** Owners switch between active and paused, and delete. Everything else is decided by a super user. */
export function changeStatus(db: Database, user: User, promotion: Promotion, status: PromotionStatus): void {
  const { promoCode, itemCode } = promotion;
  const item = itemCode === null ? undefined : getItem(db, itemCode)!;
  const before = item ? statusOfItem(settingsOf(item)) : promotion.status;
  const owner = item ? item.userCode : promotion.userCode;
  // Asked before the comparison below, so a stranger is refused even when nothing would change.
  if (!mayChange(user, owner, before, status)) throw new Refused();
  if (before === status) return;
  if (item) {
    changeSettings(db, [item], itemSettings[status]);
    return;
  }
  // The promotion isn't active yet at this point, so it isn't counted itself.
  if (status === ACTIVE) refuseTooManyActive(db, user);
  // takePicture() searches deleted rows too, so the name is cleared here for the picture to be
  // free again.
  const reference = status === DELETED ? '' : promotion.reference;
  const sql = 'UPDATE promotions SET status = ?, reference = ?, modifyTime = ? WHERE promoCode = ?';
  db.run(sql, status, reference, seconds(), promoCode);
}

function mayChange(user: User, owner: number | null, before: PromotionStatus, status: PromotionStatus): boolean {
  if (user.superUser === 1) return true;
  if (user.userCode !== owner) return false;
  const isSwitched = (before === ACTIVE || before === PAUSED) && (status === ACTIVE || status === PAUSED);
  // An unchanged status is allowed, or else an owner couldn't change the radius of a promotion
  // that waits.
  return isSwitched || status === DELETED || status === before;
}

/** So many active ones each user can have. */
export const MOST_ACTIVE = 3;

function refuseTooManyActive(db: Database, { userCode, superUser, settings, langCode }: User): void {
  if (superUser === 1) return;
  const { promoLimit = 0 } = JSON.parse(settings) as { promoLimit?: number };
  const sql = `SELECT count(*) AS count FROM promotions WHERE userCode = ? AND status = ${ACTIVE}`;
  // promoLimit can only raise the limit: 5 gives 5, 2 still gives 3.
  const limit = Math.max(MOST_ACTIVE, promoLimit);
  if (db.get<{ count: number }>(sql, userCode)!.count < limit) return;
  const [title, message] = ['promo.list.promotionLitmit.title', 'promo.list.promotionLitmit.text'];
  throw new Refused({ serverMessages: [toMessage(toLanguageCode(langCode) ?? 1, title, message, [String(limit)])] });
}

/** An item's own settings say whether it is promoted, so that they and the list never disagree. */
function statusOfItem({ isApproved, isPublicPromote }: ItemSettings): PromotionStatus {
  // The approval comes before the wish: isPublicPromote decides only once the item is approved.
  if (isApproved === NOT_APPROVED) return DECLINED;
  if (isApproved !== APPROVED) return IN_REVIEW;
  return isPublicPromote === 1 ? ACTIVE : PAUSED;
}

/** One that is deleted here is private from then on: its members keep it. */
const itemSettings: Record<PromotionStatus, Partial<ItemSettings>> = {
  [ACTIVE]: { isApproved: APPROVED, isPublicPromote: 1 },
  [DELETED]: { isApproved: APPROVED, isPublicPromote: 0, isPublic: 0 },
  [IN_REVIEW]: { isApproved: WAITING },
  [PAUSED]: { isApproved: APPROVED, isPublicPromote: 0 },
  [DECLINED]: { isApproved: NOT_APPROVED },
};

export function readLink({ link }: Pick<Promotion, 'link'>): PromotionLink {
  return JSON.parse(link);
}
