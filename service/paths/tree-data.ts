import { userPath } from '../path.ts';
import { buildSync } from '../sync.ts';

/** What has changed. Only a synchronisation time in this answer lets the client ask again by itself. */
export default userPath('treeData', ({ service, sync }) => ({ success: true, sync: buildSync(service.db, sync) }));
