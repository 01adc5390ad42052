import type { LinkAnswer } from '../../src/core/protocol.ts';
import type { UserCall } from '../calls.ts';
import { memberItem } from '../items/item.ts';
import { issueLink } from '../links.ts';
import { userPath } from '../path.ts';

/** Links that users share. Each carries a key of its own, which tells what it has brought. */
export default userPath('bin/link', { key });

/** Only members invite to an item. */
function key({ params, user, service: { db } }: UserCall): LinkAnswer {
  const item = params.value('itemCode') ? memberItem(db, params.number('itemCode'), user).item : undefined;
  const trackingId = issueLink(db, user.userCode, item?.itemCode);
  return { success: true, keys: { key: trackingId, itemCode: item?.itemCodePublic } };
}
