import { now } from '../base/clock.ts';
import { dispatch } from '../base/registry.ts';
import { App } from '../core/app.ts';
import { device } from '../core/device/device.ts';
import { tellOffline } from '../core/life-cycle.ts';
import { logError } from '../core/log.ts';
import { ANSWER_ERROR } from '../core/protocol.ts';
import { StoreLocalStorage } from '../core/storage.ts';
import { type ClientAnswer, isLogInRefused, type Params, type ServerRequest, type WaitOptions } from './request.ts';
import { getParamsForOutput, RequestQueue } from './request-queue.ts';
import { isOwnService, prepareURL } from './request-url.ts';
import { handleServerMessages } from './server-messages.ts';
import { encodeParams, exchange } from './transport.ts';
import { hideWait, showWait, toOptions } from './wait-mask.ts';

/** What may be asked before somebody is logged in. */
const OPEN_PATHS = ['bin/appConfig', 'alive', 'eula', 'account', 'chatData', 'bin/feedback', 'progress'];
const MOST_ATTEMPTS = 3;

/** Answers in the service's place, or leaves its answer alone: the preview account does so. */
export type Substitute = (request: ServerRequest, answer: ClientAnswer) => Promise<ClientAnswer> | undefined;

/**
 * The one road to the service. A request passes the gates, waits while others block it, is sent, and ends in exactly
 * one callback, except one refused before log-in and one dropped because an equal one waits already.
 */
export class RequestPipeline {
  readonly queue = new RequestQueue((request) => this.send(request), maySend);
  substitute?: Substitute;
  /** Those whose mask is up. */
  private masked = new WeakSet<ServerRequest>();
  /** Those whose mask is being drawn before the work begins. */
  private covering = new Set<ServerRequest>();
  private internalRequestId = 0;
  private attempts = 0;

  send(request: ServerRequest): boolean | undefined {
    request.params ??= {};
    if (!App.config.hasConnection) return this.refuseOffline(request);
    if (App.config.appStatus < 2 && !isOpen(request)) {
      this.uncover(request);
      return true;
    }
    if (!maySend(request)) return this.refusePaused(request);
    if (request.wait) {
      showWait(request.wait);
      this.masked.add(request);
      this.covering.add(request);
      setTimeout(() => this.startCovered(request), App.config.view.waitForWaitScreen);
    } else {
      this.startRequest(request);
    }
    return undefined;
  }

  private refuseOffline(request: ServerRequest): false {
    if (!request.backgroundRequest) tellOffline();
    this.end(request, { success: false, noAnswer: true });
    return false;
  }

  private refusePaused(request: ServerRequest): false {
    if (request.emergency) this.enqueue(request);
    else if (request.backgroundRequest) this.uncover(request);
    else this.end(request, { success: false, noAnswer: true });
    return false;
  }

  /** The mask of a dropped request goes, unless one that waits needs it. */
  private enqueue(request: ServerRequest): void {
    const dropped = this.queue.addRequestToRequestQueue(request);
    if (!dropped) return;
    const isShared = this.queue.requestQueue.some(
      (waiting) => this.masked.has(waiting) && getTarget(waiting) === getTarget(dropped),
    );
    if (!isShared) this.uncover(dropped);
  }

  private uncover(request: ServerRequest): void {
    if (this.masked.delete(request)) hideWait(getTarget(request));
  }

  /** Whatever becomes of a request, its mask goes before its caller hears of it. */
  private end(request: ServerRequest, result: ClientAnswer): void {
    this.uncover(request);
    request.callbackFunction?.(result, undefined, request.params as Params);
  }

  private startCovered(request: ServerRequest): void {
    if (this.covering.delete(request)) this.startRequest(request);
  }

  startRequest(request: ServerRequest): void {
    if (this.queue.blockingRequests && !request.emergency) {
      this.enqueue(request);
      return;
    }
    if (request.blockRequests || request.params?.renewSessionId) this.queue.blockRequests(request);
    if (request.resume) this.addReconnectParams(request);
    this.fireRequest(request);
  }

  addReconnectParams(request: ServerRequest): void {
    if (!isOwnService(request.url)) return;
    const { aid, autoLogin, authenticateBy, client, clientVersion, deviceType, serverVersion, uid } = App.config;
    const logIn = {
      aid: autoLogin ? StoreLocalStorage.getItem('vexa.com.app.aid') : aid,
      uid: autoLogin ? StoreLocalStorage.getItem('vexa.com.app.uid') : uid,
      authBy: client === 'web' ? 2 : authenticateBy,
      clientVersion,
      appVersion: serverVersion,
      deviceInfo: deviceType,
    };
    // The service reads more than the beginning of a long form only when that says who sends it.
    request.params = { ...logIn, ...request.params, ...logIn };
  }

  fireRequest(request: ServerRequest): void {
    const params = request.params ?? {};
    request.params = params;
    params.rID = `${App.config.myUserCode ?? null}_${this.internalRequestId++}`;
    const requestId = ++this.attempts;
    request.requestId = requestId;
    request.requestTimeStamp = { send: now() };
    this.queue.activeRequests.push({ url: request.url, requestId, params, request });
    const connection = exchange({
      url: prepareURL(request.url, request.commonUrl && !request.file),
      method: request.method,
      params,
      file: request.file,
      timeout: request.timeout,
      onProgress: (progress) => request.callbackOnProgress?.(connection, params, progress),
      onAnswer: request.callbackOnAnswer,
      onEnd: (received, status) => {
        // Only the answer to the latest attempt counts, and only while somebody wants it.
        if (this.queue.removeActiveRequest(requestId)) this.processResponse(request, received, status);
      },
    });
    if (request.file) request.callbackOnStartRequest?.(connection, params);
  }

  processResponse(request: ServerRequest, received: string, status: number): void {
    request.requestTimeStamp = { send: now(), ...request.requestTimeStamp, receive: now() };
    this.queue.addRequestDuration(request);
    const decoded = decode(received, status);
    const substitute = this.substitute?.(request, decoded);
    if (substitute) substitute.then((result) => this.finishRequest(request, received, result));
    else this.finishRequest(request, received, decoded);
  }

  private finishRequest(request: ServerRequest, received: string, result: ClientAnswer): void {
    if (this.mustRepeat(request, result)) {
      if (isLogInRefused(result)) this.addReconnectParams(request);
      this.fireRequest(request);
      return;
    }
    if (result.success !== true && !request.ignoreResponse) {
      logError(
        `${ANSWER_ERROR}.processResponse(): Rq: ${request.url}:: Request failed. Server Response invalid: ${received} Params used: `,
        getParamsForOutput(request.url, request.params),
      );
    }
    handleServerMessages(request, result);
    this.queue.releaseRequestBlocking(false);
    try {
      this.end(request, result);
      if (result.message?.length) {
        dispatch({ controller: 'controllerMessages', action: 'showMessages', messages: result.message });
      }
    } finally {
      if (isLogInRefused(result) && isOwnService(request.url)) this.onLogInRefused();
      this.queue.releaseRequestBlocking(true);
    }
  }

  /** Also the last try with the log-in that the client has was refused: so will be everything that it sends. */
  protected onLogInRefused(): void {}

  /** A log-in that the service no longer accepts is sent along the next time. */
  private mustRepeat(request: ServerRequest, { code, responseInvalid }: ClientAnswer): boolean {
    if (code === 0 && typeof request.requestCnt !== 'number') request.requestCnt = 1;
    if (typeof request.requestCnt !== 'number' || request.requestCnt >= MOST_ATTEMPTS) return false;
    if (code !== 0 && !responseInvalid) return false;
    request.requestCnt++;
    return true;
  }

  /** The answers of these requests don't matter any more. */
  cancelRequest({ requestId, url }: { requestId?: number; url?: string }): void {
    const cancelled = this.queue.forget((active) =>
      requestId === undefined ? active.url === url : active.requestId === requestId,
    );
    for (const request of cancelled) this.uncover(request);
  }

  /**
   * For a pause: what runs in the background is forgotten. A phone stops the others, too; their callers hear of it at
   * once, so that no form waits for ever. What has waited for a forgotten one or for its mask goes out, or it would be
   * lost with the page.
   */
  clearRequestQueue({ onlyBackground = false }: { onlyBackground?: boolean } = {}): void {
    const forgotten = this.queue.forget(({ request }) => !onlyBackground || request.backgroundRequest === true);
    for (const request of forgotten) {
      if (request.backgroundRequest) this.uncover(request);
      else this.end(request, { success: false, noAnswer: true });
    }
    this.queue.releaseForgotten();
    for (const request of this.covering) this.startCovered(request);
  }

  /**
   * For a log-out: whoever logs in next isn't asked about them, and sends none again in his own name. Their callers hear
   * what they would if the service no longer accepted the log-in.
   */
  endEntries(): void {
    for (const request of this.queue.takeEntries()) this.end(request, { success: false, code: 0 });
  }

  /** For a page that is being left: it goes out all the same, and nobody hears the answer. */
  sendLast({ url, params = {} }: ServerRequest): void {
    navigator.sendBeacon(prepareURL(url), encodeParams(params));
  }
}

function isOpen({ url, params }: ServerRequest): boolean {
  return OPEN_PATHS.includes(url) || (url === 'itemData' && params?.action === 'statistics');
}

/**
 * During a pause a phone sends nothing. A browser goes on in the background, also with what takes several requests: a
 * log-in, or a form with pictures. Whoever has looked at another app for a moment isn't told that nobody answers.
 */
function maySend({ backgroundRequest, emergency }: ServerRequest): boolean {
  const isPaused = App.config.pausing && !device.isActiveInBackground();
  return !isPaused || (!device.deviceReady && !backgroundRequest && !emergency);
}

function getTarget({ wait }: ServerRequest): WaitOptions['target'] {
  return wait ? toOptions(wait).target : undefined;
}

function decode(received: string, status: number): ClientAnswer {
  try {
    const decoded: unknown = JSON.parse(received);
    const failure = status >= 400 && { hasFailed: true };
    if (typeof decoded === 'object' && decoded !== null) return { ...decoded, ...failure } as ClientAnswer;
  } catch {
    // What the service says is JSON; this isn't from it, or only half of it arrived.
  }
  return { success: false, responseInvalid: true, noAnswer: status === 0 };
}
