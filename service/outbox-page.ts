/// <reference types="vite/client" />
import type { FastifyInstance } from 'fastify';
import { isLocal } from './addresses.ts';
import { escapeMarkup, writePage } from './html.ts';
import type { Outbox, SentMail } from './outbox.ts';
import style from './outbox-page.css?raw';

/** Shows the mails that the service would have sent. They hold codes, so only this machine may read them. */
export function registerOutbox(app: FastifyInstance, outbox: Outbox): void {
  app.get('/outbox', (request, reply) => {
    if (!isLocal(request)) return reply.callNotFound();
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
