import type { VersionsAnswer } from '../../src/core/protocol.ts';
import { userPath } from '../path.ts';
import { toLanguageCode } from '../texts.ts';
import { versionNews } from '../versions.ts';

/** What is new in each version of the client. */
export default userPath('bin/versions', ({ params, langCode }): VersionsAnswer => {
  const versions = versionNews(toLanguageCode(params.number('langCode')) ?? langCode);
  return { success: true, versions };
});
