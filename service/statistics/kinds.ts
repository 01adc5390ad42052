import { ADDED, CLIENT_ERROR, PAGE, REQUEST_ERROR, SERVER_ERROR } from '../events.ts';

/** What kinds of events the figures count, as conditions. */

export const IS_CLIENT_ERROR = `type IN (${CLIENT_ERROR}, ${REQUEST_ERROR})`;
export const IS_SERVER_ERROR = `type = ${SERVER_ERROR}`;
/** Everything that users do. */
export const IS_ACTIVITY = `type IN (${PAGE}, ${ADDED})`;
/** What they do for each other. */
export const IS_SHARING = `(type = ${ADDED} AND text NOT IN ('users', 'items'))`;
