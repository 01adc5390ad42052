/*
 * Builds the sheet in which a span of days is chosen and, where the caller has one, a grouping.
 * Presets, slider and grouping buttons write straight into the caller's `chosen` object, and
 * nothing here takes that back when the sheet is cancelled. Drawing waits for `recalculate` or
 * `reload`, which run once the sheet is hidden. The slider works with places in a row of days from
 * the first day to today, and its mapper translates between places and days.
 */
import { Button } from '../base/button.ts';
import { today } from '../base/clock.ts';
import { alert } from '../core/alert.ts';
import { addDays, describeDays, sameDay, startOfDay } from '../core/dates.ts';
import { text } from '../core/texts.ts';
import { OptionSheet, type OptionSheetButton, type OptionSheetConfig } from '../shell/option-sheet.ts';
import { DoubleSlider } from '../toolkit/double-slider.ts';
import { SegmentedButton } from '../toolkit/segmented-button.ts';
import type { Grouping, Selection } from './series.ts';

/**
 * In the order of the buttons: `createGroupings` finds the pressed one by its index here.
 */
const GROUPINGS: [grouping: Grouping, label: string][] = [
  ['Y-m-d', 'view.statistics.group.day'],
  ['Y-m', 'view.statistics.group.month'],
  ['Y ', 'view.statistics.group.year'],
];
/** How many days back a selection begins that nobody has chosen. */
export const DEFAULT_DAYS = 30;

interface RangeActions {
  recalculate: () => void;
  reload: () => void;
}

export function describeRange({ selectionFrom, selectionTo }: Selection): string {
  return describeDays(selectionFrom, selectionTo);
}

/** Changes which time is shown, and by what it is grouped if it is. Nothing is drawn until the user says so. */
export function createRangeSheet(
  chosen: Selection & { grouped?: Grouping },
  firstDay: Date,
  { recalculate, reload }: RangeActions,
): OptionSheet {
  // `sheet` is only declared further down. That works because the returned handler doesn't run
  // before a button is tapped.
  const close = (act: () => void) => (): void => {
    sheet.hide();
    act();
  };
  const elements: OptionSheetConfig['elements'] = [
    { text: text('view.statistics.calcualate'), cls: 'recalculate', handler: close(recalculate) },
    'break',
    ...createRangeElements(chosen, firstDay),
  ];
  // With a grouping the order becomes reload, recalculate, ranges, groupings.
  if (chosen.grouped) {
    elements.unshift(createReloadButton(close(reload)), 'break');
    elements.push('break', createGroupings(chosen));
  }
  // The sheet has to outlast a tap on a range or a grouping, so `close` hides it explicitly.
  const sheet = OptionSheet.create({ cancel: true, viewConfig: { hideOnAction: false }, elements });
  return sheet;
}

/** Common ranges, and a slider for any other. */
function createRangeElements(chosen: Selection, firstDay: Date): OptionSheetConfig['elements'] {
  const now = startOfDay(today());
  const mapper = DoubleSlider.getSliderDateMapper(DoubleSlider.getSliderValues(firstDay, today()));
  // A day that has no place on the slider is put at its left end.
  const placeOf = (day: Date): number => mapper.getValueByDate(day) ?? 0;
  const slider = DoubleSlider.create({
    label: describeRange(chosen),
    maxValue: mapper.data.length - 1,
    valueMapper: mapper,
    value: [placeOf(chosen.selectionFrom), placeOf(chosen.selectionTo)],
  });
  // The caller's object is changed in place, since the caller reads its selection from there when
  // it draws.
  const choose = (selectionFrom: Date, selectionTo: Date): void => {
    Object.assign(chosen, { selectionFrom, selectionTo });
    slider.setLabel(describeRange(chosen));
  };
  slider.addListener('dragend', (_slider, _thumb, places) => {
    const [from, to] = places.map((place) => mapper.getValue(place));
    // A thumb that comes back to its day leaves a selection that begins before the first day as it was.
    const isSame = from && to && sameDay(from, chosen.selectionFrom) && sameDay(to, chosen.selectionTo);
    if (from && to && !isSame) choose(from, to);
  });
  const createRange = (name: string, from: Date): OptionSheetButton => ({
    text: text(`view.statistics.select.${name}`),
    handler: () => {
      choose(from, now);
      slider.setValue([placeOf(from), placeOf(now)]);
    },
  });
  // On 10 May 2024 the ranges begin on 1 May 2023, 1 January 2024, 10 April 2024 and 1 May 2024.
  // The first thus holds twelve whole months and the current one.
  const [year, month] = [now.getFullYear(), now.getMonth()];
  return [
    createRange('last12Months', new Date(year - 1, month, 1)),
    createRange('thisYear', new Date(year, 0, 1)),
    createRange('30days', addDays(now, -DEFAULT_DAYS)),
    createRange('thisMonth', new Date(year, month, 1)),
    'break',
    slider,
  ];
}

function createReloadButton(reload: () => void): OptionSheetButton {
  const title = text('view.statistics.reload.title');
  // Any answer but 'yes' leaves the sheet open and the figures as they are.
  const ask = (): void =>
    alert({
      title,
      msg: text('view.statistics.reload.text'),
      returnFunction: { fn: (answer) => answer === 'yes' && reload() },
    });
  return { text: title, handler: ask };
}

function createGroupings(chosen: { grouped?: Grouping }): SegmentedButton {
  const items = GROUPINGS.map(([grouping, label]) =>
    Button.create({
      text: text(label),
      flex: 1,
      handler: () => {
        chosen.grouped = grouping;
      },
    }),
  );
  // A grouping that isn't in the list gives the index -1, and so no pressed button.
  const pressedButton = items[GROUPINGS.findIndex(([grouping]) => grouping === chosen.grouped)];
  return SegmentedButton.create({ items, pressedButton });
}
