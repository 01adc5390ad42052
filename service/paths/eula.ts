import type { LicenceAnswer } from '../../src/core/protocol.ts';
import { licence } from '../licence.ts';
import { openPath } from '../path.ts';
import { pageLanguage } from '../texts.ts';

/** What users agree to when they sign up. */
export default openPath('eula', ({ params, languages }): LicenceAnswer => {
  return { success: true, data: licence(pageLanguage(params, languages)) };
});
