import type { AppDataAnswer } from '../core/protocol.ts';
import type { ServerRequest } from '../net/request.ts';
import { askForFigures } from '../stats/figures-request.ts';

/** In a large service some answers take a while. */
export const LONGEST = 600_000;

/** Asks for figures of the whole service. The callback runs in any case. */
export function askAboutService<Statistics>(
  params: Record<string, string>,
  callback: (answer: AppDataAnswer<Statistics>) => void,
  options: Pick<ServerRequest, 'wait' | 'blockRequests'> = {},
): void {
  askForFigures({ url: 'appData', params, timeout: LONGEST, ...options }, callback);
}
