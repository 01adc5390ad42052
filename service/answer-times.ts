/*
 * Adds up how long answers to requests under /app/ take, and stores the average in milliseconds as
 * an event. No timer runs: the first such answer at least an hour after the last start triggers
 * it, and closing stores the rest.
 */
import type { FastifyInstance } from 'fastify';
import { type Database, seconds } from './database.ts';
import { ANSWER_TIME, noteIfPossible } from './events.ts';

/** Seconds */
const PERIOD = 60 * 60;

/** Keeps how long answers take, as an average of each hour in which there were any. */
export function measureAnswers(app: FastifyInstance, db: Database): void {
  let [began, count, time] = [seconds(), 0, 0];
  const keep = (): void => {
    // Closing may find nothing counted, and 0 / 0 would be stored as "NaN".
    if (count === 0) return;
    const text = (time / count).toFixed(1);
    const event = { type: ANSWER_TIME, text, device: '', clientVersion: '', createTime: seconds() };
    noteIfPossible(() => db.insert('events', event));
    [began, count, time] = [seconds(), 0, 0];
  };
  app.addHook('onResponse', async ({ url }, reply) => {
    if (!url.startsWith('/app/')) return;
    count++;
    time += reply.elapsedTime;
    if (seconds() - began >= PERIOD) keep();
  });
  app.addHook('preClose', async () => keep());
}
