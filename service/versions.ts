import type { LanguageCode, NewVersion, VersionNews } from '../src/core/protocol.ts';
import { compareVersions } from '../src/core/versions.ts';

interface Version extends Omit<VersionNews, 'text'> {
  text: Record<LanguageCode, string[]>;
}

/** The client's versions, the newest first. */
const VERSIONS: Version[] = [
  {
    version: '3.1',
    releasedate: { web: '2026-12-01' },
    text: {
      1: [
        'Korvalta runs in every browser, on phones, tablets and computers.',
        'Costs can be entered without a connection.',
      ],
      2: [
        'Korvalta läuft in jedem Browser, auf Handy, Tablet und Computer.',
        'Kosten lassen sich ohne Verbindung eintragen.',
      ],
      3: [
        'Korvalta fonctionne dans tous les navigateurs, sur téléphone, tablette et ordinateur.',
        'Les frais peuvent être saisis sans connexion.',
      ],
      4: [
        'Korvalta funciona en cualquier navegador, en móvil, tableta y ordenador.',
        'Los gastos se pueden anotar sin conexión.',
      ],
    },
  },
];

/** Older clients don't understand this service any more. */
const OLDEST = '3.0';

export function versionNews(langCode: LanguageCode): VersionNews[] {
  return VERSIONS.map((version) => ({ ...version, text: version.text[langCode] }));
}

/** What a client of this version has to be told; nothing while it is the newest. */
export function newVersionFor(clientVersion: string | undefined): NewVersion | undefined {
  if (!clientVersion || compareVersions(clientVersion, VERSIONS[0]!.version) >= 0) return undefined;
  return { versionExpired: compareVersions(clientVersion, OLDEST) < 0 };
}
