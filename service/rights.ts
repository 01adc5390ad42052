import { emailKey } from './accounts.ts';
import { introduceGroups } from './acquaintances.ts';
import type { Database } from './database.ts';
import type { Settings } from './settings.ts';

export type Administrators = Pick<Settings, 'superUsers' | 'tenantAdmins'>;

/**
 * Who looks after the service and after the organisation is said by its settings alone: somebody whom they don't name
 * any more loses the right at the next start.
 */
export function grantRights(db: Database, { superUsers, tenantAdmins }: Administrators): void {
  db.transaction(() => {
    grant(db, 'superUser', superUsers);
    grant(db, 'tenantAdmin', tenantAdmins);
    introduceGroups(db);
  });
}

/** Clients hear only of those for whom something changes. */
function grant(db: Database, right: 'superUser' | 'tenantAdmin', addresses: readonly string[]): void {
  const named = 'ifnull(emailKey IN (SELECT value FROM json_each(?)), 0)';
  const keys = JSON.stringify(addresses.map(emailKey));
  if (!db.get(`SELECT 1 FROM users WHERE ${right} <> ${named}`, keys)) return;
  const sql = `UPDATE users SET ${right} = 1 - ${right}, rev = ?, settingsRev = ? WHERE ${right} <> ${named}`;
  db.change((rev) => db.run(sql, rev, rev, keys));
}
