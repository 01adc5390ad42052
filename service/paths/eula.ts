import type { LicenceAnswer } from '../../src/core/protocol.ts';
import { licence } from '../licence.ts';
import { openPath } from '../path.ts';
import { acceptedLanguage } from '../texts.ts';

/** What users agree to when they sign up. */
export default openPath('eula', ({ languages }): LicenceAnswer => {
  return { success: true, data: licence(acceptedLanguage(languages)) };
});
