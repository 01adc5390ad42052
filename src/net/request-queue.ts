import { DelayedTask } from '../base/delayed-task.ts';
import { logError } from '../core/log.ts';
import { WAITING_ERROR } from '../core/protocol.ts';
import type { Params, ServerRequest } from './request.ts';

const BLOCK_LIMIT = 15_000;
const DURATIONS_KEPT = 16;

export interface ActiveRequest {
  url: string;
  requestId?: number;
  params: Params;
  request: ServerRequest;
}

/** The requests that wait, those on their way, and the block that makes the others wait. */
export class RequestQueue {
  requestQueue: ServerRequest[] = [];
  activeRequests: ActiveRequest[] = [];
  requestDurations: { url: string; duration: number }[] = [];
  averageRequestDuration?: number;
  /** The others wait for its answer. */
  private blocker?: ServerRequest;
  private blockFallBack?: DelayedTask;

  constructor(
    private send: (request: ServerRequest) => unknown,
    private maySend: (request: ServerRequest) => boolean,
  ) {}

  get blockingRequests(): boolean {
    return this.blocker !== undefined;
  }

  /** Whether the second request has everything that the first one has. */
  compareRequests(first: ServerRequest, second: ServerRequest): boolean {
    if (first.url !== second.url) return false;
    if (!first.params || !second.params) return first.params === second.params;
    const { params } = second;
    return Object.entries(first.params).every(([name, value]) => isSameValue(value, params[name]));
  }

  /**
   * Of a request and its repeat only one waits, and its caller hears the answer: the later one, since the screen that has
   * asked first may be gone. Once another one to the same path waits behind that, it is no repeat: somebody has switched
   * on, off and on again. Answers the request that was dropped.
   */
  addRequestToRequestQueue(request: ServerRequest): ServerRequest | undefined {
    const index = this.requestQueue.findLastIndex(({ url }) => url === request.url);
    const last = this.requestQueue[index];
    const isSame = (other: ServerRequest): boolean =>
      other.file === request.file && this.compareRequests(other, request) && this.compareRequests(request, other);
    if (!last || !isSame(last)) {
      this.requestQueue.push(request);
      return undefined;
    }
    if (last.callbackFunction && !request.callbackFunction) return request;
    this.requestQueue[index] = request;
    return last;
  }

  /** What may not be sent now goes on waiting. */
  processRequestQueue(): void {
    for (let waiting = this.requestQueue.length; waiting > 0 && !this.blockingRequests; waiting--) {
      const request = this.requestQueue.find(this.maySend);
      if (!request) return;
      this.requestQueue.splice(this.requestQueue.indexOf(request), 1);
      this.send(request);
    }
  }

  blockRequests(request: ServerRequest): void {
    const { url, params } = request;
    this.blocker = request;
    this.blockFallBack = new DelayedTask(() => {
      logError(
        `${WAITING_ERROR} for (${url}) got released after 15 seconds. Params used: `,
        getParamsForOutput(url, params),
      );
      this.releaseRequestBlocking(false);
    }).delay(BLOCK_LIMIT);
  }

  releaseRequestBlocking(sendQueue: boolean): void {
    if (!this.blockingRequests && this.requestQueue.length === 0) return;
    this.blocker = undefined;
    this.blockFallBack?.cancel();
    if (sendQueue) this.processRequestQueue();
  }

  /** Sends what waits, unless it waits for an answer that is still to come. */
  releaseForgotten(): void {
    if (!this.activeRequests.some(({ request }) => request === this.blocker)) this.releaseRequestBlocking(true);
  }

  /** Answers whether it was still active. */
  removeActiveRequest(requestId: number): boolean {
    return this.forget((active) => active.requestId === requestId).length > 0;
  }

  /** Takes the requests that pass the test off the list; their answers will be dropped. */
  forget(test: (active: ActiveRequest) => boolean): ServerRequest[] {
    const forgotten = this.activeRequests.filter(test);
    this.activeRequests = this.activeRequests.filter((active) => !test(active));
    return forgotten.map(({ request }) => request);
  }

  /** Whether something that the user has entered is on its way. Its form may be gone by now. */
  hasEntries(): boolean {
    return [...this.requestQueue, ...this.activeRequests.map(({ request }) => request)].some(isEntry);
  }

  /** What `hasEntries` looks for. It isn't sent any more, and its answers will be dropped. */
  takeEntries(): ServerRequest[] {
    const waiting = this.requestQueue.filter(isEntry);
    this.requestQueue = this.requestQueue.filter((request) => !isEntry(request));
    return [...waiting, ...this.forget(({ request }) => isEntry(request))];
  }

  /** Answers the seconds that the answer took. */
  addRequestDuration({ url, requestTimeStamp }: ServerRequest): number {
    const { send = 0, receive = 0 } = requestTimeStamp ?? {};
    const duration = (receive - send) / 1000;
    this.requestDurations = [...this.requestDurations, { url, duration }].slice(-DURATIONS_KEPT);
    const sum = this.requestDurations.reduce((total, entry) => total + entry.duration, 0);
    this.averageRequestDuration = sum / this.requestDurations.length;
    return duration;
  }
}

function isEntry({ isEntry, params }: ServerRequest): boolean {
  return isEntry === true || params?.insertId !== undefined;
}

function isSameValue(first: unknown, second: unknown): boolean {
  return String(first ?? '') === String(second ?? '');
}

/** A report holds the log itself, which has no place in a line of the log; and the user's contacts are nobody's. */
export function getParamsForOutput(url: string, params: Params = {}): Params {
  const hidden = { 'bin/feedback': 'feedback', contacts: 'contacts' }[url];
  return hidden ? { ...params, [hidden]: '...' } : params;
}
