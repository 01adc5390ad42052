import type { BookingAnswer } from '../../src/core/protocol.ts';
import { findAddition, listNews, rememberAddition, withNews } from '../additions.ts';
import { Refused, type UserCall } from '../calls.ts';
import { seconds } from '../database.ts';
import type { BookingForm } from '../items/booking-period.ts';
import { addBooking, changeBooking, endBooking as endUseOf, hasBooking, removeBooking } from '../items/bookings.ts';
import { readNumber, refuseTooMany } from '../items/input.ts';
import { changeableItem, type Membership, memberItem, refuseLocked } from '../items/item.ts';
import { readLocalTime, readTimezone } from '../local-times.ts';
import { userPath } from '../path.ts';
import { issuePromotion } from '../promotions/showings.ts';

/** Bookings. Several at once are carried out all or none. */
export default userPath('calendarData', { insert, update, endBooking, delete: remove });

function insert(call: UserCall): BookingAnswer {
  const { params, user, service } = call;
  const answer = save(call, (membership, form) => addBooking(service.db, membership, form, clockOf(call)));
  // Whoever has booked leaves the form, so that there is room for a promotion.
  const adObject = params.flag('noAd')
    ? undefined
    : issuePromotion(service.db, user, service.settings.promotionsPerDay);
  return { ...answer, adObject };
}

function update(call: UserCall): BookingAnswer {
  return save(call, (membership, form) => {
    return changeBooking(call.service.db, membership, readNumber(form.shareCode), form, clockOf(call));
  });
}

/** Series that have begun already. All their past times are settled at once, and nobody else is answered meanwhile. */
const MOST_WITH_PAST = 20;

/**
 * What was saved before, under the same id, came without an answer: only what it says otherwise now is changed. What says
 * the same is done, also when nothing can be changed any more.
 */
function save(call: UserCall, write: (membership: Membership, form: BookingForm) => number): BookingAnswer {
  const { params, user, service } = call;
  const { db } = service;
  const insertId = params.value('insertId');
  const clock = clockOf(call);
  const hasPast = ({ interval, fromDate }: BookingForm): boolean =>
    Number(interval) > 0 && (readLocalTime(fromDate, clock) ?? 0) < seconds();
  return db.change(() => {
    const known = findAddition(db, user.userCode, insertId);
    const forms: BookingForm[] = [];
    const codes = eachBooking(call, memberItem, (membership, form, index) => {
      forms.push(form);
      refuseTooMany(forms.filter(hasPast), MOST_WITH_PAST);
      const code = known?.codes[index];
      const news = listNews(form, known?.said[index]);
      if (code !== undefined && news?.length === 0) return code;
      // It is new, or was deleted on another device before its user has corrected it here.
      if (code === undefined || !hasBooking(db, membership.item.itemCode, code)) {
        refuseLocked(membership);
        return write(membership, form);
      }
      const changed = { ...withNews(form, news), changeMode: undefined };
      return changeBooking(db, membership, code, changed, clock);
    });
    rememberAddition(db, user.userCode, insertId, codes, forms);
    return { success: true, firstId: codes[0] };
  });
}

function endBooking(call: UserCall): BookingAnswer {
  const [firstId] = eachBooking(call, changeableItem, (membership, form) => {
    return endUseOf(call.service.db, membership, readNumber(form.shareCode));
  });
  return { success: true, firstId };
}

function remove(call: UserCall): BookingAnswer {
  eachBooking(call, changeableItem, (membership, form) => {
    removeBooking(call.service.db, membership, readNumber(form.shareCode), form, clockOf(call));
    return 0;
  });
  return { success: true };
}

/** "data" holds a list of bookings for each item. */
function eachBooking(
  { params, user, service: { db } }: UserCall,
  findItem: typeof memberItem,
  write: (membership: Membership, form: BookingForm, index: number) => number,
): number[] {
  const data = Object.entries(params.json('data') ?? {});
  const entries = data.flatMap(([itemCode, forms]) =>
    (Array.isArray(forms) ? forms : []).map((form) => [itemCode, form]),
  );
  if (entries.length === 0) throw new Refused();
  refuseTooMany(entries);
  return db.change(() =>
    entries.map(([itemCode, form], index) => write(findItem(db, Number(itemCode), user), { ...form }, index)),
  );
}

function clockOf({ params }: UserCall) {
  return readTimezone(params.json('timezone'));
}
