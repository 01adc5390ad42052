import type { Component } from '../base/component.ts';
import type { Failure } from '../core/failures.ts';
import type { Answer } from '../core/protocol.ts';

/** The parameters of a request as the caller gives them. Lists repeat their name; what has no value stays out. */
export type Params = Record<string, unknown>;

export interface WaitOptions {
  text?: string;
  /** What is covered; the whole page without one. */
  target?: Component | HTMLElement;
  /** A mask without spinner or text. */
  onlyMask?: boolean;
  /** false covers what lies below. */
  transparent?: boolean;
}

/** A text under the spinner, the options of the mask, or `true` for the spinner alone. */
export type Wait = string | boolean | WaitOptions;

/** What the client adds to an answer. `noAnswer`: the service was not reached, or said nothing in time. */
export interface ClientAnswer extends Answer, Failure {}

/** Of what can't be sent at all, once the user has read why. */
export const NOT_SENT: Readonly<ClientAnswer> = { success: false, isTold: true };

/** Whether the service itself has said something, and not nobody or a gateway in its place. */
export function isAnswered({ noAnswer, responseInvalid }: ClientAnswer): boolean {
  return !noAnswer && !responseInvalid;
}

/** Whether the service no longer accepts the log-in that the request came with. */
export function isLogInRefused({ code }: ClientAnswer): boolean {
  return code === 0;
}

export type RequestCallback = (answer: ClientAnswer, requestId: undefined, params: Params) => void;

/** A request belongs to the pipeline from `send` until its callback has run. */
export interface ServerRequest {
  /** "treeData", "bin/appConfig", or a whole address. */
  url: string;
  params?: Params;
  wait?: Wait;
  /** Nobody waits for it: it tells the user nothing. */
  backgroundRequest?: boolean;
  /**
   * It brings what the user has entered, as everything with an `insertId` does: the browser asks before the page goes
   * that waits for the answer.
   */
  isEntry?: boolean;
  /** Passes a block, and waits for the end of a pause. */
  emergency?: boolean;
  /** Other requests wait until this one is answered. */
  blockRequests?: boolean;
  /** Sends the log-in along. */
  resume?: boolean;
  /** A path under "bin/", which has no version. */
  commonUrl?: boolean;
  /** Milliseconds */
  timeout?: number;
  method?: 'GET' | 'POST';
  /** Sent as an upload. */
  file?: Blob;
  callbackFunction?: RequestCallback;
  /** The answer begins to arrive. */
  callbackOnAnswer?: () => void;
  /** Uploads only: gives the caller the means to abort. */
  callbackOnStartRequest?: (upload: { abort(): void }, params: Params) => void;
  callbackOnProgress?: (upload: { abort(): void }, params: Params, progress: { loaded: number; total: number }) => void;
  /** A failure is not logged. */
  ignoreResponse?: boolean;

  /** Written by the pipeline. */
  requestCnt?: number | false;
  requestId?: number;
  requestTimeStamp?: { send: number; receive?: number };
}
