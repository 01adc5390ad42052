/** How the service tells of pages that somebody has looked at, and of errors: by their type. */
export const PAGE = '0';
export const SERVER_ERROR = '3';
const ERRORS: Record<string, string> = { 1: 'CLIENT_ERROR', 2: 'CLIENT_SERVER_ERROR', [SERVER_ERROR]: 'SERVER_ERROR' };

/** Of which kind an error was; nothing for other events. */
export function nameError(type: string): string | undefined {
  return ERRORS[type];
}

const PAGE_MARK = 'UserPath||';

/** Clients report pages behind a mark. */
export function readPage(reported: string): string {
  const start = reported.indexOf(PAGE_MARK);
  return start < 0 ? reported : reported.slice(start + PAGE_MARK.length);
}
