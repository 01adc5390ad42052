import type { Code } from '../../base/code.ts';
import type { Booking, Cost, MemberEntry, Movement } from '../../core/protocol.ts';
import type { Item } from '../item.ts';

/** Records of an item as the service sends them, with as much in them as a test needs. */
interface Records {
  members?: { userCode: Code; name?: string }[];
  bookings?: object[];
  costs?: object[];
  movements?: object[];
}

export function setRecords(item: Item, { members = [], bookings, costs, movements }: Records): void {
  const joined = { invitation_accepted: true, request_accepted: true };
  for (const member of members) item.setUser({ ...joined, ...member } as MemberEntry);
  if (movements) item.setMovement({ objectDirty: true, objectTrackingDirty: false, object: movements as Movement[] });
  if (bookings) item.setShares({ objectDirty: true, object: bookings as Booking[] });
  if (costs) item.setCosts({ objectDirty: true, objectCosts: costs as Cost[] });
}
