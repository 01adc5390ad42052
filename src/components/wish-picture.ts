import { AppRes } from '../core/texts.ts';

/** What stands for a wish that nobody has made yet. It has words on it. */
export function getWishPicture(): string {
  return `was_wuenschst_du_dir_${AppRes.langCode}.png`;
}
