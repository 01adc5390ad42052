/*
 * Merges the service's settings into the shared `App.config` and derives from them what the rest
 * of the client reads. Plain values are copied first, then nested groups, code tables and the
 * server time; the decimal separator and the date formats come last, from the browser's locale.
 */
import { getActiveItemCode, setActiveItemCode } from '../core/active-item.ts';
import { App, page } from '../core/app.ts';
import { AppCodes } from '../core/codes.ts';
import { translateDateFormat } from '../core/dates.ts';
import { getLocalePattern } from '../core/locale-pattern.ts';
import { logInfo } from '../core/log.ts';
import type { AppConfiguration } from '../core/protocol.ts';
import { setServerTime } from '../core/server-time.ts';

/** What the service names otherwise than the client. */
const RENAMED: Record<string, string> = {
  synchronizeInterval: 'synchronizeIntervall',
  synchronizeChatInterval: 'synchronizeChatIntervall',
};
const FALLBACK_PATTERN = 'd.M.yy, H:mm';

/** Takes the settings that the service has sent. What it leaves out stays as it is. */
export function setAppConfiguration({ config, codes }: AppConfiguration, useStoredTime = false): void {
  // These are taken out because the loop would replace whole objects in `App.config`, where single
  // fields are to be merged.
  const { viewDestroy, serverTime, locationTracking, promotion, ...settings } = config;
  for (const [name, value] of Object.entries(settings)) {
    // A page that has switched synchronizing off with false wins over the service.
    if (name === 'synchronizeInterval' && page.config.synchronizeIntervall === false) continue;
    if (value !== undefined) Object.assign(App.config, { [RENAMED[name] ?? name]: value });
  }
  if (viewDestroy !== undefined) App.config.view.destroy = viewDestroy;
  Object.assign(App.config.locationTracking, locationTracking);
  Object.assign(App.config.promotion, promotion);
  if (codes) {
    // Comes after the loop, which may just have set the locale.
    AppCodes.setCurrencyCodes(codes.currency, App.config.locale);
    AppCodes.setLanguageCodes(codes.languages);
  }
  setActiveItemCode(getActiveItemCode());
  setServerTime(serverTime, useStoredTime);
  App.config.localDecimalSeperator = getDecimalSeparator();
  setDeviceFormats();
}

function getDecimalSeparator(): string {
  try {
    // 0.1 becomes "0,1" in a German locale, and without its digits "," is left. Latin digits are
    // asked for because `\d` matches no others.
    return (0.1).toLocaleString(undefined, { numberingSystem: 'latn' }).replace(/\d/g, '') || '.';
  } catch {
    return '.';
  }
}

/** The formats of the device, for a user who hasn't chosen any. */
function setDeviceFormats(): void {
  let pattern = FALLBACK_PATTERN;
  try {
    pattern = getLocalePattern(navigator.languages[0] ?? navigator.language);
  } catch (error) {
    logInfo(`Could not set locale DateTimeFormat. Using default DateTIme Format.${error}`);
  }
  // "d.M.yy, H:mm" is split into the date "d.M.yy" and the time "H:mm".
  const comma = pattern.indexOf(',');
  App.config.formatDateAuto = pattern.slice(0, comma).trim();
  App.config.formatTimeAuto = pattern.slice(comma + 1).trim();
  translateDateFormat(pattern);
}
