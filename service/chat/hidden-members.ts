import type { Viewer } from '../items/viewer.ts';
import type { MessageRow } from './post.ts';

type Figures = Record<string, unknown>;

/** A card as it was written, of which only the parts that name members matter here. */
interface Card {
  type?: string;
  no?: { s?: number[]; ac?: number; r?: number; ct?: number };
  oo?: { s?: number[] };
  /** By member: hours or distances, and balances. */
  dc?: Figures;
  bc?: Figures;
}

/**
 * A message as it looks to somebody who must not know all the others; nothing when it's none of his business. What
 * changes his own balance always is.
 */
export function hideMembers(message: MessageRow, viewer: Viewer): MessageRow | undefined {
  const card = readCard(message.object);
  const isKnown = viewer.knows(message.fromUserCode);
  const isHis = card?.bc !== undefined && viewer.userCode in card.bc;
  if (!isHis && !(isKnown && isListed(message, card, viewer))) return undefined;
  const object = card ? JSON.stringify(withoutOthers(card, viewer)) : message.object;
  return isKnown
    ? { ...message, object }
    : { ...message, object, fromUserCode: 0, fromUserName: '', fromUserPicture: null };
}

/**
 * What an administrator has done for somebody hidden is only the business of those who share it, or shared it before. Of
 * the expenses he sees his own only, whoever has paid the others, and that everybody is quits.
 */
function isListed({ fromUserCode }: MessageRow, card: Card | undefined, viewer: Viewer): boolean {
  const { no, oo } = card ?? {};
  if (no?.ac && !viewer.knows(no.ac)) return viewer.concerns([...(no.s ?? []), ...(oo?.s ?? [])]);
  if (card?.type !== 'ic' || no?.ct === 99) return true;
  return viewer.concerns([fromUserCode, ...(no?.s ?? [])]);
}

function readCard(object: string | null): Card | undefined {
  return object?.startsWith('{') ? JSON.parse(object) : undefined;
}

function withoutOthers({ no, oo, dc, bc, ...card }: Card, viewer: Viewer): Card {
  const own = (figures: Figures = {}): Figures | undefined => {
    return viewer.userCode in figures ? { [viewer.userCode]: figures[viewer.userCode] } : undefined;
  };
  const count = <Entry extends { s?: number[] }>(entry?: Entry) => entry && { ...entry, s: entry.s?.length };
  const nameable = (userCode?: number) => userCode && viewer.nameable(userCode);
  return {
    ...card,
    no: no && { ...count(no), ac: nameable(no.ac), r: nameable(no.r) },
    oo: count(oo),
    dc: own(dc),
    bc: own(bc),
  } as Card;
}
