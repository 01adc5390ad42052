import { randomBytes } from 'node:crypto';
import type { FastifyInstance } from 'fastify';
import type { LinkPlace } from '../src/core/protocol.ts';
import type { User } from './accounts.ts';
import { findPlace } from './address-places.ts';
import { type Database, seconds } from './database.ts';
import { utcTime } from './times.ts';

/** Answers the key that a new link carries. */
export function issueLink(db: Database, userCode: number, itemCode?: number): string {
  const trackingId = randomBytes(9).toString('base64url');
  db.insert('links', { trackingId, userCode, itemCode: itemCode ?? null, createTime: seconds() });
  return trackingId;
}

/** Somebody has followed a link. Each user counts once. */
export function countFollower(db: Database, trackingId: string, { userCode, lat, lng }: User): void {
  const sql = `INSERT OR IGNORE INTO linkViews
    SELECT linkCode, ?, ?, ?, ? FROM links WHERE trackingId = ?`;
  db.run(sql, userCode, lat, lng, seconds(), trackingId);
}

/** Somebody has opened a link. He may have no account, so that only his address tells where he is. */
function countShowing(db: Database, trackingId: string, ip: string): void {
  const sql = 'UPDATE links SET showed = showed + 1, showTime = ? WHERE trackingId = ? RETURNING linkCode';
  const link = db.get<{ linkCode: number }>(sql, seconds(), trackingId);
  const place = link && findPlace(ip);
  if (place) db.run('REPLACE INTO linkShowings VALUES (?, ?, ?, ?)', link.linkCode, place.lat, place.lng, seconds());
}

/** A link with what became of it. */
export interface SharedLink {
  linkCode: number;
  trackingId: string;
  userCode: number;
  userName: string;
  itemCode: number | null;
  itemName: string | null;
  adShowCode: number | null;
  /** Of the promotion that it was in. */
  title: string | null;
  createTime: number;
  showed: number;
  viewed: number;
  lastActivity: number;
}

/** The one that was used last comes first. `codes`, as JSON: only those of these users, or only these links. */
export function listSharedLinks(db: Database, by: 'userCode' | 'linkCode', codes: string | null): SharedLink[] {
  const sql = `SELECT links.*, users.name AS userName, items.name AS itemName, promotions.title,
      (SELECT count(*) FROM linkViews WHERE linkViews.linkCode = links.linkCode) AS viewed,
      max(links.createTime, ifnull(links.showTime, 0),
        ifnull((SELECT max(createTime) FROM linkViews WHERE linkViews.linkCode = links.linkCode), 0)) AS lastActivity
    FROM links JOIN users ON users.userCode = links.userCode LEFT JOIN items ON items.itemCode = links.itemCode
      LEFT JOIN promotionShowings USING (adShowCode) LEFT JOIN promotions USING (promoCode)
    WHERE ? IS NULL OR links.${by} IN (SELECT value FROM json_each(?))
    ORDER BY lastActivity DESC, linkCode DESC`;
  return db.all<SharedLink>(sql, codes, codes);
}

interface Showing {
  lat: number;
  lng: number;
  title: string | null;
  time: number;
  isView: number;
}

/** Where links were opened and followed, the earliest first: one, or all of them. */
export function listLinkPlaces(db: Database, linkCode: number | null = null): LinkPlace[] {
  const sql = `SELECT lat, lng, title, time, isView FROM (
      SELECT linkCode, lat, lng, NULL AS title, createTime AS time, 0 AS isView FROM linkShowings
      UNION ALL SELECT linkCode, lat, lng, NULL, createTime, 1 FROM linkViews
      UNION ALL SELECT linkCode, promotionShowings.lat, promotionShowings.lng, title, promotionShowings.showTime, 0
        FROM links JOIN promotionShowings USING (adShowCode) JOIN promotions USING (promoCode)
    ) WHERE lat IS NOT NULL AND time IS NOT NULL AND (? IS NULL OR linkCode = ?) ORDER BY time`;
  return db.all<Showing>(sql, linkCode, linkCode).map(({ lat, lng, title, time, isView }) => ({
    LAT: lat,
    LNG: lng,
    LAST_ACTIVITY: utcTime(time),
    TITLE: title ?? '',
    SHOW_TIME: isView ? '' : utcTime(time),
  }));
}

/** It can still be followed, but nobody counts that. */
export function deleteLink(db: Database, linkCode: number): void {
  db.run('DELETE FROM links WHERE linkCode = ?', linkCode);
}

/** It is counted from the beginning. */
export function resetLink(db: Database, linkCode: number): void {
  db.transaction(() => {
    db.run('UPDATE links SET showed = 0, showTime = NULL WHERE linkCode = ?', linkCode);
    for (const table of ['linkViews', 'linkShowings']) db.run(`DELETE FROM ${table} WHERE linkCode = ?`, linkCode);
  });
}

/** Shared links name these pages. Both are the client, which knows from the rest of the link what to show. */
export function registerLinks(app: FastifyInstance): void {
  for (const page of ['/preview', '/app']) {
    app.get(page, ({ url, query, ip }, reply) => {
      const { tid } = query as { tid?: unknown };
      countShowing(app.service.db, String(tid ?? ''), ip);
      const [, parameters] = url.split(/\?(.*)/s);
      return reply.header('cache-control', 'no-store').redirect(parameters ? `/?${parameters}` : '/');
    });
  }
}
