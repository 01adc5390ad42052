/// <reference types="vite/client" />
import { publicTiles } from '../src/core/map-tiles.ts';
import { Environment } from './environment.ts';

/** Who has more rights than others in the demonstration. */
const demoAdministrators = { superUser: 'omar@example.org', tenantAdmin: 'anna@example.org' };

/** What belongs to an installation and not to the code. Each setting comes from an environment variable. */
export interface Settings {
  /** KORVALTA_HOST: the address to listen on. Other machines reach the service only when this is another than loopback. */
  host: string;
  /** KORVALTA_PORT */
  port: number;
  /** KORVALTA_ADDRESS: where mails say that the client is. Without it, where the service listens. */
  publicAddress: string;
  /** KORVALTA_DATA: the database, the pictures and the key of the confirmation codes. */
  dataFolder: string;
  /** KORVALTA_CLIENT: the built client. */
  clientFolder: string;
  /** KORVALTA_DEV (1 or 0): the client's pages come from the development server, one port further. */
  development: boolean;
  /** KORVALTA_TILES: the pattern of the map's tile addresses, as the client was built with. */
  tileAddress: string;
  /** KORVALTA_EMBEDDED_BY: the pages, by origin, that may show the client in a frame. */
  embeddedBy: string[];
  /** KORVALTA_PASSWORD_COST: how much work it is to try a password. One more doubles it. */
  passwordCost: number;
  /** KORVALTA_TRACKING (1 or 0): it is kept which pages are used, and from which addresses. The demonstration does so. */
  tracking: boolean;
  /** KORVALTA_PUBLIC_APPROVAL (1 or 0): somebody looks at an item before strangers can find it. */
  publicItemsNeedApproval: boolean;
  /** KORVALTA_PROMOTIONS: how many promotions somebody sees a day at most, each after a new booking. */
  promotionsPerDay: number;
  /** KORVALTA_DEMO (1 or 0): a new database begins with the demonstration household. Without it: only on loopback. */
  demonstration: boolean;
  /** KORVALTA_DEMO_PASSWORD */
  demonstrationPassword: string;
  /** KORVALTA_SUPER_USERS: the addresses of those who look after the service. Without it: the demonstration's. */
  superUsers: string[];
  /** Everybody knows the password of the demonstration's super user, so he logs in on this machine only. */
  isSuperUserLocal: boolean;
  /** KORVALTA_TENANT_ADMINS: the addresses of those who look after the organisation's groups. The same holds. */
  tenantAdmins: string[];
  /** The address of the preview account, as the client was built with. */
  previewEmail: string;
}

const EMAIL = /^[^\s@]+@[^\s@]+$/;
const ORIGIN = /^(https?:\/\/)?[\w*.-]+(:(\d+|\*))?$/;

export function readSettings(variables: NodeJS.ProcessEnv = process.env): Settings {
  const env = new Environment(variables);
  // Empty ones count as not set: everybody would reach the service, and all files beside it.
  const host = env.text('KORVALTA_HOST') || '127.0.0.1';
  const publicAddress = env.origin('KORVALTA_ADDRESS') ?? import.meta.env.VITE_PUBLIC_WEB_ADDRESS ?? '';
  const demonstration = env.flag('KORVALTA_DEMO') ?? isLoopback(host);
  // Everybody knows the demonstration's password: where others reach it, nobody in it has rights over them.
  const isOwnDemonstration = demonstration && isLoopback(host) && publicAddress === '';
  const { superUser, tenantAdmin } = demoAdministrators;
  const superUsers = env.list('KORVALTA_SUPER_USERS', EMAIL, superUser);
  const tenantAdmins = env.list('KORVALTA_TENANT_ADMINS', EMAIL, tenantAdmin);
  return {
    host,
    port: env.number('KORVALTA_PORT', 0, 65_535) ?? 4300,
    publicAddress,
    dataFolder: env.text('KORVALTA_DATA') || 'data',
    clientFolder: env.text('KORVALTA_CLIENT') || 'dist/client',
    development: env.flag('KORVALTA_DEV') ?? false,
    tileAddress: env.text('KORVALTA_TILES') ?? import.meta.env.VITE_TILE_ADDRESS ?? publicTiles.address,
    embeddedBy: env.list('KORVALTA_EMBEDDED_BY', ORIGIN, 'https://club.example') ?? [],
    passwordCost: env.number('KORVALTA_PASSWORD_COST', 8, 20) ?? 15,
    tracking: env.flag('KORVALTA_TRACKING') ?? isOwnDemonstration,
    publicItemsNeedApproval: env.flag('KORVALTA_PUBLIC_APPROVAL') ?? false,
    promotionsPerDay: env.number('KORVALTA_PROMOTIONS', 0, 1000) ?? 1,
    demonstration,
    demonstrationPassword: env.text('KORVALTA_DEMO_PASSWORD') || 'korvalta',
    superUsers: superUsers ?? (isOwnDemonstration ? [superUser] : []),
    isSuperUserLocal: superUsers === undefined,
    tenantAdmins: tenantAdmins ?? (isOwnDemonstration ? [tenantAdmin] : []),
    previewEmail: import.meta.env.VITE_PREVIEW_EMAIL ?? 'preview@korvalta.example',
  };
}

/** Whether an address or a host name means this machine. */
export function isLoopback(host: string): boolean {
  const plain = host.replace(/^\[|\]$/g, '').replace(/^::ffff:/, '');
  return plain === 'localhost' || plain === '::1' || /^127(\.\d{1,3}){3}$/.test(plain);
}
