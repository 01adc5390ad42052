/*
 * Counts an event of a promotion for the user who is logged in, and refuses the request when
 * countEvent reports that nothing was counted.
 */
import { Refused } from '../calls.ts';
import { readPosition } from '../items/input.ts';
import { userPath } from '../path.ts';
import { countEvent } from '../promotions/showings.ts';

/** A promotion was shown or tapped. */
export default userPath('adData', ({ params, user, service: { db } }) => {
  // Missing, empty, "null" and "undefined" mean shown; other values mean tapped.
  const event = params.value('adTapTime') ? 'tapTime' : 'showTime';
  const place = params.json('adLoc');
  const codes = { adShowCode: params.number('adShowCode'), adCode: params.number('adCode') };
  const isCounted = countEvent(db, user, codes, event, place ? readPosition(place) : undefined, params.value('tid'));
  if (!isCounted) throw new Refused();
  return { success: true };
});
