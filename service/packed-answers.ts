import { pipeline, Readable } from 'node:stream';
import { createGzip } from 'node:zlib';
import type { FastifyInstance } from 'fastify';
import type { Answer } from '../src/core/protocol.ts';
import type { Call } from './calls.ts';
import { joinPieces, packPieces, writeAnswer } from './written-lists.ts';

/** Shorter answers need no fewer packets when they are packed. */
const SHORTEST = 4096;
const PIECE = 64 * 1024;

/**
 * Packs long answers for all who can unpack them. A large tree goes out piece by piece, so that it is never in memory
 * a second time.
 */
export function packAnswers(app: FastifyInstance): void {
  app.addHook('onSend', async ({ headers, method }, reply, answer) => {
    const isLong = typeof answer === 'string' && answer.length >= SHORTEST;
    if (!isLong || method === 'HEAD' || reply.hasHeader('content-encoding')) return answer;
    reply.header('vary', 'accept-encoding');
    if (!acceptsGzip(headers['accept-encoding'])) return answer;
    reply.header('content-encoding', 'gzip').removeHeader('content-length');
    // Who breaks off needs no message.
    return pipeline(Readable.from(cut(answer)), createGzip(), () => {});
  });
}

/** What many people get is packed already. */
export async function sendAnswer({ request, reply }: Call['http'], answer: Answer): Promise<unknown> {
  const written = writeAnswer(answer);
  reply.type('application/json; charset=utf-8');
  if (typeof written === 'string') return written;
  reply.header('vary', 'accept-encoding');
  if (!acceptsGzip(request.headers['accept-encoding'])) return joinPieces(written);
  reply.header('content-encoding', 'gzip');
  return packPieces(written);
}

function acceptsGzip(accepted: string | string[] = ''): boolean {
  return /(^|[,\s])(gzip|\*)(?!\s*;\s*q=0(\.0*)?\s*(,|$))/i.test(String(accepted));
}

function* cut(text: string): Generator<Buffer> {
  for (let start = 0; start < text.length; ) {
    let end = start + PIECE;
    // A character outside the basic plane has two halves, which make no sense alone.
    if (/[\uD800-\uDBFF]/.test(text.charAt(end - 1))) end++;
    yield Buffer.from(text.slice(start, end));
    start = end;
  }
}
