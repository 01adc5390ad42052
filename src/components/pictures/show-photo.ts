import { dispatch } from '../../base/registry.ts';
import type { ImageClass } from '../../model/image.ts';

/** Shows a picture full-screen. */
export function showPhoto(image: ImageClass): void {
  dispatch({
    controller: 'controllerViews',
    action: 'showView',
    view: 'panelPhoto',
    config: { viewConfig: { image } },
  });
}
