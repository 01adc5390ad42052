import type { FastifyInstance, FastifyRequest } from 'fastify';
import { getUser } from './accounts.ts';
import { DAY, type Database, HOUR, seconds } from './database.ts';
import { CLIENT_ERROR, type EventRow, REQUEST_ERROR, SERVER_ERROR } from './events.ts';
import { escapeMarkup, writePage } from './html.ts';
import { findSession, SESSION } from './sessions.ts';
import { utcTime } from './times.ts';

/** "client.log" holds what is new, "client_202612180000.log" what happened on a day. */
const FILE = /^(client|server)(?:_(\d{4})(\d\d)(\d\d)0000)?\.log$/;
const TYPES = { client: [CLIENT_ERROR, REQUEST_ERROR], server: [SERVER_ERROR] };
/** So far the clocks of the world are apart from ours: a day begins up to so many hours before, and ends after it. */
const [EAST, WEST] = [14 * HOUR, 12 * HOUR];
const MOST = 5000;

/** The errors of a day as a page, each with a place that links lead to. Only for who looks after the service. */
export function registerLogPage(app: FastifyInstance): void {
  app.get('/server/common/bin/logger.php', (request, reply) => {
    const { f: file } = request.query as { f?: unknown };
    const entries = isSuperUser(request) ? readLog(app.service.db, String(file ?? '')) : undefined;
    if (!entries) return reply.callNotFound();
    const shown = entries.length > 0 ? entries.map(writeEntry).join('') : '<p>Nothing has been logged.</p>';
    const page = writePage(String(file), shown);
    return reply.type('text/html; charset=utf-8').header('cache-control', 'no-store').send(page);
  });
}

function isSuperUser({ server, cookies }: FastifyRequest): boolean {
  const { db } = server.service;
  const login = findSession(db, cookies[SESSION]);
  return login !== undefined && getUser(db, login.userCode)?.superUser === 1;
}

/** Whoever asks names the day on his own calendar, which nobody else knows: some hours more are in it. */
function readLog(db: Database, file: string): EventRow[] | undefined {
  const [, name, year, month, date] = FILE.exec(file) ?? [];
  if (!name) return undefined;
  const day = year ? Date.UTC(Number(year), Number(month) - 1, Number(date)) / 1000 : undefined;
  const [from, to] = day === undefined ? [seconds() - DAY - HOUR, seconds() + 1] : [day - EAST, day + DAY + WEST];
  const types = TYPES[name as keyof typeof TYPES].join();
  const sql = `SELECT * FROM events WHERE createTime >= ? AND createTime < ? AND type IN (${types})
    ORDER BY createTime DESC, eventCode DESC LIMIT ${MOST}`;
  return db.all<EventRow>(sql, from, to);
}

function writeEntry({ eventCode, createTime, userCode, device, clientVersion, text }: EventRow): string {
  const about = [utcTime(createTime), userCode && `User ${userCode}`, device, clientVersion].filter(Boolean).join(', ');
  return `<article id="E_${eventCode}"><p class="about">${escapeMarkup(about)}</p><p>${escapeMarkup(text)}</p></article>`;
}
