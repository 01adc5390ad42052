import type { PromotionLink, PromotionStatus } from '../../src/core/protocol.ts';
import { ACTIVE, DECLINED, EVERYWHERE, IN_REVIEW, LONG, NEW, PAUSED, RADII, SHORT } from '../../src/model/promotion.ts';
import type { User } from '../accounts.ts';
import { addOnce } from '../additions.ts';
import { Refused } from '../calls.ts';
import { type Database, seconds } from '../database.ts';
import { isChanged, readChoice, readPosition, readText, readTitle } from '../items/input.ts';
import type { Pictures } from '../pictures.ts';
import { changeStatus, getPromotion, type Promotion, readLink } from './promotions.ts';

/** A promotion as its form sends it. */
interface PromotionForm {
  promoCode?: unknown;
  title?: unknown;
  positionLat?: unknown;
  positionLng?: unknown;
  positionRadius?: unknown;
  link?: PromotionLink;
  message?: unknown;
  /** What has changed about the picture. */
  picture?: { reference?: unknown; status?: unknown }[];
  status?: unknown;
  /** What the user has changed: somebody else may have decided on the status meanwhile. */
  changedFields?: unknown;
}

const STATUS = [ACTIVE, IN_REVIEW, PAUSED, DECLINED] as const;

/** What others see of it: when that changes, it has to be looked at again. */
type Content = Pick<Promotion, 'title' | 'link' | 'reference'>;

/** Adds a promotion or changes one, and answers its code. */
export async function savePromotion(
  { db, pictures }: { db: Database; pictures: Pictures },
  user: User,
  data: unknown,
  insertId?: string,
): Promise<{ promoCode: number; status: PromotionStatus }> {
  if (typeof data !== 'object' || !data) throw new Refused();
  const form = data as PromotionForm;
  const reference = await keepPicture(pictures, form);
  return db.transaction(() => {
    const change = (code: number): void => changePromotion(db, user, code, form, reference);
    let promoCode = Number(form.promoCode);
    if (promoCode === NEW)
      promoCode = addOnce(db, user.userCode, insertId, () => add(db, user, form, reference), change);
    else change(promoCode);
    return { promoCode, status: getPromotion(db, promoCode).status };
  });
}

/** The name of a new picture, nothing when it is to go, and undefined when it stays. */
async function keepPicture(pictures: Pictures, { picture }: PromotionForm): Promise<string | undefined> {
  const changes = Array.isArray(picture) ? picture : [];
  const added = changes.find((change) => change?.status === 'new');
  if (!added) return changes.some((change) => change?.status === 'deleted') ? '' : undefined;
  const name = String(added.reference);
  if (!(await pictures.keepTemporary('ad', name))) throw new Refused();
  return name;
}

/** Whoever has seen a promotion knows the name of its picture. It goes with the promotion that it was made for. */
function refuseTaken(db: Database, reference?: string, promoCode = NEW): void {
  const sql = 'SELECT 1 FROM promotions WHERE reference = ? AND promoCode <> ?';
  if (reference && db.get(sql, reference, promoCode)) throw new Refused();
}

function add(db: Database, user: User, form: PromotionForm, reference = ''): number {
  refuseTaken(db, reference);
  const isSuperUser = user.superUser === 1;
  const status = isSuperUser ? readChoice(form.status, STATUS) : IN_REVIEW;
  const time = seconds();
  return db.insert('promotions', {
    ...readArea(form, isSuperUser),
    ...readContent(form, isSuperUser),
    reference,
    userCode: user.userCode,
    status,
    createTime: time,
    modifyTime: time,
  });
}

function changePromotion(db: Database, user: User, code: number, form: PromotionForm, picture?: string): void {
  const promotion = getPromotion(db, code);
  const isSuperUser = user.superUser === 1;
  if (promotion.itemCode !== null || !(isSuperUser || promotion.userCode === user.userCode)) throw new Refused();
  const { reference = promotion.reference } = { reference: picture };
  refuseTaken(db, picture, code);
  const content: Content = { ...readContent(form, isSuperUser, readLink(promotion)), reference };
  const { changedFields } = form;
  const isOlder = Array.isArray(changedFields) && !changedFields.includes('status');
  const status = isOlder ? promotion.status : readChoice(form.status, STATUS);
  const mustWait = !isSuperUser && isChanged<Content>(promotion, content);
  // What he wishes for must be his to wish for, also when it doesn't come to it.
  if (!mustWait) changeStatus(db, user, promotion, status);
  const area = readArea(form, isSuperUser, promotion.radius);
  const message = isSuperUser ? readText(form.message, LONG) : promotion.message;
  const sql = `UPDATE promotions SET title = ?, link = ?, reference = ?, message = ?, lat = ?, lng = ?, radius = ?,
    status = ?, modifyTime = ? WHERE promoCode = ?`;
  const values = [content.title, content.link, content.reference, message, area.lat, area.lng, area.radius];
  db.run(sql, ...values, mustWait ? IN_REVIEW : status, seconds(), code);
}

function readArea(form: PromotionForm, isSuperUser: boolean, before?: number) {
  const mayBeEverywhere = isSuperUser || before === EVERYWHERE;
  const radius = readChoice(form.positionRadius, mayBeEverywhere ? [EVERYWHERE, ...RADII] : RADII);
  const { positionLat: lat, positionLng: lng } = form;
  if (radius === EVERYWHERE && (lat ?? lng ?? null) === null) return { radius, lat: null, lng: null };
  return { radius, ...readPosition({ lat, lng }) };
}

/** Only what a promotion has. Styles of its own and what runs on the device are a super user's business. */
function readContent(
  { title, link = {} }: PromotionForm,
  isSuperUser: boolean,
  before: PromotionLink = {},
): Pick<Content, 'title' | 'link'> {
  const { text, click, reference } = link ?? {};
  const special = isSuperUser ? link : before;
  const button = click?.button;
  const content: PromotionLink = {
    style: special.style && readText(special.style, LONG),
    plugin: special.plugin && readText(special.plugin, SHORT),
    text: {
      value: readText(text?.value, LONG),
      color: readText(text?.color, SHORT),
      style: special.text?.style && readText(special.text.style, LONG),
    },
    click: {
      target: readTitle(click?.target, LONG),
      button: {
        text: readTitle(button?.text, isSuperUser ? LONG : Math.max(SHORT, before.click?.button?.text?.length ?? 0)),
        color: readText(button?.color, SHORT),
        bgColor: readText(button?.bgColor, SHORT),
      },
    },
    reference: { fit: reference?.fit === true },
  };
  return { title: readTitle(title, SHORT), link: JSON.stringify(content) };
}
