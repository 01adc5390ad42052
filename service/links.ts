import { randomBytes } from 'node:crypto';
import type { FastifyInstance } from 'fastify';
import type { User } from './accounts.ts';
import { type Database, seconds } from './database.ts';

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

/** Shared links name these pages. Both are the client, which knows from the rest of the link what to show. */
export function registerLinks(app: FastifyInstance): void {
  for (const page of ['/preview', '/app']) {
    app.get(page, ({ url, query }, reply) => {
      const { tid } = query as { tid?: unknown };
      app.service.db.run('UPDATE links SET showed = showed + 1 WHERE trackingId = ?', String(tid ?? ''));
      const [, parameters] = url.split(/\?(.*)/s);
      return reply.header('cache-control', 'no-store').redirect(parameters ? `/?${parameters}` : '/');
    });
  }
}
