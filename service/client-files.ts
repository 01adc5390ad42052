import { existsSync, mkdirSync } from 'node:fs';
import { join, resolve, sep } from 'node:path';
import fastifyStatic, { type SetHeadersResponse } from '@fastify/static';
import type { FastifyInstance } from 'fastify';
import { DAY } from './database.ts';
import type { Service } from './service.ts';
import type { Settings } from './settings.ts';

/**
 * A picture that the browser has is shown before it is asked for again. Within a week it's there without a connection,
 * too: browsers show an outdated one only once unless they hear that it's still the same.
 */
const SHOWN_AT_ONCE = `public, max-age=${7 * DAY}, stale-while-revalidate=31536000`;

/** The built client, the users' pictures and the client's correction script. */
export function registerFiles(app: FastifyInstance, { settings, pictures }: Service): void {
  const policy = contentPolicy(settings);
  app.addHook('onSend', async (_, reply) => {
    reply.header('content-security-policy', policy).header('x-content-type-options', 'nosniff');
  });

  const client = resolve(settings.clientFolder);
  // While the client is developed, its pages come from the development server.
  if (existsSync(join(client, 'index.html'))) {
    const assets = join(client, 'assets') + sep;
    const setHeaders = (response: SetHeadersResponse, path: string) => {
      const isFinal = path.startsWith(assets);
      cache(response, isFinal);
      if (!isFinal && /\.(jpg|png)$/.test(path)) response.setHeader('cache-control', SHOWN_AT_ONCE);
    };
    app.register(fastifyStatic, { root: client, cacheControl: false, preCompressed: true, setHeaders });
  }

  const common = { decorateReply: false, index: false, cacheControl: false } as const;
  const kept = (response: SetHeadersResponse) => cache(response, true);
  app.register(fastifyStatic, { ...common, root: resolve(pictures.folder), prefix: '/kvi/', setHeaders: kept });
  const overwrites = resolve(settings.dataFolder, 'overwrites');
  mkdirSync(overwrites, { recursive: true });
  app.register(fastifyStatic, { ...common, root: overwrites, prefix: '/app/overwrites/' });
}

/** Files whose name changes with their content are never asked for again; all others are, each time. */
function cache(response: SetHeadersResponse, isFinal: boolean): void {
  response.setHeader('cache-control', isFinal ? 'public, max-age=31536000, immutable' : 'no-cache');
  response.setHeader('vary', 'accept-encoding');
}

/** Only the client's own files run or style anything, so that no text can become a script. */
function contentPolicy({ tileAddress, embeddedBy }: Settings): string {
  const policy = {
    'default-src': "'none'",
    'script-src': "'self'",
    'style-src': "'self'",
    'img-src': `'self' data: blob: ${originOf(tileAddress)}`,
    'media-src': "'self'",
    'font-src': "'self'",
    'connect-src': "'self'",
    'worker-src': "'self'",
    'manifest-src': "'self'",
    'base-uri': "'none'",
    'form-action': "'self'",
    'frame-ancestors': `'self' ${embeddedBy.join(' ')}`,
  };
  return Object.entries(policy)
    .map(([name, value]) => `${name} ${value.trim()}`)
    .join('; ');
}

/** "https://{s}.tiles.example/{z}/{x}/{y}.png" comes from "https://*.tiles.example". */
function originOf(tileAddress: string): string {
  return tileAddress.match(/^https?:\/\/[^/\s;,]+/)?.[0].replace(/^(https?:\/\/)\{\w+\}\./, '$1*.') ?? '';
}
