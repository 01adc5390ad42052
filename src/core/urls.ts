import { now } from '../base/clock.ts';
import { App, page } from './app.ts';
import { buildSettings } from './build-settings.ts';

/**
 * The address of a path on the service. Pictures ("kvi/…"), paths under "app/" and resources stand as they are, all
 * others belong to the service's interface of this version, or to the common one.
 */
export function getUrl(path: string, common = false): string {
  const { resourcePath, secure, server, serverRelativPath, serverVersion } = App.config;
  const base = serverRelativPath ? '/' : `${secure ? 'https' : 'http'}://${server}`;
  const isResource = ['kvi/', 'app/', resourcePath].some((start) => path.startsWith(start));
  if (isResource) return base + path;
  return `${base}app/${common ? 'common' : serverVersion}/${path}`;
}

/** The address of something of the client's own (`resource`), or of a path on the service. */
export function getAppURL(path: string, { resource = false, common = false } = {}): string {
  const url = resource ? path : getUrl(path, common);
  return page.beta ? URLHelper.add(url, `ts=${now()}`) : url;
}

/** The address of one of the client's own pictures, or of one in a tenant's folder. */
export function getImageUrl(file: string, folder = App.config.resourcePath): string {
  const { pictureVersion } = buildSettings;
  const url = getAppURL(`${folder}images/${file}`, { resource: true });
  return pictureVersion ? URLHelper.add(url, pictureVersion) : url;
}

/** Reads and extends the query of an address. */
export const URLHelper = {
  /** The decoded value of a parameter; of several with the same name the last one. */
  get(name: string, address: string = location.href): string | undefined {
    let value: string | undefined;
    for (const part of URLHelper.getQueryString(address).split('&')) {
      const [key, encoded = ''] = part.split('=');
      if (key === name) value = decode(encoded);
    }
    return value;
  },

  add(address: string, part: string): string {
    return `${address}${address.includes('?') ? '&' : '?'}${part}`;
  },

  getQueryString(address: string): string {
    return address.replace(/#.*$/, '').split('?')[1] ?? '';
  },
};

function decode(encoded: string): string {
  try {
    return decodeURIComponent(encoded);
  } catch {
    return encoded;
  }
}
