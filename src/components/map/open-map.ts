import { lookup } from '../../base/registry.ts';
import { openView } from '../../base/views.ts';
import type { TrackMapConfig } from './track-map.ts';

/** On a tablet, the map comes in a window. */
export function openMap(viewConfig: TrackMapConfig): void {
  openView(lookup('viewport').tabletMode ? 'panelPopupMap' : 'panelSheetMap', viewConfig);
}
