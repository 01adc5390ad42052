import { type Code, sameCode } from '../base/code.ts';
import { App } from '../core/app.ts';

/** Accounts of the service itself: nobody, and those of the sample item. */
const SERVICE_USERS: readonly unknown[] = ['0', '193', '195', '196'];

export function isServiceUser(userCode: unknown): boolean {
  return SERVICE_USERS.includes(String(userCode));
}

export function isMe(userCode: Code | undefined): boolean {
  return sameCode(userCode, App.config.myUserCode);
}
