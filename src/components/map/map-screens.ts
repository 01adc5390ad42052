import type { Layout } from '../../base/container.ts';
import type { PanelLifecycle } from '../../base/panel-lifecycle.ts';
import { registerView } from '../../base/views.ts';
import { text } from '../../core/texts.ts';
import { sendEventTracking } from '../../core/usage.ts';
import { Panel } from '../../toolkit/panel.ts';
import { Sheet } from '../../toolkit/sheet.ts';
import type { PlaceMarkers } from './places-map.ts';
import { TrackMap, type TrackMapConfig } from './track-map.ts';

declare module '../../base/views.ts' {
  interface Views {
    panelSheetMap: MapSheet;
    panelPopupMap: MapPopUp;
  }
}

// biome-ignore lint/suspicious/noExplicitAny: what classes are mixed into has to be written like this
type ScreenBase = new (...args: any[]) => PanelLifecycle;

/** The map as a screen. What it shows comes with the request: see `TrackMapConfig`. */
function withMap<B extends ScreenBase>(Base: B) {
  return class extends Base {
    override layout: Layout = 'fit';
    override backgroundNoForm = true;
    override ariaLabel = text('app.demo.viewItemLocation1.title');
    declare viewConfig: TrackMapConfig;
    places!: TrackMap;

    override initComponentContent(): void {
      if (!this.places) {
        sendEventTracking({ page: 'map' });
        this.places = TrackMap.create({ viewConfig: this.viewConfig, listeners: { close: () => void this.hide() } });
        this.add(this.places);
      }
      super.initComponentContent();
    }

    override onViewReady(): void {
      // A screen that was kept has something else to show now.
      if (this.places.viewConfig !== this.viewConfig) this.places.showPlaces(this.viewConfig);
      super.onViewReady();
    }

    override onViewActivated(): void {
      this.places.showHints();
    }

    clearMarkers(): void {
      this.places.clearMarkers();
    }

    addMarkersToMap(markers?: PlaceMarkers): void {
      this.places.addMarkersToMap(markers);
    }
  };
}

/** On a phone, the map is the whole page. */
export class MapSheet extends withMap(Sheet) {
  static override showRendered = true;
}

/** On a tablet, it is a window. */
export class MapPopUp extends withMap(Panel) {
  static override popUp = true as const;
  override viewType = 'Popup' as const;
  override width = '80%';
  override height = '65%';
}

registerView('panelSheetMap', MapSheet);
registerView('panelPopupMap', MapPopUp);
