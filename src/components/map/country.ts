import { AppCodes } from '../../core/codes.ts';
import { AppRes } from '../../core/texts.ts';
import { deviceZone } from '../../core/time-zones.ts';

export interface Country {
  countryName: string;
  /** "CH" */
  countryNameShort: string;
}

/**
 * The country that the device is in. No map is asked for it: a time zone belongs to one country. Only those are known
 * whose currencies the service has.
 */
export function findCountry(): Country | undefined {
  const zone = deviceZone();
  const code = AppCodes.countryCurrencies.find(({ countryCode }) => zonesOf(countryCode).includes(zone))?.countryCode;
  if (!code) return undefined;
  const names = new Intl.DisplayNames([AppRes.getLang() ?? 'en'], { type: 'region' });
  return { countryName: names.of(code) ?? code, countryNameShort: code };
}

/** Browsers have the list in one of two places, or not at all. */
function zonesOf(region: string): readonly string[] {
  const locale = new Intl.Locale('und', { region }) as { timeZones?: string[]; getTimeZones?(): string[] };
  return locale.getTimeZones?.() ?? locale.timeZones ?? [];
}
