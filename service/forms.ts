import { parse } from 'node:querystring';
import { Readable } from 'node:stream';
import formbody from '@fastify/formbody';
import multipart from '@fastify/multipart';
import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify';
import { Refused } from './calls.ts';
import { enter } from './fair-share.ts';
import { byToken } from './identity.ts';
import { Params } from './params.ts';
import { findSession, type Login, SESSION } from './sessions.ts';

/** What requests bring, and how much of it: nobody's form may fill the memory or keep the others waiting. */

declare module 'fastify' {
  interface FastifyInstance {
    /** Files that are in memory until their requests are answered, by who sends them. */
    uploads: Map<FastifyRequest, number>;
  }
  interface FastifyContextConfig {
    /** So many bytes of a form are enough before somebody has logged in. */
    longestOfStrangers?: number;
    /** Only who has logged in is answered. */
    isForUsers?: boolean;
  }
}

const KILOBYTE = 1024;
const LONGEST = 4 * KILOBYTE * KILOBYTE;
const LONGEST_OF_STRANGERS = 64 * KILOBYTE;
const LONGEST_FILE = 20 * KILOBYTE * KILOBYTE;
/** Beside a file. */
const LONGEST_FIELDS = 100 * KILOBYTE;
const MOST_FIELDS = 1000;
/** Of one user at the same time. */
const MOST_UPLOADS = 20;

export type Fields = Record<string, unknown>;

export async function readForms(app: FastifyInstance): Promise<void> {
  // Clients send nothing else.
  app.removeAllContentTypeParsers();
  await app.register(formbody, { bodyLimit: LONGEST, parser: (form) => readFields(form) });
  const limits = { fieldSize: LONGEST_FIELDS, parts: MOST_FIELDS, fileSize: LONGEST_FILE, files: 1 };
  await app.register(multipart, { limits });
  app.decorate('uploads', new Map());
  app.addHook('onSend', async (request) => void app.uploads.delete(request));
  app.addHook('preParsing', async (request, reply, payload) => {
    // What comes in parts is read part by part.
    const isWhole = /^(?!multipart\/)/i.test(request.headers['content-type'] ?? 'multipart/');
    return isWhole ? Readable.from(readWhole(request, reply, payload)) : payload;
  });
}

const [PLUS, SPACE] = Buffer.from('+ ');

function readFields(form: string): Fields {
  // Spaces are sent as pluses. The parser takes a second for a text of nothing else.
  const bytes = Buffer.from(form);
  for (let at = 0; at < bytes.length; at++) if (bytes[at] === PLUS) bytes[at] = SPACE!;
  const fields = parse(String(bytes), '&', '=', { maxKeys: MOST_FIELDS + 1 });
  if (Object.values(fields).flat().length > MOST_FIELDS) throw tooLong();
  return fields;
}

/**
 * A long form goes on only when it's known who sends it, by its beginning at the latest, and when he has few others under
 * way. Whoever is refused is heard out: then he reads why.
 */
async function* readWhole(
  request: FastifyRequest,
  reply: FastifyReply,
  payload: AsyncIterable<Buffer>,
): AsyncGenerator<Buffer> {
  const { longestOfStrangers = LONGEST_OF_STRANGERS } = request.routeOptions.config;
  let [beginning, length, isRefused, isKnown] = ['', 0, false, false];
  for await (const chunk of payload) {
    length += chunk.length;
    if (!isKnown && !isRefused) {
      beginning += chunk.toString('latin1');
      const login = length > longestOfStrangers ? findLogIn(request, parse(beginning)) : undefined;
      isKnown = login !== undefined;
      isRefused = length > longestOfStrangers && !isKnown;
      if (login) await enter(login.userCode, reply.raw);
    }
    if (!isRefused) yield chunk;
  }
  if (isRefused) throw refuse(request);
}

/** The fields of a form in parts, and its file. */
export async function readParts(request: FastifyRequest): Promise<{ fields: Fields; file?: Buffer }> {
  const fields: Fields = {};
  let file: Buffer | undefined;
  let length = 0;
  let refusal: Error | undefined;
  try {
    for await (const part of request.parts()) {
      if (part.type === 'file') {
        refusal = refuseUpload(request, fields);
        if (refusal) part.file.resume();
        else file = await part.toBuffer();
      } else {
        length += JSON.stringify(part.value).length;
        if (part.valueTruncated || length > LONGEST_FIELDS) throw tooLong();
        fields[part.fieldname] = part.value;
      }
    }
  } catch (cause) {
    // What is still to come is kept nowhere.
    request.raw.unpipe().resume();
    throw Object.assign(new Error('The upload cannot be read', { cause }), { statusCode: 400 });
  }
  if (refusal) throw refusal;
  return { fields, file };
}

/** Counts the file or answers, before it is read, why it can't be taken. */
function refuseUpload(request: FastifyRequest, fields: Fields): Error | undefined {
  const { uploads } = request.server;
  const userCode = findLogIn(request, fields)?.userCode;
  if (userCode === undefined) return refuse(request);
  if ([...uploads.values()].filter((code) => code === userCode).length >= MOST_UPLOADS) return new Refused();
  uploads.set(request, userCode);
}

/** Known by the session or, without one, by the log-in that the fields name. */
export function findLogIn({ cookies, server: { service } }: FastifyRequest, fields?: unknown): Login | undefined {
  const login = findSession(service.db, cookies[SESSION]);
  return login ?? (fields === undefined ? undefined : byToken({ params: new Params(fields), service })?.login);
}

/** Whose log-in has ended hears of that, as with any other request. */
function refuse({ routeOptions }: FastifyRequest): Error {
  return routeOptions.config.isForUsers ? new Refused({ code: 0 }) : tooLong();
}

function tooLong(): Error {
  return Object.assign(new Error('The form is too long'), { statusCode: 413 });
}
