import { LIFE_CYCLE, noteEvent, PAGE } from '../events.ts';
import { openPath } from '../path.ts';

/** Which page is used, while that is reported. Anybody may ask this, so it can't tell of any other kind of event. */
export default openPath('alive', ({ params, service: { db, settings } }) => {
  const type = params.number('type') === LIFE_CYCLE ? LIFE_CYCLE : PAGE;
  if (settings.tracking) noteEvent(db, { type, text: params.text('text').slice(0, 500) });
  return { success: true };
});
