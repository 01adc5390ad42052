/*
 * Lists, saves and changes the status of promotions, and lists where they were shown. Searching
 * and locations share one rule for whose promotions are meant, which ends in a user code or, for
 * everybody's, in undefined. Changing a status doesn't use that rule: it passes the user on
 * together with the promotion.
 */
import type { PromotionAnswer, PromotionStatus } from '../../src/core/protocol.ts';
import { DELETED } from '../../src/model/promotion.ts';
import { Refused, type UserCall } from '../calls.ts';
import { readChoice } from '../items/input.ts';
import { userPath } from '../path.ts';
import { keepPreview } from '../preview-account.ts';
import { changeStatus as change, findPromotion, getPromotion, listPromotions } from '../promotions/promotions.ts';
import { savePromotion } from '../promotions/save-promotion.ts';
import { listShowings } from '../promotions/showings.ts';
import { explained } from '../refusals.ts';

/** What people advertise, and the items that they let strangers find. Super users see and change everybody's. */
export default userPath('promoData', {
  search,
  save: explained(save),
  changeStatus: explained(changeStatus),
  locations,
});

function search(call: UserCall): PromotionAnswer {
  return { success: true, searchResults: listPromotions(call.service.db, readOwner(call)) };
}

/** Whose promotions are meant: nobody in particular means everybody's. */
function readOwner({ params, user }: UserCall): number | undefined {
  // Super users too get just their own unless they ask for all. Anybody else who asks for all is
  // refused instead of quietly getting less.
  if (!params.flag('all')) return user.userCode;
  if (user.superUser !== 1) throw new Refused();
  return undefined;
}

async function save(call: UserCall): Promise<PromotionAnswer> {
  keepPreview(call.user);
  return { success: true, ...(await savePromotion(call)) };
}

function changeStatus({ params, user, service: { db } }: UserCall): PromotionAnswer {
  const status = readChoice<PromotionStatus>(params.value('status'), [0, 1, 2, 3, 4]);
  const promoCode = params.number('promoCode');
  // What is gone already needs no deletion.
  if (status === DELETED && !findPromotion(db, promoCode)) return { success: true };
  // The promotion is read inside the transaction, so that the status is changed on the state that
  // was read.
  db.transaction(() => change(db, user, getPromotion(db, promoCode), status));
  return { success: true };
}

function locations(call: UserCall): PromotionAnswer {
  const { params, user, service } = call;
  // Whether users are included depends on the rank alone, not on the flag: a super user who asks
  // for his own promotions gets them as well.
  const asked = { owner: readOwner(call), promoCode: params.number('promoCode'), withUsers: user.superUser === 1 };
  return { success: true, locations: listShowings(service.db, asked) };
}
