import { App } from '../core/app.ts';
import { translateDateFormat } from '../core/dates.ts';
import { keepUser } from '../core/kept-log-in.ts';
import type { UserConfig } from '../core/protocol.ts';
import { initMandant } from '../core/tenant.ts';
import { User } from '../model/user.ts';

/** Takes the user's own record: who he is, how he writes dates, which tenant he belongs to. Answers him as a person. */
export function setUserConfiguration(userConfig: UserConfig): User {
  const { userCode, name, picture, objectDirty, superUser, mandant } = userConfig;
  Object.assign(App.config, { myUserCode: userCode, userConfig, superUser: Boolean(superUser) });
  keepUser(userCode);
  setDateFormats(userConfig);
  initMandant(mandant);
  return new User(userCode, name, picture, undefined, objectDirty);
}

/** Dates and times are written as the user wants it, or as the device does. */
export function setDateFormats({ formatDate, formatTime }: UserConfig): void {
  const date = formatDate ?? App.config.formatDateAuto;
  const time = formatTime ?? App.config.formatTimeAuto;
  if (date && time) translateDateFormat(`${date}, ${time}`);
}
