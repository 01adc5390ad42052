/*
 * Shows the map components in turn: a position picker, the visibility choice of an item, an area
 * picker with a fixed list of radii, a still picture and a movable map with markers. The shared
 * settings (tile address, credit, own position) and the fake controllers are put in place first,
 * since they are global state and not passed to the components. Picks, config changes and marker
 * taps end in the log of the stage. Screens asked for by name go through the fake view controller,
 * which loads, builds and shows them.
 */
import { Container } from '../../src/base/container.ts';
import { isRegistered, register } from '../../src/base/registry.ts';
import { loadView } from '../../src/base/views.ts';
import '../../src/components/map/map-helper.ts';
import '../../src/components/map/map-screens.ts';
import { MapWidget } from '../../src/components/map/map-widget.ts';
import { PositionPicker } from '../../src/components/map/position-picker.ts';
import { StillMap } from '../../src/components/map/still-map.ts';
import { getVisibilityMap } from '../../src/components/map/visibility.ts';
import { getVisibilityFieldSet } from '../../src/components/map/visibility-field-set.ts';
import { App } from '../../src/core/app.ts';
import { buildSettings } from '../../src/core/build-settings.ts';
import { Item } from '../../src/model/item.ts';
import { Position } from '../../src/model/location.ts';
import { FieldSet } from '../../src/toolkit/field-set.ts';
import type { Sheet } from '../../src/toolkit/sheet.ts';
import type { Stage } from '../stage.ts';

const ZURICH = new Position(47.3769, 8.5417);
const HARBOUR = new Position(47.3636, 8.5349);
const IMAGES = '/res/images';

/** In place of a map server: each tile says which one it is. `&tiles=none` leaves the plain ground. */
const TILE = `<svg xmlns="http://www.w3.org/2000/svg" width="256" height="256">
  <rect width="256" height="256" fill="#e9efe3"/>
  <path d="M0 90Q128 30 256 90M90 0Q30 128 90 256" stroke="#fff" stroke-width="14" fill="none"/>
  <path d="M150 256Q170 180 256 170V256z" fill="#a9c7ea"/>
  <text x="110" y="140" font-family="sans-serif" font-size="13" fill="#8e8e92">{z}/{x}/{y}</text>
</svg>`;

export default ({ show, log }: Stage): void => {
  const hasTiles = new URLSearchParams(location.search).get('tiles') !== 'none';
  // encodeURIComponent escapes the braces as well, so {z} would arrive as %7Bz%7D and no longer be
  // a placeholder. The replace turns just the x, y and z forms back; the rest of the SVG stays
  // encoded for use in a data address.
  const encoded = encodeURIComponent(TILE).replace(/%7B([xyz])%7D/g, '{$1}');
  const tileAddress = hasTiles ? `data:image/svg+xml,${encoded}` : '';
  Object.assign(buildSettings, { tileAddress, tileCredit: '© The makers of the map' });
  App.config.myPosition = { lat: ZURICH.lat(), lng: ZURICH.lng() };
  registerShell();

  const picker = PositionPicker.create({
    id: 'place',
    viewConfig: {
      position: ZURICH,
      onPositionChange: (position) => log('picked', position.lat(), position.lng()),
    },
  });
  show('A place', FieldSet.create({ items: [picker] }));

  const item = new Item({ itemCode: 1, name: 'Camper van', info: 'Sleeps four' });
  // Both values are set before the listener is attached, so the log starts with the first change
  // made on the screen.
  item.setConfig('itemLocation', [ZURICH.lat(), ZURICH.lng()], true);
  item.setConfig('isPublic', 2.5, true);
  item.addListener('configChange', (name, value) => log(name, value));
  const form = { viewName: 'workbench', viewConfig: { itemObject: item }, setActiveElement: () => {} };
  show('Who can find an item', getVisibilityFieldSet(form));

  // slice(1) leaves the first entry of the visibility map out of the options; it copies, so the
  // shared map keeps that entry.
  const area = PositionPicker.create({
    id: 'area',
    viewConfig: { position: HARBOUR, radius: { options: getVisibilityMap().slice(1), value: 10 } },
  });
  show('An area from a list', FieldSet.create({ items: [area] }));

  const still = StillMap.create({ location: HARBOUR, circle: 0.5 });
  still.setHeight(160);
  show('A picture of a map', still);

  const map = MapWidget.create({ center: ZURICH, autoCenterMap: false, height: 400 });
  // The first marker has the same coordinates as the centre, the second lies slightly north-west
  // of it. The click handler gets the id given here, so a tap on the boat logs 2.
  map.setMarkers({
    markers: [
      { lat: 47.3769, lng: 8.5417, img: `${IMAGES}/korvalta_bg_001_s.jpg`, id: 1, label: 'Van' },
      { lat: 47.3789, lng: 8.5387, img: `${IMAGES}/korvalta_bg_006_s.jpg`, id: 2, label: 'Boat' },
    ],
    markerConfig: { click: (id) => log('tapped', id) },
  });
  show('Things on a map', Container.create({ items: [map] }));
};

const STATISTICS = [
  { title: 'item.statistics.item.userTotal', info: '4' },
  { title: 'item.statistics.itemTotalBookings.total', info: '12' },
];

/** Opens the screens of the map as the client does. */
function registerShell(): void {
  // The registry outlives a visit to this page. This name is registered last below, so once it is
  // there the other four from an earlier run are there too, and nothing is registered twice.
  if (isRegistered('controllerViews')) return;
  register('viewport', { tabletMode: false } as never);
  register('TreeStore', { getUser: () => undefined } as never);
  register('controllerInstructions', { showMessages: () => {} } as never);
  register('controllerApp', {
    // The same statistics answer any request, whatever it asks for. The timeout lets send return
    // before the callback runs, as with a real server; a request without a callback is simply
    // ignored.
    send: ({ callbackFunction }: { callbackFunction?: (answer: object) => void }) =>
      void setTimeout(() => callbackFunction?.({ success: true, data: STATISTICS })),
  } as never);
  // The order matters: the class is loaded before it can be created, and the content is built
  // before the screen is shown. Each call creates a new screen, so it is destroyed on hide;
  // otherwise hidden ones would pile up.
  const showView = async ({ view, config }: { view: string; config: object }): Promise<void> => {
    const screen = (await loadView(view)).create(config) as Sheet;
    screen.initComponentContent();
    screen.addListener('hide', () => screen.destroy());
    screen.show();
  };
  register('controllerViews', { showView } as never);
}
