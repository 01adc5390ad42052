import type { BookingAnswer } from '../../src/core/protocol.ts';
import { addOnce, saveOnce } from '../additions.ts';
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

function save(call: UserCall, write: (membership: Membership, form: BookingForm) => number): BookingAnswer {
  const { db } = call.service;
  const clock = clockOf(call);
  const hasPast = ({ interval, fromDate }: BookingForm): boolean =>
    Number(interval) > 0 && (readLocalTime(fromDate, clock) ?? 0) < seconds();
  let withPast = 0;
  const [firstId] = eachBooking(call, memberItem, (membership, form, id) => {
    if (hasPast(form) && ++withPast > MOST_WITH_PAST) throw new Refused();
    const find = (code: number) => hasBooking(db, membership.item.itemCode, code);
    return saveOnce(call, id, form, find, (news, known) => {
      if (known !== undefined) return changeBooking(db, membership, known, { ...news, changeMode: undefined }, clock);
      refuseLocked(membership);
      return write(membership, form);
    });
  });
  return { success: true, firstId };
}

function endBooking(call: UserCall): BookingAnswer {
  const [firstId] = eachBooking(call, changeableItem, (membership, form) => {
    return endUseOf(call.service.db, membership, readNumber(form.shareCode));
  });
  return { success: true, firstId };
}

function remove(call: UserCall): BookingAnswer {
  const { user, service } = call;
  eachBooking(call, changeableItem, (membership, form, id) => {
    // Under its id the same form may have changed the booking before, or deleted another part of the series.
    return addOnce(service.db, user.userCode, id && `delete ${form.deleteMode} ${id}`, () => {
      removeBooking(service.db, membership, readNumber(form.shareCode), form, clockOf(call));
      return 0;
    });
  });
  return { success: true };
}

/** "data" holds a list of bookings for each item. Each is written under an id of its own, if the client has sent one. */
function eachBooking(
  { params, user, service: { db } }: UserCall,
  findItem: typeof memberItem,
  write: (membership: Membership, form: BookingForm, id: string | undefined) => number,
): number[] {
  const insertId = params.value('insertId');
  const data = Object.entries(params.json('data') ?? {});
  const entries = data.flatMap(([itemCode, forms]) =>
    (Array.isArray(forms) ? forms : []).map((form) => [itemCode, form]),
  );
  if (entries.length === 0) throw new Refused();
  refuseTooMany(entries);
  return db.change(() =>
    entries.map(([itemCode, form], index) => {
      const id = insertId && index > 0 ? `${index} ${insertId}` : insertId;
      return write(findItem(db, Number(itemCode), user), { ...form }, id);
    }),
  );
}

function clockOf({ params }: UserCall) {
  return readTimezone(params.json('timezone'));
}
