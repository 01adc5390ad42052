/// <reference types="vite/client" />
import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify';
import type { Call } from './calls.ts';
import { Params } from './params.ts';
import type { Path } from './path.ts';
import type { Service } from './service.ts';
import { acceptedTags } from './texts.ts';
import { keepUp } from './upkeep.ts';

/** Every file in paths/ is one path: its default export. */
const files = import.meta.glob<Path>(['./paths/*.ts', '!./paths/*.test.ts'], { eager: true, import: 'default' });

export function registerPaths(app: FastifyInstance, service: Service, paths = Object.values(files)): void {
  for (const { name, method, answer, perMinute } of paths) {
    // The client leaves the version out of the address of a common path.
    const url = name.startsWith('bin/') ? `/app/${name.slice(4)}` : `/app/:version/${name}`;
    app.route({
      method,
      url,
      config: { rateLimit: perMinute ? { max: perMinute, timeWindow: 60_000 } : false },
      handler: async (request, reply) => {
        const call = await readCall(service, request, reply);
        keepUp(service);
        return answer(call);
      },
    });
  }
}

async function readCall(service: Service, request: FastifyRequest, reply: FastifyReply): Promise<Call> {
  const { values, file } = request.isMultipart()
    ? await readParts(request)
    : { values: request.method === 'GET' ? request.query : request.body, file: undefined };
  const languages = acceptedTags(request.headers['accept-language']);
  return { service, params: new Params(values), file, languages, http: { request, reply } };
}

async function readParts(request: FastifyRequest): Promise<{ values: Record<string, unknown>; file?: Buffer }> {
  const values: Record<string, unknown> = {};
  let file: Buffer | undefined;
  try {
    for await (const part of request.parts()) {
      if (part.type === 'file') file = await part.toBuffer();
      else values[part.fieldname] = part.value;
    }
  } catch (cause) {
    // The upload broke off, or it is too large.
    throw Object.assign(new Error('The upload cannot be read', { cause }), { statusCode: 400 });
  }
  return { values, file };
}
