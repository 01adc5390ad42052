/*
 * Measures how long a member's request for news takes after a booking change, for histories of 30,
 * 1825 and 3650 days. The app runs on a temporary folder and is asked through inject, without a
 * network port. Each case fills in its own item with 30 members before its bench is registered, so
 * the filling isn't measured. The runs then go round the members' sessions, with one change at the
 * start of each round.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { FastifyInstance } from 'fastify';
import { afterAll, bench, describe } from 'vitest';
import { addUser } from '../accounts.ts';
import { createApp } from '../app.ts';
import { DAY, type Database, seconds } from '../database.ts';
import { addLogin, openSession, SESSION } from '../sessions.ts';
import { noteChange } from './item.ts';
import { linkMember } from './members.ts';
import { addItem } from './save-item.ts';

const MEMBERS = 30;

const folder = mkdtempSync(join(tmpdir(), 'korvalta-'));
const app = await createApp({ dataFolder: folder, clientFolder: folder });
// The app is closed before its folder is deleted, since its data lies in there.
afterAll(async () => {
  await app.close();
  rmSync(folder, { recursive: true });
});

/** A van that somebody uses every day and fills up once a week. Answers its code and the sessions of its members. */
function fill(db: Database, days: number): { itemCode: number; sessions: string[] } {
  // Everything is saved in a single change, and its rev also goes into the costs.
  return db.change((rev) => {
    const users = Array.from({ length: MEMBERS }, (_, index) => {
      return addUser(db, { email: `member${index}-${days}@example.org`, password: '', langCode: 1 });
    });
    // The first user becomes the owner and has all bookings and costs; the other members only read
    // them.
    const [{ userCode }] = users as [(typeof users)[0]];
    const itemCode = addItem(db, users[0]!, { name: 'Van', info: '', config: { hasBookings: 1, hasCosts: 1 } });
    for (const user of users) {
      linkMember(db, itemCode, user.userCode, { invitation_accepted: true, request_accepted: true });
    }
    const own = { itemCode, userCode, split: `[${userCode}]`, info: 'To the lake and back' };
    const use = { ...own, splitReceiver: own.split, costsPer: 1 };
    // Counts backwards from now, so day 1 is yesterday and all bookings have begun.
    for (let day = 1; day <= days; day++) {
      const time = seconds() - day * DAY;
      const times = { createTime: time, modifyTime: time };
      const period = { fromDate: time, toDate: time + 3600, timezone: 'Europe/Berlin', closeTime: time + 3600 };
      db.insert('bookings', { ...use, ...times, ...period, interval: 0, bookingType: 0 });
      const flags = { savings: 0, movements: 1, bookings: 1 };
      // In 30 days this makes 4 costs, on days 7, 14, 21 and 28.
      if (day % 7 === 0) db.insert('costs', { ...own, ...times, ...flags, costType: 1, value: 5, valuta: time, rev });
    }
    const sessions = users.map((user) => openSession(db, addLogin(db, user.userCode, 'web').login));
    return { itemCode, sessions };
  });
}

async function hear(server: FastifyInstance, session: string, since: number): Promise<void> {
  const url = `/app/1.8/treeData`;
  const headers = { 'accept-encoding': 'gzip', 'content-type': 'application/x-www-form-urlencoded' };
  const payload = `sy_ts=${since}&sy_id=${Number.MAX_SAFE_INTEGER}`;
  await server.inject({ method: 'POST', url, headers, payload, cookies: { [SESSION]: session } });
}

/** What one more booking costs for each member, who gets the list of all of them. */
describe('a member hears of a booking', () => {
  const { db } = app.service;
  for (const [name, days] of [
    ['after a month', 30],
    ['after 5 years', 5 * 365],
    ['after 10 years', 10 * 365],
  ] as const) {
    const { itemCode, sessions } = fill(db, days);
    // Read after the filling, so that the clients start out knowing all of it.
    let since = db.revision;
    let next = 0;
    bench(name, async () => {
      // Runs 1, 31, 61 and so on make a change, and since is the revision just before it. As next
      // is already raised, run 1 asks as member 1, run 29 as member 29 and run 30 as member 0:
      // each hears of a change once. No booking is inserted, so the list keeps its length.
      if (next++ % MEMBERS === 0) {
        since = db.revision;
        db.change((rev) => noteChange(db, itemCode, rev, 'shares'));
      }
      await hear(app, sessions[next % MEMBERS]!, since);
    });
  }
});
