import { networkInterfaces } from 'node:os';
import type { FastifyInstance, FastifyRequest } from 'fastify';
import { isLoopback } from './settings.ts';

/** Where this machine has the client: while it is developed, its pages have a server of their own. */
export function localAddress({ service, listeningOrigin }: FastifyInstance): string {
  const { development, port } = service.settings;
  if (development) return `http://localhost:${port + 1}`;
  // To listen everywhere is no address that anybody could open.
  return listeningOrigin.replace(/(?<=\/\/)(0\.0\.0\.0|\[::\])/, networkAddress);
}

/** What the others in the network call this machine. */
function networkAddress(): string {
  const found = Object.values(networkInterfaces()).flat();
  return found.find((entry) => entry?.family === 'IPv4' && !entry.internal)?.address ?? 'localhost';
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
