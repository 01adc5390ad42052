import { openPath } from '../path.ts';

/** The client tells which synchronisation time it has taken. Nothing depends on it: every request names its own. */
export default openPath('sync', () => ({ success: true }), { perMinute: 0 });
