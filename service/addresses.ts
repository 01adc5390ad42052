import type { FastifyInstance, FastifyRequest } from 'fastify';
import { isLoopback } from './settings.ts';

/** Where the client is on this machine: while it is developed, its pages have a server of their own. */
export function localAddress({ service, listeningOrigin }: FastifyInstance): string {
  const { development, port } = service.settings;
  return development ? `http://localhost:${port + 1}` : listeningOrigin;
}

/** Where those who get a mail find the client. What a request says about it may be anybody's address. */
export function publicAddress(app: FastifyInstance): string {
  return app.service.settings.publicAddress.replace(/\/$/, '') || localAddress(app);
}

/**
 * Whether somebody asks who sits at this machine. The name counts as well: a foreign page can give its own name the
 * address of this machine, and write what a proxy would say of the request. So only a request without any such word is
 * believed.
 */
export function isLocal({ raw, headers }: FastifyRequest): boolean {
  const isForwarded = Object.keys(headers).some((name) => /^(x-forwarded-|x-real-ip$|forwarded$|via$)/.test(name));
  const host = (headers.host ?? '').replace(/:\d+$/, '');
  const isHere = isLoopback(raw.socket.remoteAddress ?? '') && isLoopback(host);
  return isHere && !isForwarded && headers['sec-fetch-site'] !== 'cross-site';
}
