import { Button } from '../../base/button.ts';
import { today } from '../../base/clock.ts';
import { dispatch } from '../../base/registry.ts';
import {
  createPlaceInfo,
  type DayRangeMap,
  type PlaceInfoLine,
  showDayRangeMap,
} from '../../components/map/day-range-map.ts';
import type { PlaceMarker } from '../../components/map/places-map.ts';
import { alert } from '../../core/alert.ts';
import { App } from '../../core/app.ts';
import { formatDate, getTomorrow, parseDate, startOfDay } from '../../core/dates.ts';
import type { AppDataAnswer, ItemPlace, UserPlace } from '../../core/protocol.ts';
import { text } from '../../core/texts.ts';
import { getImageUrl } from '../../core/urls.ts';
import { Position } from '../../model/location.ts';
import { showProfile } from '../../shell/open-profile.ts';
import type { TextFieldOption } from '../../toolkit/option-row.ts';
import { type FilterConfig, StoreFilter } from '../../toolkit/store-filter.ts';

const TIMES = ['MODIFY_TIME', 'JOIN_TIME'] as const;
type Times = Partial<Record<(typeof TIMES)[number], Date>>;
type Timed<P> = Omit<P, keyof Times> & Times;
/** A user, or an item: only users have `CREATE_ITEMS`. */
type Place = Timed<UserPlace> | Timed<ItemPlace>;

const isUser = (place: Place): place is Timed<UserPlace> => 'CREATE_ITEMS' in place;

/** Asks where users and items are, and shows them on a map. The row that was tapped is busy meanwhile. */
export function showLocations(row: TextFieldOption): void {
  row.setLoading(true);
  dispatch({
    controller: 'controllerApp',
    action: 'send',
    url: 'appData',
    params: { action: 'locations' },
    requestCnt: false,
    callbackFunction: (answer) => {
      // Whoever has left the screen doesn't want the map any more.
      if (row.isDestroyed) return;
      row.setLoading(false);
      const { success, locations } = answer as AppDataAnswer;
      if (success && locations) showPlaces([...locations.users, ...locations.items].map(readTimes));
    },
  });
}

function readTimes(place: UserPlace | ItemPlace): Place {
  return { ...place, MODIFY_TIME: parseDate(place.MODIFY_TIME), JOIN_TIME: parseDate(place.JOIN_TIME) };
}

function showPlaces(places: Place[]): void {
  places.sort((one, other) => Number(one.MODIFY_TIME ?? 0) - Number(other.MODIFY_TIME ?? 0));
  const firstDay = places.find(({ MODIFY_TIME }) => MODIFY_TIME)?.MODIFY_TIME;
  if (!firstDay) {
    alert({ title: text('superUser.locations'), msg: text('no.data.text') });
    return;
  }
  let map: DayRangeMap | undefined;
  const filter = new StoreFilter<Place>({
    title: text('filter'),
    data: places,
    filterConfig: createFilters(),
    onChange: () => map?.setMarkers(filter.items.map(toMarker)),
  });
  map = showDayRangeMap({
    firstDay,
    markers: filter.items.map(toMarker),
    getMarkers: (from, to) => {
      filter.applyFilter('time', { from, to });
      return filter.items.map(toMarker);
    },
    controls: [createFilterButton(filter)],
  });
}

function createFilterButton(filter: StoreFilter<Place>): Button {
  return Button.create({
    cls: 'mapWideButton',
    text: text('filter'),
    icon: getImageUrl('Button_settings.png'),
    iconMask: true,
    handler: () => {
      // Nothing else can be seen over a map that fills the screen.
      const whole = document.fullscreenElement;
      filter.showFilterOptions({ renderTo: whole instanceof HTMLElement ? whole : undefined });
    },
  });
}

/** At first only what has changed today is shown, whatever the slider covers. */
function createFilters(): FilterConfig<Place> {
  const name = (key: string): string => text(`superUser.places.${key}`);
  const range = (field: string, title: string) =>
    ({ type: 'range', field: field as keyof Place, label: title, from: 0 }) as const;
  return {
    timeFilterBy: {
      type: 'radio',
      label: name('time'),
      value: 'MODIFY_TIME',
      options: [
        { label: name('modifyTime'), value: 'MODIFY_TIME' },
        { label: name('joinTime'), value: 'JOIN_TIME' },
      ],
    },
    showUsers: {
      type: 'boolean',
      label: name('showUsers'),
      value: true,
      filter: (place, { value }) => Boolean(value) || !isUser(place),
    },
    showItems: {
      type: 'boolean',
      label: name('showItems'),
      value: true,
      filter: (place, { value }) => Boolean(value) || isUser(place),
    },
    onlyPublic: { type: 'boolean', field: 'PUBLIC' as keyof Place, label: name('onlyPublic'), value: false },
    time: {
      type: 'time',
      from: startOfDay(today()),
      to: getTomorrow(today()),
      filter: (place, { from, to }, { timeFilterBy }) => {
        const time = place[timeFilterBy?.value as keyof Times];
        return !time || !(time < from! || time > to!);
      },
    },
    activityRange: range('ACTIVITIES', label('activity')),
    errorRange: range('ERRORS', label('errors')),
    items: range('ALL_ITEMS', name('items')),
    owner: range('CREATE_ITEMS', name('owner')),
  };
}

function toMarker(place: Place): PlaceMarker {
  const radius = isUser(place) ? 0 : place.PUBLIC;
  return {
    position: new Position(place.LAT, place.LNG),
    src: isUser(place) ? 'maps_marker.png' : 'maps_marker_red.png',
    info: createPlaceInfo(isUser(place) ? describeUser(place) : describeItem(place)),
    circle: radius > 0 ? { radius, color: App.config.theme.colorGreenStrong, opacity: 0.1 } : undefined,
  };
}

const label = (name: string): string => text(`superUser.place.${name}`);

function describeUser(user: Timed<UserPlace>): PlaceInfoLine[] {
  return [
    { label: text('promo.map.user'), value: user.USER_CD, open: () => showProfile(user.USER_CD) },
    ...describePlace(user),
    { label: label('errors'), value: user.ERRORS },
    { label: label('items'), value: user.ALL_ITEMS },
    { label: label('owner'), value: user.CREATE_ITEMS },
  ];
}

function describeItem(item: Timed<ItemPlace>): PlaceInfoLine[] {
  return [
    { label: label('item'), value: item.ITEM_CD },
    ...describePlace(item),
    { label: text('promo.map.user'), value: item.USER_CD, open: () => showProfile(item.USER_CD) },
    { label: label('members'), value: item.USER_COUNT },
    { label: label('public'), value: item.PUBLIC },
  ];
}

function describePlace({ NAME, JOIN_TIME, MODIFY_TIME, ACTIVITIES }: Place): PlaceInfoLine[] {
  const write = (time?: Date): string => (time ? formatDate(time, App.config.formatDateTime) : '');
  return [
    { label: label('name'), value: NAME },
    { label: label('joinTime'), value: write(JOIN_TIME) },
    { label: label('modifyTime'), value: write(MODIFY_TIME) },
    { label: label('activity'), value: ACTIVITIES },
  ];
}
