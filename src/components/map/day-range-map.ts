import './day-range-map.css';
import { today } from '../../base/clock.ts';
import { Component } from '../../base/component.ts';
import { markup } from '../../base/markup.ts';
import { describeDays, getTomorrow } from '../../core/dates.ts';
import { text, textMarkup, writeLabel } from '../../core/texts.ts';
import { ClickableText } from '../../toolkit/clickable-text.ts';
import { DoubleSlider } from '../../toolkit/double-slider.ts';
import type { MapPopUp, MapSheet } from './map-screens.ts';
import { openMap } from './open-map.ts';
import type { PlaceInfo, PlaceMarker } from './places-map.ts';

export interface DayRangeMapOptions {
  /** Where the slider begins. Its other days have the same time of day, up to the start of tomorrow. */
  firstDay: Date;
  /** What is there until a thumb has been moved. The map shows all of it. */
  markers: readonly PlaceMarker[];
  /** What is there on the chosen days. How a day counts is up to the caller: they come as they are on the slider. */
  getMarkers: (from: Date, to: Date) => readonly PlaceMarker[];
  /** Stand above the slider. */
  controls?: Component[];
}

export interface DayRangeMap {
  /** For whatever else changes what is shown. The map stays where it is. */
  setMarkers: (markers: readonly PlaceMarker[]) => void;
}

/** A map of places in time, with a slider that chooses the days. */
export function showDayRangeMap({ firstDay, markers, getMarkers, controls = [] }: DayRangeMapOptions): DayRangeMap {
  let screen: MapSheet | MapPopUp | undefined;
  /** A thumb was moved while the map was still on its way. */
  let waiting: readonly PlaceMarker[] | undefined;
  const setMarkers: DayRangeMap['setMarkers'] = (shown) => {
    waiting = screen ? undefined : shown;
    if (!screen || screen.isDestroyed) return;
    screen.clearMarkers();
    screen.addMarkersToMap(shown);
  };
  const slider = createDaySlider(firstDay, (from, to) => setMarkers(getMarkers(from, to)));
  openMap(
    { markers: { markers, zoom: true }, controls: [...controls, slider], hasHints: false },
    {
      onViewActivated: (opened) => {
        screen = opened as MapSheet | MapPopUp;
        if (waiting) setMarkers(waiting);
      },
    },
  );
  return { setMarkers };
}

function createDaySlider(firstDay: Date, choose: (from: Date, to: Date) => void): DoubleSlider {
  const days = DoubleSlider.getSliderValues(firstDay, getTomorrow(today()));
  // A clock that goes wrong can put the first day after today.
  const mapper = DoubleSlider.getSliderDateMapper(days.length > 0 ? days : [firstDay]);
  const last = mapper.data.length - 1;
  const describe = (from: number, to: number): string => describeDays(mapper.data[from]!, mapper.data[to]!);
  const slider = DoubleSlider.create({
    cls: 'daySlider',
    label: describe(0, last),
    maxValue: last,
    valueMapper: mapper,
    value: [0, last],
  });
  slider.addListener('dragend', (_slider, _thumb, [from, to]) => {
    slider.setLabel(describe(from, to));
    choose(new Date(mapper.data[from]!), new Date(mapper.data[to]!));
  });
  return slider;
}

/** A line of what opens above a marker. With `open`, its value is a link. */
export interface PlaceInfoLine {
  label: string;
  value: string | number;
  open?: () => void;
}

/**
 * What opens above a marker: "Info" and what is known of the place, line by line. A link leads away from the map, which
 * closes: as a window, it would lie over what comes.
 */
export function createPlaceInfo(lines: readonly PlaceInfoLine[]): PlaceInfo {
  return {
    label: lines.map(({ label, value }) => writeLabel(label, value)).join(', '),
    create: () => drawPlaceInfo(lines),
  };
}

function drawPlaceInfo(lines: readonly PlaceInfoLine[]): ClickableText {
  const functions: (() => void)[] = [];
  const rows = lines.map(({ label, value, open }) => {
    if (!open) return markup`<div>${textMarkup('joined.label', [label, value])}</div>`;
    functions.push(() => {
      const popUp = info.el.closest('.popUpView');
      if (popUp) Component.of(popUp)?.hide();
      open();
    });
    return markup`<div>${textMarkup('joined.label', [label, markup`<span id="${functions.length - 1}">${value}</span>`])}</div>`;
  });
  const info = ClickableText.create({ cls: 'placeInfo', functions, html: markup`<b>${text('info')}</b>${rows}` });
  return info;
}
