import { sameCode } from '../base/code.ts';
import { App, page, type TenantObject } from './app.ts';
import { ConfigStore, type SettingName } from './config-store.ts';
import { logError } from './log.ts';

const on = (code: number, dependency?: string) => ({ code, type: 'bool', initial: 1, dependency }) as const;
const off = (code: number) => ({ code, type: 'bool', initial: 0 }) as const;

/** What an organisation can switch for its members. */
const tenantSettings = {
  mandantCode: { code: -1, type: 'int', initial: -1 },
  mandantAdmins: { code: -2, type: 'array', initial: [] },
  /** The service's own configuration rather than a tenant's. */
  isKorvalta: on(-3),
  isIsolated: off(38),
  hasItemSearch: on(40),
  hasCosts: on(20),
  hasLocation: on(13),
  hasMyPerformance: on(43),
  hasCategories: on(44),
  newItemList: { code: 45, type: 'array', initial: [] },
  hasChangeOwner: on(46),
  hasLogout: on(47),
  hasUserGroups: on(48),
  hasBookingSplit: on(49),
  title: { code: 50, type: 'string', initial: '' },
  logo: { code: 51, type: 'string', initial: '' },
  defaultLang: { code: 52, type: 'string', initial: 'en' },
  hasPositionUniversal: off(53),
  hasBookings: on(9),
  canBookingBeChanged: on(55, 'hasBookings'),
  canBookingRepeatBeChanged: on(56, 'hasBookings'),
  hasBookingBlockingTimes: on(57, 'hasBookings'),
  canMandantItemBeDeleted: on(58),
  hasItemReset: on(59),
  viewItemImageOffset: { code: 60, type: 'string', initial: 'center' },
  hasHints: on(61),
  hasProfileAccount: on(62),
  hasProfileKorvalta: on(63),
  canChangeNotificationEmail: on(64),
  hasBookingsRepeat: on(10),
  isBookOnBookingNotClosedAllowed: on(41),
  isBookingAutoClose: on(42),
  viewportFullSize: off(97),
  hasWhatsAppInvitation: on(103),
  isBooking24h: off(101),
  hasNotes: on(11),
  isAnonymized: off(8),
  canUsersCreateItems: on(107),
} as const;

type TenantSettings = typeof tenantSettings;
export type TenantSettingName = SettingName<TenantSettings>;

class TenantConfig extends ConfigStore<TenantSettings> {
  constructor() {
    super(tenantSettings);
  }

  /**
   * The value of a setting. With `onlyIfSet` only a tenant's own value counts, which also wins over an item's setting
   * of the same name.
   */
  getConfigValue<N extends TenantSettingName>(name: N, onlyIfSet = false) {
    const setting = this.getConfig(name, true);
    return !setting || (onlyIfSet && setting.isDefault) ? null : setting.value;
  }

  /** Takes a tenant's settings; those that it doesn't name go back to their defaults. */
  initConfig(tenant: TenantObject): void {
    if (this.isEmpty) this.reset();
    for (const name of Object.keys(tenantSettings) as TenantSettingName[]) {
      const { initial } = tenantSettings[name];
      this.setConfig(name, name in tenant ? tenant[name] : initial || 0, true);
      const setting = this.getConfig(name);
      if (setting && tenant[name]) setting.isDefault = false;
    }
  }
}

export const MandantConfig = new TenantConfig();

/**
 * Takes the tenant of a user, or of the page. "0" is the service's own configuration. Without a tenant the settings
 * stay as they are, but none is left empty by a log-out.
 */
export function initMandant(tenant?: TenantObject | string | null): void {
  if (!tenant) {
    if (MandantConfig.isEmpty) MandantConfig.reset();
    return;
  }
  const object = typeof tenant === 'string' ? { isKorvalta: true } : tenant;
  if (object.isKorvalta === true && App.config.appStatus === 0) return;
  MandantConfig.initConfig(App.config.autoLoginExternal ? { ...object, hasLogout: 0 } : object);
  const { resourcePath } = App.config;
  App.config.resourcePathMandant = resourcePath;
  if (MandantConfig.getConfigValue('isKorvalta')) return;
  const code = MandantConfig.getConfigValue('mandantCode');
  if (!Number.isSafeInteger(code) || Number(code) < 0) {
    logError(`The tenant's code is no number: ${object.mandantCode}`);
    return;
  }
  App.config.resourcePathMandant = `${resourcePath}mandant/${code}/`;
  if (!page.mandant || !sameCode(page.mandant.mandantCode as number, code)) loadResources(Number(code), object);
}

function loadResources(code: number, { css, js }: TenantObject): void {
  const folder = App.config.resourcePathMandant;
  for (const id of ['mandant_css', 'mandant_js']) document.getElementById(id)?.remove();
  if (css === true) {
    const link = document.createElement('link');
    Object.assign(link, { id: 'mandant_css', rel: 'stylesheet', type: 'text/css', media: 'all' });
    link.href = `${folder}css/mandant.css`;
    addToHead(link, code);
  }
  if (js === true) {
    const script = document.createElement('script');
    script.id = 'mandant_js';
    script.src = `${folder}js/mandant.js`;
    addToHead(script, code);
  }
  document.body.classList.add('kv_mandant');
  page.mandant = Object.assign(page.mandant ?? {}, { mandantCode: code });
}

function addToHead(element: HTMLElement, code: number): void {
  element.setAttribute('name', String(code));
  document.head.append(element);
}
