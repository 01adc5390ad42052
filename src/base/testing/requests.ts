import type { Controllers } from '../registry.ts';

/** What the client asks the service, also for the floors below the one that sends it. */
export type ServerRequest = Parameters<Controllers['controllerApp']['send']>[0];

type Answer = Parameters<NonNullable<ServerRequest['callbackFunction']>>[0];

/** Answers as the service does: with success, unless `reply` says otherwise. */
export function answerRequest(request: ServerRequest | undefined, reply: Partial<Answer> = {}): void {
  if (!request) throw new Error('The service was asked nothing');
  request.callbackFunction?.({ success: true, ...reply }, undefined, request.params ?? {});
}
