import { DelayedTask } from '../base/delayed-task.ts';
import type { Params } from './request.ts';

/** A form without its own time-out still has to end some day, or its caller waits for ever. */
const DEFAULT_TIMEOUT = 30_000;
/** An upload takes as long as its line does, but something has to move. */
const LONGEST_STANDSTILL = 60_000;

export interface Exchange {
  url: string;
  method?: 'GET' | 'POST';
  params: Params;
  file?: Blob;
  timeout?: number;
  onProgress?(progress: { loaded: number; total: number }): void;
  onAnswer?(): void;
  /** Runs once, however the exchange ends; status 0 when there was no answer. */
  onEnd(text: string, status: number): void;
}

/** Sends a form, or with a file an upload. */
export function exchange({ url, method = 'POST', params, file, timeout, ...on }: Exchange): {
  abort(): void;
} {
  const connection = new XMLHttpRequest();
  const form = encodeParams(params);
  connection.open(method, method === 'GET' ? `${url}?${form}` : url);
  connection.withCredentials = true;
  connection.timeout = timeout ?? (file ? 0 : DEFAULT_TIMEOUT);
  connection.onreadystatechange = () => {
    if (connection.readyState === XMLHttpRequest.HEADERS_RECEIVED) on.onAnswer?.();
  };
  const standstill = new DelayedTask(() => connection.abort());
  connection.onloadend = () => {
    standstill.cancel();
    on.onEnd(connection.responseText, connection.status);
  };
  if (file) {
    standstill.delay(LONGEST_STANDSTILL);
    connection.upload.onprogress = ({ loaded, total }) => {
      standstill.delay(LONGEST_STANDSTILL);
      on.onProgress?.({ loaded, total });
    };
    connection.send(encodeUpload(file, form));
  } else {
    connection.send(method === 'GET' ? null : form);
  }
  return connection;
}

export function encodeParams(params: Params): URLSearchParams {
  const form = new URLSearchParams();
  for (const [name, value] of Object.entries(params)) {
    for (const entry of Array.isArray(value) ? value : [value]) {
      if (entry !== undefined && entry !== null) form.append(name, String(entry));
    }
  }
  return form;
}

function encodeUpload(file: Blob, params: URLSearchParams): FormData {
  const form = new FormData();
  // The service reads the fields before the file.
  for (const [name, value] of params) form.append(name, value);
  form.append('file', file);
  return form;
}
