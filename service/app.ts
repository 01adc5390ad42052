import cookie from '@fastify/cookie';
import rateLimit from '@fastify/rate-limit';
import fastify, { type FastifyInstance, type FastifyRequest } from 'fastify';
import { measureAnswers } from './answer-times.ts';
import { registerAvatars } from './avatars.ts';
import { Refused } from './calls.ts';
import { registerFiles } from './client-files.ts';
import { followRequests, noteEvent, noteIfPossible, SERVER_ERROR } from './events.ts';
import { readForms } from './forms.ts';
import { registerLinks } from './links.ts';
import { registerLogPage } from './log-page.ts';
import { registerNewsMails } from './news-mails.ts';
import { registerOutbox } from './outbox-page.ts';
import { packAnswers } from './packed-answers.ts';
import { registerPaths } from './register-paths.ts';
import { Service } from './service.ts';
import { readSettings, type Settings } from './settings.ts';

declare module 'fastify' {
  interface FastifyInstance {
    service: Service;
  }
}

/** Milliseconds in which a request has come, also with a picture over a slow line. */
const SENDING = 5 * 60 * 1000;
/** Milliseconds that answers under way have when the service ends. */
const ANSWERING = 1000;

/**
 * The whole service over one data folder, ready to listen. There can be as many as one likes, each over its own folder.
 * Closing it finishes the requests that are under way and closes the database.
 */
export async function createApp(settings: Partial<Settings> = {}): Promise<FastifyInstance> {
  const service = new Service({ ...readSettings(), ...settings });
  // A proxy on this machine may say for whom it asks, and that it speaks https.
  const app = fastify({ trustProxy: 'loopback', requestTimeout: SENDING, connectionTimeout: SENDING });
  app.decorate('service', service);
  app.addHook('onClose', async () => service.close());
  // A connection stays open after its answer: one that was still busy would hold up the end for more than a minute.
  app.addHook('preClose', async () => void setTimeout(() => app.server.closeAllConnections(), ANSWERING).unref());
  app.addHook('onRequest', async (request, reply) => {
    if (!isForeign(request)) return;
    tellOfProxy(request);
    return reply.code(403).send({ success: false });
  });
  answerErrors(app, service);
  packAnswers(app);

  await app.register(cookie);
  await readForms(app);
  await app.register(rateLimit, { global: false });
  followRequests(app);
  measureAnswers(app, service.db);
  registerPaths(app, service);
  registerAvatars(app);
  registerOutbox(app, service);
  registerLinks(app);
  registerLogPage(app);
  registerNewsMails(app);
  registerFiles(app, service);
  return app;
}

/** Whether another site's page sends a request to the service, in the name of whoever looks at it. */
function isForeign({ headers, url, host }: FastifyRequest): boolean {
  if (!url.startsWith('/app/')) return false;
  const site = headers['sec-fetch-site'];
  if (site === 'cross-site' || site === 'same-site') return true;
  return headers.origin !== undefined && headers.origin.replace(/^https?:\/\//, '') !== host;
}

let hasToldOfProxy = false;

/** Where the browser knows that it's the same site, a proxy has changed the name: then nobody gets further than the start. */
function tellOfProxy({ headers }: FastifyRequest): void {
  if (hasToldOfProxy || headers['sec-fetch-site'] !== 'same-origin') return;
  hasToldOfProxy = true;
  console.error(`Requests of ${JSON.stringify(headers.origin)} are refused: the proxy has to pass on "Host".`);
}

/** Clients read every answer as JSON, and a log holds no parameters: they may be secret. */
function answerErrors(app: FastifyInstance, { db }: Service): void {
  app.setNotFoundHandler((_, reply) => reply.code(404).send({ success: false }));
  app.setErrorHandler<Error & { statusCode?: number }>((error, request, reply) => {
    if (error instanceof Refused) return reply.code(200).send({ success: false, ...error.answer });
    const status = error.statusCode ?? 500;
    if (status >= 500) {
      const place = `${request.method} ${request.routeOptions.url}`;
      console.error(`${place}:`, error);
      noteIfPossible(() => noteEvent(db, { type: SERVER_ERROR, text: `${place}: ${error}` }));
    }
    return reply.code(status).send({ success: false });
  });
}
