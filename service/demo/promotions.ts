/*
 * Writes promotions and the times at which one of them was shown straight into their tables. The
 * first promotion is added before all showings, as they refer to its code. All times are counted
 * back in hours from now.
 */
import type { PromotionLink } from '../../src/core/protocol.ts';
import { ACTIVE, IN_REVIEW } from '../../src/model/promotion.ts';
import type { User } from '../accounts.ts';
import { type Database, HOUR, seconds } from '../database.ts';

/** What Mia and a neighbour advertise. One of Mia's promotions was shown already, another waits for its approval. */

type People = Record<'mia' | 'anna' | 'ben' | 'omar' | 'noor' | 'tom', User>;

export function tellPromotions(
  db: Database,
  { mia, anna, ben, omar, noor, tom }: People,
  pictures: Record<'boat' | 'guitar' | 'tools', string>,
): void {
  const add = (owner: User, status: number, title: string, reference: string, link: PromotionLink): number => {
    // Created 300 hours ago and changed 290 hours ago. The showings have to be younger than that:
    // the oldest is from 270 hours ago.
    const times = { createTime: seconds() - 300 * HOUR, modifyTime: seconds() - 290 * HOUR };
    const area = { lat: 52.3731, lng: 9.7342, radius: 25 };
    const row = { userCode: owner.userCode, status, title, reference, link: JSON.stringify(link) };
    return db.insert('promotions', { ...row, ...area, ...times });
  };
  const sailing = add(mia, ACTIVE, 'Sunday sailing', pictures.boat, write('Every Sunday on the lake', 'Come along'));
  add(mia, IN_REVIEW, 'Concert in the yard', pictures.guitar, write('Bring a chair and a song', 'What is near?'));
  add(noor, ACTIVE, 'Repair café', pictures.tools, write('Broken? We mend it together', 'See what we share'));

  const show = ({ userCode }: User, hours: number, lat: number, lng: number, isTapped = false): void => {
    const showTime = seconds() - hours * HOUR;
    // A tap follows 9 seconds after the showing. Null says that this person has seen it without
    // tapping.
    const tapTime = isTapped ? showTime + 9 : null;
    db.insert('promotionShowings', { promoCode: sailing, userCode, lat, lng, createTime: showTime, showTime, tapTime });
  };
  show(ben, 270, 52.3765, 9.7411, true);
  show(tom, 221, 52.3689, 9.7585);
  show(anna, 150, 52.3702, 9.7331, true);
  show(noor, 98, 52.378, 9.719);
  show(omar, 51, 52.3805, 9.7291);
  // Sets this one key and leaves Mia's other settings as they are.
  db.run(`UPDATE users SET settings = json_set(settings, '$.promo', 1) WHERE userCode = ?`, mia.userCode);
}

/**
 * Builds the part that the three have in common. Only the line of text and the label of the button
 * differ, and add() stores the whole as JSON.
 */
function write(value: string, button: string): PromotionLink {
  return {
    text: { value, color: '#ffffff' },
    click: { target: 'inapp:panelSearch', button: { text: button, color: '#ffffff', bgColor: '#2f7d5b' } },
    reference: { fit: false },
  };
}
