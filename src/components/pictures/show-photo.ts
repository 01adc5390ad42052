/*
 * Opens the view named `panelPhoto`, with the image as its config.
 */
import { openView } from '../../base/views.ts';
import type { ImageClass } from '../../model/image.ts';

/** Shows a picture full-screen. */
export function showPhoto(image: ImageClass): void {
  openView('panelPhoto', { image });
}
