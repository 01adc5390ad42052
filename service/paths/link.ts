/*
 * Gives a user the key of a new link, for an item or for none, and lets super users list the
 * places of links and delete or reset them. Users receive the tracking id as key, whereas the
 * super users' actions name a link by its numeric code.
 */
import { type Answer, DELETE_LINK, type LinkAnswer, RESET_LINK } from '../../src/core/protocol.ts';
import { Refused, type UserCall } from '../calls.ts';
import { memberItem } from '../items/item.ts';
import { deleteLink, issueLink, listLinkPlaces, resetLink } from '../links.ts';
import { superUserOnly, userPath } from '../path.ts';

/** Links that users share. Each carries a key of its own, which tells what it has brought. */
export default userPath('bin/link', { key, ...superUserOnly({ locations, changeStatus }) });

/** Only members invite to an item. */
function key({ params, user, service: { db } }: UserCall): LinkAnswer {
  // Membership is only checked when an item is named. Without one, the link is issued for no item
  // and the answer's itemCode is undefined.
  const item = params.value('itemCode') ? memberItem(db, params.number('itemCode'), user).item : undefined;
  const trackingId = issueLink(db, user.userCode, item?.itemCode);
  return { success: true, keys: { key: trackingId, itemCode: item?.itemCodePublic } };
}

function locations({ params, service: { db } }: UserCall): LinkAnswer {
  return { success: true, locations: listLinkPlaces(db, params.number('code')) };
}

function changeStatus({ params, service: { db } }: UserCall): Answer {
  const [status, linkCode] = [params.number('status'), params.number('code')];
  // No status is a default: a missing or unknown one ends in the refusal below, and nothing is
  // changed.
  if (linkCode === undefined) throw new Refused();
  if (status === DELETE_LINK) deleteLink(db, linkCode);
  else if (status === RESET_LINK) resetLink(db, linkCode);
  else throw new Refused();
  return { success: true };
}
