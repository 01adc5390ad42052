import type { SyncEntry } from '../../src/core/protocol.ts';
import { Refused } from '../calls.ts';
import type { Database } from '../database.ts';
import type { SyncRequest } from '../sync-subject.ts';
import { readFlag } from './input.ts';
import type { MemberRow, Membership } from './item.ts';

const settings = ['emailNotification', 'pushNotification'];

/** Which news of an item reach a member when he isn't using the client. */
export function changeNoticeSetting(db: Database, { member }: Membership, name: string, value: unknown): void {
  if (!settings.includes(name)) throw new Refused();
  const sql = `UPDATE members SET ${name} = ?, settingsRev = ? WHERE memberCode = ?`;
  db.change((rev) => db.run(sql, readFlag(value), rev, member.memberCode));
}

/** Only what has changed since: the items bring these settings as well. */
export function noticeSettingsEntries(db: Database, { userCode, since }: SyncRequest): SyncEntry[] {
  if (since === 0) return [];
  const sql = 'SELECT * FROM members WHERE userCode = ? AND settingsRev > ? AND removed = 0';
  return db.all<MemberRow>(sql, userCode, since).map(({ itemCode, emailNotification, pushNotification }) => {
    return { code: 13, object: { itemCode, settings: { emailNotification, pushNotification } } };
  });
}
