import type { Code } from '../base/code.ts';

/** For tests: what the core hands to `controllerApp`, which stands above it. */
export interface ServerRequest {
  url: string;
  method?: 'GET' | 'POST';
  params?: Record<string, unknown>;
  wait?: object | string | boolean;
  backgroundRequest?: boolean;
  emergency?: boolean;
  /** Sends the log-in along. */
  resume?: boolean;
  commonUrl?: boolean;
  ignoreResponse?: boolean;
  callbackFunction?: (answer: { success: boolean; code?: Code }) => void;
}
