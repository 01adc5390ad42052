import { PREVIEW_USER, type User } from './accounts.ts';
import { Refused } from './calls.ts';

/**
 * Everybody gets into the preview account: what one of them did there, others would see, and nobody would know who it
 * was. So it has no items, writes to nobody and stays as it is.
 */
export function keepPreview(user: Pick<User, 'userCode'>): void {
  if (isPreview(user)) throw new Refused();
}

export function isPreview({ userCode }: Pick<User, 'userCode'>): boolean {
  return userCode === PREVIEW_USER;
}
