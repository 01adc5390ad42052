/*
 * Chooses a promotion for a user, records what becomes of it and lists where promotions were seen.
 * issuePromotion() inserts a row without a showTime and hands out its adShowCode; the client
 * reports with that code, and countEvent() fills in the row's times and place. listShowings() then
 * reads the rows that have both. The same table serves as memory for the daily limit and for whose
 * turn it is.
 */
import type { LanguageCode, PromotionLink, PromotionObject, PromotionShowing } from '../../src/core/protocol.ts';
import { ACTIVE, DELETED, EVERYWHERE } from '../../src/model/promotion.ts';
import type { User } from '../accounts.ts';
import { DAY, type Database, seconds } from '../database.ts';
import type { Position } from '../items/input.ts';
import { getItem, getMember, isBanned, settingsOf } from '../items/item.ts';
import { picturesOf } from '../items/item-fields.ts';
import { isReleased, toRough } from '../items/preview.ts';
import { getDistance, guessPlace } from '../items/public-items.ts';
import { text, toLanguageCode } from '../texts.ts';
import { utcTime } from '../times.ts';
import { addPublicItems, type Promotion, readLink } from './promotions.ts';

/** Now and then: a promotion for somebody near it, the one that he hasn't seen for longest, and new ones first. */
export function issuePromotion(db: Database, user: User, perDay: number): PromotionObject | undefined {
  const time = seconds();
  const sql = 'SELECT count(*) AS count FROM promotionShowings WHERE userCode = ? AND createTime > ?';
  // Counts what was issued within the last day, seen or not. A perDay of 0 ends here at once.
  if (db.get<{ count: number }>(sql, user.userCode, time - DAY)!.count >= perDay) return undefined;
  addPublicItems(db);
  const place = guessPlace(db, user);
  // Never issued to this user means null, which sorts first, the highest promoCode leading. With A
  // last issued as 7, B as 4 and C not at all, the order is C, B, A.
  const candidates = db.all<Promotion>(
    `SELECT promotions.* FROM promotions WHERE status = ${ACTIVE} ORDER BY
      (SELECT max(adShowCode) FROM promotionShowings AS seen WHERE seen.promoCode = promotions.promoCode AND seen.userCode = ?),
      promoCode DESC`,
    user.userCode,
  );
  // The first that suits wins, and only that one is recorded; those passed over keep their turn.
  for (const promotion of candidates) {
    const shown = promotion.itemCode === null ? showAd(promotion, user, place) : showItem(db, promotion, user, place);
    if (!shown) continue;
    const adCode = promotion.promoCode;
    const row = { promoCode: adCode, userCode: user.userCode, createTime: time };
    return { adCode, adShowCode: db.insert('promotionShowings', row), ...shown };
  }
  return undefined;
}

type Shown = Omit<PromotionObject, 'adCode' | 'adShowCode'>;

function showAd(promotion: Promotion, { userCode, langCode }: User, place?: Position): Shown | undefined {
  const { radius, reference } = promotion;
  if (promotion.userCode === userCode) return undefined;
  if (radius !== EVERYWHERE && getDistance(promotion, place) > radius) return undefined;
  return { typeCode: 1, reference, link: fillTexts(readLink(promotion), toLanguageCode(langCode) ?? 1) };
}

/** "appres:more" is the key of a text that everybody reads in his language. The target is the client's business. */
function fillTexts({ text: written, click, ...link }: PromotionLink, langCode: LanguageCode): PromotionLink {
  // 'appres:yes:' splits into 'appres', 'yes' and an empty rest, so the key is 'yes'. A text
  // without 'appres:' stays as written.
  const fill = (value?: string) => (value?.includes('appres:') ? text(langCode, value.split(':')[1]!) : value);
  const button = click?.button && { ...click.button, text: fill(click.button.text) };
  return { ...link, text: { ...written, value: fill(written?.value) }, click: { ...click, button } };
}

/** Its owner wishes for it, and the user could join. */
function showItem(db: Database, { itemCode }: Promotion, user: User, place?: Position): Shown | undefined {
  const item = getItem(db, itemCode!)!;
  const settings = settingsOf(item);
  // The row of an item says active whatever its owner chose, so the query above can't sort it out
  // and the settings have to.
  if (settings.isPublicPromote !== 1 || !isReleased(settings)) return undefined;
  if (getMember(db, item.itemCode, user.userCode) || isBanned(db, item.itemCode, user)) return undefined;
  // A positive isPublic is the greatest distance; a negative one sets none.
  if (settings.isPublic > 0 && getDistance(item, place) > settings.isPublic) return undefined;
  return {
    typeCode: 2,
    itemCode: item.itemCode,
    reference: picturesOf(db, item.itemCode)?.displayPic ?? '',
    link: { text: { title: item.name, value: item.info }, click: { target: 'item' }, reference: { fit: true } },
  };
}

/** A client tells what has become of a showing. Whatever it says again doesn't count. */
export function countEvent(
  db: Database,
  { userCode }: User,
  codes: { adShowCode?: number; adCode?: number },
  event: 'showTime' | 'tapTime',
  place: Position | undefined,
  trackingId: string | undefined,
): boolean {
  const { adShowCode = 0, adCode = 0 } = codes;
  // ifnull() keeps the first time and place. A tap can still add the place if the showing came
  // without one.
  const sql = `UPDATE promotionShowings SET ${event} = ifnull(${event}, ?), lat = ifnull(lat, ?), lng = ifnull(lng, ?)
    WHERE adShowCode = ? AND promoCode = ? AND userCode = ?`;
  // A repeated report still matches the row and counts as 1, so the client hears success again.
  const isTheirs = db.run(sql, seconds(), place?.lat ?? null, place?.lng ?? null, adShowCode, adCode, userCode) === 1;
  if (isTheirs && trackingId) {
    db.run('UPDATE links SET adShowCode = ? WHERE trackingId = ? AND userCode = ?', adShowCode, trackingId, userCode);
  }
  return isTheirs;
}

interface Showing {
  lat: number;
  lng: number;
  name: string;
  showTime: number;
  tapTime: number | null;
  userCode: number;
}

/**
 * Where promotions were shown, the earliest showing first: all of them, one owner's, or one promotion. Without the
 * users the places are rough, or else they would tell where somebody lives.
 */
export function listShowings(
  db: Database,
  { owner, promoCode, withUsers }: { owner?: number; promoCode?: number; withUsers: boolean },
): PromotionShowing[] {
  // A null parameter compares the column with itself, so that condition lets every promotion
  // through. The owner comes from the item where there is one, as its promotion row has no
  // userCode.
  const sql = `SELECT shown.lat, shown.lng, ifnull(items.name, title) AS name, showTime, tapTime, shown.userCode
    FROM promotionShowings AS shown JOIN promotions USING (promoCode) LEFT JOIN items USING (itemCode)
    WHERE showTime IS NOT NULL AND shown.lat IS NOT NULL AND status <> ${DELETED}
      AND ifnull(items.userCode, promotions.userCode) = ifnull(?, ifnull(items.userCode, promotions.userCode))
      AND promoCode = ifnull(?, promoCode) ORDER BY showTime`;
  const write = (degrees: number): number => (withUsers ? degrees : toRough(degrees));
  return db.all<Showing>(sql, owner ?? null, promoCode ?? null).map((showing) => ({
    LAT: write(showing.lat),
    LNG: write(showing.lng),
    TITLE: showing.name,
    SHOW_TIME: utcTime(showing.showTime),
    TAP_TIME: showing.tapTime === null ? '' : utcTime(showing.tapTime),
    ...(withUsers && { USER_CD: showing.userCode }),
  }));
}
