import { type Answer, EVERYBODY } from '../../src/core/protocol.ts';
import type { UserCall } from '../calls.ts';
import { userPath } from '../path.ts';

/** Older messages of a conversation. They come with what has changed. */
export default userPath('chatData', ({ params, sync }: UserCall): Answer => {
  sync.older = {
    itemCode: params.number('itemCode') ?? 0,
    otherCode: params.number('userCode') || EVERYBODY,
    before: params.number('oldestMessage') ?? Number.MAX_SAFE_INTEGER,
  };
  return { success: true };
});
