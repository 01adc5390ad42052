import { lookup } from '../../base/registry.ts';
import { openView, type ViewOptions } from '../../base/views.ts';
import type { TrackMapConfig } from './track-map.ts';

/** On a tablet, the map comes in a window. */
export function openMap(viewConfig: TrackMapConfig, options?: ViewOptions): void {
  openView(lookup('viewport').tabletMode ? 'panelPopupMap' : 'panelSheetMap', viewConfig, options);
}
