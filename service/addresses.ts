import type { FastifyInstance } from 'fastify';

/** Where the client is on this machine: while it is developed, its pages have a server of their own. */
export function localAddress({ service, listeningOrigin }: FastifyInstance): string {
  const { development, port } = service.settings;
  return development ? `http://localhost:${port + 1}` : listeningOrigin;
}

/** Where those who get a mail find the client. What a request says about it may be anybody's address. */
export function publicAddress(app: FastifyInstance): string {
  return app.service.settings.publicAddress || localAddress(app);
}
