/// <reference types="vite/client" />
import type { FastifyInstance } from 'fastify';
import { escapeMarkup, writePage } from './html.ts';
import type { SentMail } from './outbox.ts';
import style from './outbox-page.css?raw';
import type { Service } from './service.ts';

/** What a key is made for: the same one after a restart. */
const PURPOSE = 'outbox';

/**
 * Where the mails are that the service would have sent. They hold codes, and no request tells whether somebody at this
 * machine asks or a proxy for a stranger: so only those get there who have read what the start prints.
 */
export function outboxPath({ codes }: Pick<Service, 'codes'>): string {
  return `/outbox?key=${codes.hash('', PURPOSE)}`;
}

export function registerOutbox(app: FastifyInstance, { codes, outbox }: Service): void {
  app.get<{ Querystring: { key?: unknown } }>('/outbox', ({ query }, reply) => {
    if (!codes.isCode('', PURPOSE, String(query.key))) return reply.callNotFound();
    return reply.type('text/html; charset=utf-8').header('cache-control', 'no-store').send(page(outbox.mails));
  });
  app.get('/outbox.css', (_, reply) => reply.type('text/css').send(style));
}

function page(mails: SentMail[]): string {
  const shown = mails.length > 0 ? mails.map(article).join('') : '<p>No mail has been sent yet.</p>';
  return writePage('Outbox', shown, '<meta http-equiv="refresh" content="5">');
}

function article({ to, subject, text, time }: SentMail): string {
  const about = `To ${escapeMarkup(to)}, ${time.toTimeString().slice(0, 5)}`;
  return `<article><h2>${escapeMarkup(subject)}</h2><p class="about">${about}</p><p>${escapeMarkup(text)}</p></article>`;
}
