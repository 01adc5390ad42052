import type { Answer } from '../../src/core/protocol.ts';
import type { UserCall } from '../calls.ts';
import { memberItem } from '../items/item.ts';
import { changeNoticeSetting } from '../items/notice-settings.ts';
import { userPath } from '../path.ts';
import { explained } from '../refusals.ts';

/** Which news of an item a member gets by mail and on his phone. The action names the setting. */
export default userPath('itemUserSettings', explained(change));

function change({ params, user, service: { db } }: UserCall): Answer {
  const membership = memberItem(db, params.number('itemCode'), user);
  changeNoticeSetting(db, membership, params.text('action'), params.value('value'));
  return { success: true };
}
