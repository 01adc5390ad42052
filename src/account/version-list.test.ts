/*
 * Checks `listVersions` for three kinds of device against one list, with each entry of the result
 * flattened into a line of version, status, date and changes.
 */
import { expect, test } from 'vitest';
import type { VersionNews } from '../core/protocol.ts';
import { type InstalledClient, listVersions } from './version-list.ts';

/**
 * 3.10 and 3.11 would come before 3.9 if compared as text. 3.8 has no date and isn't installed, so
 * no device lists it; 3.9 has none either, but stays as the installed one.
 */
const versions: VersionNews[] = [
  { version: '3.11', releasedate: { Android: '2026-12-02' } },
  { version: '3.10', releasedate: { web: '2026-12-01', iOS: '2026-12-03' }, text: ['All'], os: { desktop: ['Mouse'] } },
  { version: '3.9', text: ['Maps'], os: { iOS: ['Phone'], noApp: ['Page'] } },
  { version: '3.8' },
  { version: '3.1', releasedate: '2026-01-01' },
];
const browser: InstalledClient = { clientVersion: '3.9', appOS: 'noApp', isDesktop: true };

test.each<[string, Partial<InstalledClient>, string[]]>([
  ['a browser', {}, ['3.10 1 2026-12-01 All Mouse', '3.9 0 - Maps Page', '3.1 -1 2026-01-01']],
  [
    'an iPhone',
    { appOS: 'iOS', isDesktop: false },
    ['3.10 1 2026-12-03 All', '3.9 0 - Maps Phone', '3.1 -1 2026-01-01'],
  ],
  ['Android', { appOS: 'Android', isDesktop: false }, ['3.11 1 2026-12-02', '3.9 0 - Maps', '3.1 -1 2026-01-01']],
])('%s sees what is released for it, and its own version', (_name, client, expected) => {
  const listed = listVersions(versions, { ...browser, ...client });
  // A missing date becomes "-", so the changes keep their place in the line.
  expect(
    listed.map(({ version, status, releaseDate = '-', changes }) =>
      [version, status, releaseDate, ...changes].join(' '),
    ),
  ).toEqual(expected);
});
