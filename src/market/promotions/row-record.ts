/*
 * Turns a row of the promotion list into the model that the form and the preview use. getModel
 * takes the columns that both types share and adds what describeAd reads from the link, or what
 * describeItem finds for an item.
 */
import { lookup } from '../../base/registry.ts';
import type { PromotionLink } from '../../core/protocol.ts';
import { Position } from '../../model/location.ts';
import { AD, type ModelPromotionList, PromotionDetailsModel } from '../../model/promotion.ts';

type Row = ModelPromotionList['data'];

/** How the promotion of a row looks. One that can't be read looks like nothing. */
export function readLink({ LINK }: Pick<Row, 'LINK'>): PromotionLink {
  try {
    // The JSON text "null" parses without an error, so it is replaced here. Callers can then take
    // the result apart without a check.
    return (JSON.parse(LINK) as PromotionLink | null) ?? {};
  } catch {
    // An empty LINK ends up here too, as JSON.parse throws on it.
    return {};
  }
}

/** What the form and the preview work with, from a row of the list. */
export function getModel(row: Row): PromotionDetailsModel {
  const record = new PromotionDetailsModel({
    promoCode: row.AD_CD,
    userCode: row.USER_CD,
    title: row.TITLE,
    position: readPosition(row.LOCATION),
    positionRadius: row.RADIUS ?? 0,
    message: row.MESSAGE,
    status: row.STATUS_CD,
    ...(row.TYPE_CD === AD ? describeAd(row) : describeItem(row)),
  });
  record.resetState();
  return record;
}

function readPosition(location: string): Position | '' {
  // '47.4,8.5' becomes 47.4 and 8.5. With a single number, lng stays undefined and the position is
  // ''.
  const [lat, lng] = location.split(',').map(Number);
  return location && Number.isFinite(lat) && Number.isFinite(lng) ? new Position(lat!, lng!) : '';
}

function describeAd(row: Row): object {
  const { text, click, reference, plugin } = readLink(row);
  return {
    buttonText: click?.button?.text,
    buttonBGColor: click?.button?.bgColor,
    buttonColor: click?.button?.color,
    buttonLink: click?.target,
    pictureText: text?.value,
    pictureTextStyle: text?.style,
    pictureTextColor: text?.color,
    pictureFit: reference?.fit,
    plugin,
    picture: row.REFERENCE,
  };
}

function describeItem({ ITEM_CD, TITLE, ITEM_DESCRIPTION }: Row): object {
  // A known item gives its present name and info, otherwise the row does. An empty info is kept,
  // as ?? replaces only null and undefined.
  const item = lookup('TreeStore').getItem(ITEM_CD);
  return {
    pictureTextTitle: item?.name ?? TITLE,
    pictureText: item?.info ?? ITEM_DESCRIPTION,
    pictureFit: true,
  };
}
