import { noteEvent } from '../events.ts';
import { openPath } from '../path.ts';

/** Which page is used, while that is reported. */
export default openPath('alive', ({ params, service: { db, settings } }) => {
  if (settings.tracking) noteEvent(db, { type: params.number('type') ?? 0, text: params.text('text').slice(0, 500) });
  return { success: true };
});
