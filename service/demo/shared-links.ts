/*
 * Gives recent events an address and tells how two links were shared, opened and followed. A link
 * has to be shared first, as its code is what the other steps write to.
 */
import type { User } from '../accounts.ts';
import { findPlace } from '../address-places.ts';
import { DAY, type Database, HOUR, seconds } from '../database.ts';
import { issueLink } from '../links.ts';

type People = Record<'mia' | 'ben' | 'noor' | 'tom', User>;

/** From which addresses people were there lately, and the links that some of them have shared. */
export function tellLinks(db: Database, { mia, ben, noor, tom }: People): void {
  db.run(
    "UPDATE events SET ip = '192.0.2.' || (userCode % 200) WHERE userCode > 0 AND createTime > ?",
    seconds() - 27 * DAY,
  );
  const find = (name: string): number | undefined =>
    db.get<{ itemCode: number }>('SELECT itemCode FROM items WHERE name = ?', name)?.itemCode;
  // Issues the link now and then dates it back. A name that no item has gives a link without an
  // item, not an error.
  const share = (owner: User, days: number, itemName?: string): number => {
    const trackingId = issueLink(db, owner.userCode, itemName ? find(itemName) : undefined);
    const sql = 'UPDATE links SET createTime = ? WHERE trackingId = ? RETURNING linkCode';
    return db.get<{ linkCode: number }>(sql, seconds() - days * DAY, trackingId)!.linkCode;
  };
  const open = (linkCode: number, hours: number, ip: string): void => {
    const [time, place] = [seconds() - hours * HOUR, findPlace(ip)!];
    db.run('UPDATE links SET showed = showed + 1, showTime = ? WHERE linkCode = ?', time, linkCode);
    db.run('REPLACE INTO linkShowings VALUES (?, ?, ?, ?)', linkCode, place.lat, place.lng, time);
  };
  const follow = (linkCode: number, hours: number, { userCode, lat, lng }: User): void => {
    db.insert('linkViews', { linkCode, userCode, lat, lng, createTime: seconds() - hours * HOUR });
  };
  // Days here, hours below: 12 days are 288 hours, so the first opening 250 hours ago comes after
  // the sharing.
  const van = share(mia, 12, 'Camper van');
  open(van, 250, '192.0.2.7');
  open(van, 190, '198.51.100.7');
  follow(van, 186, tom);
  open(van, 51, '203.0.113.7');
  const service = share(ben, 5);
  open(service, 100, '192.0.2.9');
  follow(service, 98, noor);
}
