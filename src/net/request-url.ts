import { App } from '../core/app.ts';

/** The address of a server path. A common path loses its "bin/" and has no version; ".php" is no part of a path. */
export function prepareURL(path: string, common = false): string {
  if (path.startsWith('http')) return path;
  const { secure, server, serverRelativPath, serverVersion } = App.config;
  const base = serverRelativPath ? '/app/' : `${secure ? 'https' : 'http'}://${server}app/`;
  const rest = common ? path.slice('bin/'.length) : `${serverVersion}/${path}`;
  return base + rest.replace(/\.php.*$/, '');
}

/** A log-in goes to the service that it belongs to and to nobody else. */
export function isOwnService(path: string): boolean {
  if (!path.startsWith('http')) return true;
  const own = new URL(prepareURL('sync'), location.href);
  return new URL(path, location.href).origin === own.origin;
}
