import { sameCode } from '../base/code.ts';
import { App, page } from './app.ts';
import { logError } from './log.ts';
import type { Tenant } from './protocol.ts';

interface Definition {
  type: keyof Values;
  initial: unknown;
  /** The setting that switches this one off. */
  dependency?: string;
}

const on = { type: 'bool', initial: 1 } as const;
const off = { type: 'bool', initial: 0 } as const;
const onWithBookings = { ...on, dependency: 'hasBookings' } as const;

/** What an organisation can switch for its members. */
const tenantSettings = {
  mandantCode: { type: 'int', initial: -1 },
  mandantAdmins: { type: 'array', initial: [] },
  /** The service's own configuration rather than a tenant's. */
  isKorvalta: on,
  isIsolated: off,
  hasItemSearch: on,
  hasCosts: on,
  hasLocation: on,
  hasMyPerformance: on,
  hasCategories: on,
  newItemList: { type: 'array', initial: [] },
  hasChangeOwner: on,
  hasLogout: on,
  hasUserGroups: on,
  hasBookingSplit: on,
  title: { type: 'string', initial: '' },
  logo: { type: 'string', initial: '' },
  defaultLang: { type: 'string', initial: 'en' },
  hasPositionUniversal: off,
  hasBookings: on,
  canBookingBeChanged: onWithBookings,
  canBookingRepeatBeChanged: onWithBookings,
  hasBookingBlockingTimes: onWithBookings,
  canMandantItemBeDeleted: on,
  hasItemReset: on,
  viewItemImageOffset: { type: 'string', initial: 'center' },
  hasHints: on,
  hasProfileAccount: on,
  hasProfileKorvalta: on,
  canChangeNotificationEmail: on,
  hasBookingsRepeat: on,
  isBookOnBookingNotClosedAllowed: on,
  isBookingAutoClose: on,
  viewportFullSize: off,
  hasWhatsAppInvitation: on,
  isBooking24h: off,
  hasNotes: on,
  isAnonymized: off,
  canUsersCreateItems: on,
} as const satisfies Record<string, Definition>;
const names = Object.keys(tenantSettings) as (keyof typeof tenantSettings)[];

type Settings = typeof tenantSettings;
export type TenantSettingName = keyof Settings;
interface Values {
  /** 0 or 1. */
  bool: number;
  int: number;
  string: string | number;
  array: unknown[];
}
type ValueOf<N extends TenantSettingName> = Values[Settings[N]['type']];

export interface TenantSetting<V = unknown> {
  readonly dependencyCode: string;
  value: V;
  /** No tenant has set it. */
  isDefault: boolean;
}

class TenantConfig {
  private settings = new Map<string, TenantSetting>();

  constructor() {
    this.reset();
  }

  /** Everything at its default, as without a tenant. */
  reset(): void {
    for (const name of names) {
      const { dependency = '' } = tenantSettings[name] as Definition;
      this.settings.set(name, { dependencyCode: dependency, value: getDefault(name), isDefault: true });
    }
  }

  /** For the log-out: until the next user is known, there are no settings. */
  removeAll(): void {
    this.settings.clear();
  }

  get isEmpty(): boolean {
    return this.settings.size === 0;
  }

  /** With `withDependency` a setting that another one switches off is answered by that other one. */
  getConfig<N extends TenantSettingName>(name: N, withDependency = false): TenantSetting<ValueOf<N>> | null {
    const setting = this.settings.get(name);
    const master = withDependency && setting?.dependencyCode ? this.settings.get(setting.dependencyCode) : undefined;
    return ((master?.value === 0 ? master : setting) as TenantSetting<ValueOf<N>> | undefined) ?? null;
  }

  /**
   * The value of a setting. With `onlyIfSet` only a tenant's own value counts, which also wins over an item's setting
   * of the same name.
   */
  getConfigValue<N extends TenantSettingName>(name: N, onlyIfSet = false): ValueOf<N> | null {
    const setting = this.getConfig(name, true);
    return !setting || (onlyIfSet && setting.isDefault) ? null : setting.value;
  }

  /** Takes a tenant's settings; those that it doesn't name go back to their defaults. */
  initConfig(tenant: Tenant): void {
    if (this.isEmpty) this.reset();
    for (const name of names) {
      const setting = this.settings.get(name) as TenantSetting;
      const given = tenant[name];
      setting.value = name in tenant ? convert(tenantSettings[name].type, given) : getDefault(name);
      if (given && given !== '0') setting.isDefault = false;
    }
  }
}

function getDefault(name: TenantSettingName): unknown {
  return tenantSettings[name].initial || 0;
}

function convert(type: keyof Values, value: unknown): unknown {
  if (type === 'bool') return !value || Number(value) === 0 ? 0 : 1;
  if (type === 'int') return Number(value);
  if (type === 'string') return value;
  if (Array.isArray(value)) return value;
  return typeof value === 'string' && value ? value.split(',') : [];
}

export const MandantConfig = new TenantConfig();

/** Whether the user looks after the organisation and its things. */
export function isTenantAdmin(): boolean {
  const { mandant } = App.config.userConfig ?? {};
  return typeof mandant === 'object' && Boolean(mandant.isMandantAdmin);
}

/**
 * Takes the tenant of a user, or of the page. "0" is the service's own configuration. Without a tenant the settings
 * stay as they are, but none is left empty by a log-out.
 */
export function initMandant(tenant?: Tenant | string | null): void {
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

function loadResources(code: number, { css, js }: Tenant): void {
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
