/// <reference types="vite/client" />
import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify';
import type { Call } from './calls.ts';
import { enter, letOthersIn } from './fair-share.ts';
import { findLogIn, readParts } from './forms.ts';
import { sendAnswer } from './packed-answers.ts';
import { Params } from './params.ts';
import type { Path } from './path.ts';
import type { Service } from './service.ts';
import { acceptedTags } from './texts.ts';
import { keepUp } from './upkeep.ts';

/** Every file in paths/ is one path: its default export. */
const files = import.meta.glob<Path>(['./paths/*.ts', '!./paths/*.test.ts'], { eager: true, import: 'default' });

/**
 * Adds one route for each path, by default for all that were found in the folder. A name such as
 * bin/x is served at /app/x, any other, say treeData, at /app/:version/treeData.
 */
export function registerPaths(app: FastifyInstance, service: Service, paths = Object.values(files)): void {
  for (const { name, method, answer, perMinute, longestOfStrangers } of paths) {
    // The client leaves the version out of the address of a common path.
    const url = name.startsWith('bin/') ? `/app/${name.slice(4)}` : `/app/:version/${name}`;
    // A path with perMinute gets that limit for each minute and isn't marked as one for users; a
    // path without it has no limit here and is marked.
    app.route({
      method,
      url,
      config: {
        rateLimit: perMinute ? { max: perMinute, timeWindow: 60_000 } : false,
        isForUsers: perMinute === undefined,
        longestOfStrangers,
      },
      handler: async (request, reply) => {
        const call = await readCall(service, request, reply);
        // The fields have to be read before this, as the log-in may be among them.
        const login = findLogIn(request, call.params.toJSON());
        if (login) await enter(login.userCode, reply.raw);
        // Requests of one log-in share a key wherever they come from; without a log-in the address
        // is the key.
        await letOthersIn(String(login?.userCode ?? request.ip));
        // They may come from many addresses, and be one.
        if (!login) await letOthersIn('strangers');
        keepUp(service);
        // The answer is awaited first: when it throws, sendAnswer isn't reached.
        return sendAnswer(call.http, await answer(call));
      },
    });
  }
}

async function readCall(service: Service, request: FastifyRequest, reply: FastifyReply): Promise<Call> {
  // Only a multipart request can bring a file. A GET has its fields in the query, other methods in
  // the body.
  const { fields, file } = request.isMultipart()
    ? await readParts(request)
    : { fields: request.method === 'GET' ? request.query : request.body, file: undefined };
  const languages = acceptedTags(request.headers['accept-language']);
  return { service, params: new Params(fields), file, languages, http: { request, reply } };
}
