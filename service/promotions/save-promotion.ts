import type { PromotionLink, PromotionStatus } from '../../src/core/protocol.ts';
import { MOST_LETTERS } from '../../src/core/text-lengths.ts';
import { ACTIVE, DECLINED, EVERYWHERE, IN_REVIEW, NEW, PAUSED, RADII } from '../../src/model/promotion.ts';
import type { User } from '../accounts.ts';
import { saveOnce } from '../additions.ts';
import { Refused, type UserCall } from '../calls.ts';
import { type Database, seconds } from '../database.ts';
import { isChanged, readChoice, readPosition, readText, readTitle, withStored } from '../items/input.ts';
import type { Pictures } from '../pictures.ts';
import { changeStatus, findPromotion, getPromotion, type Promotion, readLink } from './promotions.ts';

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
  /** What the user has changed: the rest may have been changed on another device, or decided by a super user. */
  changedFields?: unknown;
}

const { promotionTitle: SHORT, promotionText: LONG } = MOST_LETTERS;

const STATUS = [ACTIVE, IN_REVIEW, PAUSED, DECLINED] as const;

/** What others see of it: when that changes, it has to be looked at again. */
type Content = Pick<Promotion, 'title' | 'link' | 'reference'>;

/** The form's fields by the names that it has for them itself. */
type Fields = ReturnType<typeof toFields>;

function toFields({ link, positionLat, positionLng, ...form }: PromotionForm) {
  const { text, click, reference, plugin, style } = link ?? {};
  return {
    title: form.title,
    position: { lat: positionLat, lng: positionLng },
    positionRadius: form.positionRadius,
    message: form.message,
    status: form.status,
    buttonText: click?.button?.text,
    buttonColor: click?.button?.color,
    buttonBGColor: click?.button?.bgColor,
    buttonLink: click?.target,
    pictureText: text?.value,
    pictureTextColor: text?.color,
    pictureTextStyle: text?.style,
    pictureFit: reference?.fit === true,
    plugin,
    style,
  };
}

const fieldsOf = ({ lat, lng, radius, ...promotion }: Promotion): Fields =>
  toFields({
    ...promotion,
    positionLat: lat,
    positionLng: lng,
    positionRadius: radius,
    link: readLink(promotion),
    picture: undefined,
  });

/** Adds a promotion or changes one, and answers its code. */
export async function savePromotion(call: UserCall): Promise<{ promoCode: number; status: PromotionStatus }> {
  const { params, user, service } = call;
  const { db, pictures } = service;
  const data = params.json('data');
  if (typeof data !== 'object' || !data) throw new Refused();
  const form = data as PromotionForm;
  const picture = await keepPicture(pictures, form);
  // A new one says all of itself, whatever its user has typed.
  const changedFields = Number(form.promoCode) === NEW ? undefined : form.changedFields;
  const said = { ...toFields(form), picture: form.picture, changedFields };
  const find = (code: number) => findPromotion(db, code);
  const promoCode = saveOnce(call, params.value('insertId'), said, find, (sent, code = Number(form.promoCode)) => {
    if (code === NEW) return add(db, user, form, picture);
    changePromotion(db, user, code, { ...form, changedFields: sent.changedFields }, picture);
    return code;
  });
  return { promoCode, status: getPromotion(db, promoCode).status };
}

/**
 * The name of a new picture, nothing when it is to go, and undefined when it stays. Null: the service doesn't have it,
 * as when another device has replaced it since the form was sent first.
 */
type NewPicture = string | null | undefined;

async function keepPicture(pictures: Pictures, { picture }: PromotionForm): Promise<NewPicture> {
  const changes = Array.isArray(picture) ? picture : [];
  const added = changes.find((change) => change?.status === 'new');
  if (!added) return changes.some((change) => change?.status === 'deleted') ? '' : undefined;
  const name = String(added.reference);
  return (await pictures.keepTemporary('ad', name)) ? name : null;
}

/** Whoever has seen a promotion knows the name of its picture. It goes with the promotion that it was made for. */
function takePicture(db: Database, reference: string | null, promoCode = NEW): string {
  const sql = 'SELECT 1 FROM promotions WHERE reference = ? AND promoCode <> ?';
  if (reference === null || (reference && db.get(sql, reference, promoCode))) throw new Refused();
  return reference;
}

function add(db: Database, user: User, form: PromotionForm, picture: NewPicture = ''): number {
  const reference = takePicture(db, picture);
  const isSuperUser = user.superUser === 1;
  const fields = toFields(form);
  const status = isSuperUser ? readChoice(fields.status, STATUS) : IN_REVIEW;
  const time = seconds();
  return db.insert('promotions', {
    ...readArea(fields, isSuperUser),
    ...readContent(fields, isSuperUser),
    reference,
    userCode: user.userCode,
    status,
    createTime: time,
    modifyTime: time,
  });
}

function changePromotion(db: Database, user: User, code: number, form: PromotionForm, picture: NewPicture): void {
  const promotion = getPromotion(db, code);
  const isSuperUser = user.superUser === 1;
  if (promotion.itemCode !== null || !(isSuperUser || promotion.userCode === user.userCode)) throw new Refused();
  const stored = fieldsOf(promotion);
  const { changedFields } = form;
  const fields = withStored({ ...toFields(form), picture, changedFields }, { ...stored, picture: promotion.reference });
  const reference = fields.picture === undefined ? promotion.reference : takePicture(db, fields.picture, code);
  const content: Content = { ...readContent(fields, isSuperUser, stored), reference };
  const status = readChoice(fields.status, STATUS);
  const mustWait = !isSuperUser && isChanged<Content>(promotion, content);
  // What he wishes for must be his to wish for, also when it doesn't come to it.
  if (!mustWait) changeStatus(db, user, promotion, status);
  const area = readArea(fields, isSuperUser, promotion.radius);
  const message = isSuperUser ? readText(fields.message, LONG) : promotion.message;
  const row = { ...content, ...area, message, status: mustWait ? IN_REVIEW : status, modifyTime: seconds() };
  db.update('promotions', { promoCode: code }, row);
}

function readArea({ position, positionRadius }: Fields, isSuperUser: boolean, before?: number) {
  const mayBeEverywhere = isSuperUser || before === EVERYWHERE;
  const radius = readChoice(positionRadius, mayBeEverywhere ? [EVERYWHERE, ...RADII] : RADII);
  const { lat, lng } = position;
  if (radius === EVERYWHERE && (lat ?? lng ?? null) === null) return { radius, lat: null, lng: null };
  return { radius, ...readPosition(position) };
}

/** Only what a promotion has. Styles of its own and what runs on the device are a super user's business. */
function readContent(fields: Fields, isSuperUser: boolean, before?: Fields): Pick<Content, 'title' | 'link'> {
  const special = isSuperUser ? fields : before;
  const longest = isSuperUser ? LONG : Math.max(SHORT, before?.buttonText?.length ?? 0);
  const content: PromotionLink = {
    style: special?.style && readText(special.style, LONG),
    plugin: special?.plugin && readText(special.plugin, SHORT),
    text: {
      value: readText(fields.pictureText, LONG),
      color: readText(fields.pictureTextColor, SHORT),
      style: special?.pictureTextStyle && readText(special.pictureTextStyle, LONG),
    },
    click: {
      target: readTitle(fields.buttonLink, LONG),
      button: {
        text: readTitle(fields.buttonText, longest),
        color: readText(fields.buttonColor, SHORT),
        bgColor: readText(fields.buttonBGColor, SHORT),
      },
    },
    reference: { fit: fields.pictureFit },
  };
  return { title: readTitle(fields.title, SHORT), link: JSON.stringify(content) };
}
