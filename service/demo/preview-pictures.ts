import { previewPictures } from '../../src/core/preview-pictures.ts';
import type { Pictures } from '../pictures.ts';
import { demoPicture } from './pictures.ts';

/** Has the pictures there that the preview account shows: its data come from the client and name fixed files. */
export function preparePreviewPictures(pictures: Pictures): void {
  for (const kind of ['item', 'user'] as const) {
    for (const [file, drawing] of Object.entries(previewPictures[kind])) pictures.put(kind, file, demoPicture(drawing));
  }
}
