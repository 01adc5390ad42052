import type { VersionNews } from '../core/protocol.ts';
import { compareVersions } from '../core/versions.ts';

export const VERSION_OLD = -1;
export const VERSION_INSTALLED = 0;
export const VERSION_NEW = 1;

export interface ListedVersion {
  version: string;
  /** Against this client. */
  status: typeof VERSION_OLD | typeof VERSION_INSTALLED | typeof VERSION_NEW;
  /** None while it isn't released for this kind of device. */
  releaseDate?: string;
  changes: string[];
}

export interface InstalledClient {
  clientVersion: string;
  appOS: 'noApp' | 'iOS' | 'Android';
  isDesktop: boolean;
}

/** What there is for this client. One that isn't released for it is left out, unless it is this very one. */
export function listVersions(versions: VersionNews[], client: InstalledClient): ListedVersion[] {
  return versions.flatMap(({ version, releasedate, text = [], os = {} }) => {
    const status = Math.sign(compareVersions(version, client.clientVersion)) as ListedVersion['status'];
    const releaseDate = getReleaseDate(releasedate, client);
    if (!releaseDate && status !== VERSION_INSTALLED) return [];
    const special = Object.entries(os).flatMap(([platform, lines]) => {
      return platform === client.appOS || (platform === 'desktop' && client.isDesktop) ? lines : [];
    });
    return [{ version, status, releaseDate, changes: [...text, ...special] }];
  });
}

function getReleaseDate(date: VersionNews['releasedate'], { appOS }: InstalledClient): string | undefined {
  if (typeof date === 'string') return date || undefined;
  const platforms = Object.keys(date ?? {});
  const own = platforms.find((platform) => platform === appOS || (platform === 'web' && appOS === 'noApp'));
  return own && date?.[own];
}
