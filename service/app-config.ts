import type { AppConfiguration, AppSettings, LanguageCode } from '../src/core/protocol.ts';
import { currencyLists } from './currencies.ts';
import { MOST_ACTIVE } from './promotions/promotions.ts';
import type { Settings } from './settings.ts';
import { languageCodes } from './texts.ts';
import { serverTime } from './times.ts';

const HOME: Record<LanguageCode, string> = { 1: 'en-US', 2: 'de-DE', 3: 'fr-FR', 4: 'es-ES' };

/** Everything that the client needs to know before it does anything, for one who isn't logged in as well. */
export function appConfiguration(
  langCode: LanguageCode,
  tags: string[],
  { tracking, publicItemsNeedApproval }: Settings,
): AppConfiguration {
  const locale = localeOf(tags, langCode);
  return {
    codes: { currency: currencyLists, languages: languageCodes },
    config: {
      synchronizeInterval: 30_000,
      synchronizeChatInterval: 5000,
      ...formatsOf(locale),
      locale: locale.toLowerCase(),
      localIdentifier: locale,
      serverTime: serverTime(),
      viewDestroy: true,
      loggingActivated: true,
      loggingLimit: 30,
      tracking,
      publicItemsNeedApproval: publicItemsNeedApproval ? 1 : 0,
      publicSearchLimitPublicItems: 0,
      locationTracking: {
        positionMinTrashold: 20,
        positionAccuracyTrashold: 50,
        maxInitializeAccuratePositionRequests: 10,
        trackingPositionInterval: 5000,
        submittingPositionInterval: 30_000,
      },
      promotion: { promotionLimit: MOST_ACTIVE },
    },
  };
}

/** Language and country that amounts and dates are written by: the browser's own, completed when it names no country. */
function localeOf([preferred]: string[], langCode: LanguageCode): string {
  if (!preferred) return HOME[langCode];
  const { language, region } = new Intl.Locale(preferred).maximize();
  return `${language}-${region}`;
}

type Formats = 'formatDate' | 'formatDateShort' | 'formatDateDay' | 'formatTime' | 'formatDateTime';

/** The order of day, month and year and what stands between them, in the letters that the client's formats use. */
function formatsOf(locale: string): Pick<AppSettings, Formats> {
  const formatter = new Intl.DateTimeFormat(locale, { day: '2-digit', month: '2-digit', year: 'numeric' });
  const order = formatter.formatToParts().filter(({ type }) => type === 'day' || type === 'month' || type === 'year');
  const separator =
    formatter
      .formatToParts()
      .find(({ type }) => type === 'literal')
      ?.value.match(/[./-]/)?.[0] ?? '/';
  const join = (letters: Record<string, string>) =>
    order
      .map(({ type }) => letters[type])
      .filter(Boolean)
      .join(separator);

  const { hour12 } = new Intl.DateTimeFormat(locale, { hour: 'numeric' }).resolvedOptions();
  const formatTime = hour12 ? 'g:i a' : 'H:i';
  const formatDateShort = join({ day: 'd', month: 'm', year: 'y' });
  return {
    formatDate: join({ day: 'd', month: 'm', year: 'Y' }),
    formatDateShort,
    formatDateDay: join({ day: 'j', month: 'n' }),
    formatTime,
    formatDateTime: `${formatDateShort}, ${formatTime}`,
  };
}
