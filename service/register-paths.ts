/// <reference types="vite/client" />
import { setImmediate as nextTurn } from 'node:timers/promises';
import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify';
import type { Call } from './calls.ts';
import { readParts } from './forms.ts';
import { InTurn } from './in-turn.ts';
import { sendAnswer } from './packed-answers.ts';
import { Params } from './params.ts';
import type { Path } from './path.ts';
import type { Service } from './service.ts';
import { findSession, SESSION } from './sessions.ts';
import { acceptedTags } from './texts.ts';
import { keepUp } from './upkeep.ts';

/** Every file in paths/ is one path: its default export. */
const files = import.meta.glob<Path>(['./paths/*.ts', '!./paths/*.test.ts'], { eager: true, import: 'default' });

export function registerPaths(app: FastifyInstance, service: Service, paths = Object.values(files)): void {
  for (const { name, method, answer, perMinute, longestOfStrangers } of paths) {
    // The client leaves the version out of the address of a common path.
    const url = name.startsWith('bin/') ? `/app/${name.slice(4)}` : `/app/:version/${name}`;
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
        await letOthersIn(request);
        keepUp(service);
        return sendAnswer(call.http, await answer(call));
      },
    });
  }
}

const turns = new InTurn();

/** Whoever sends many requests at once doesn't have them answered in one go: those of others come in between. */
function letOthersIn({ cookies, ip, server: { service } }: FastifyRequest): Promise<void> {
  const { userCode } = findSession(service.db, cookies[SESSION]) ?? {};
  return turns.run(String(userCode ?? ip), () => nextTurn());
}

async function readCall(service: Service, request: FastifyRequest, reply: FastifyReply): Promise<Call> {
  const { fields, file } = request.isMultipart()
    ? await readParts(request)
    : { fields: request.method === 'GET' ? request.query : request.body, file: undefined };
  const languages = acceptedTags(request.headers['accept-language']);
  return { service, params: new Params(fields), file, languages, http: { request, reply } };
}
