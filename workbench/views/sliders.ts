/*
 * Shows controls that are dragged or switched: single and double sliders, segmented buttons, a
 * carousel and a progress bar, and last a text with a clickable part. Most are created ready for
 * show; the radius slider gets its listeners afterwards, because they change its own label.
 * Changes made by the user are written to the log.
 */
import { Button } from '../../src/base/button.ts';
import { today } from '../../src/base/clock.ts';
import { markup } from '../../src/base/markup.ts';
import { BasePanel } from '../../src/base/panel.ts';
import { addDays } from '../../src/core/days.ts';
import { AppRes } from '../../src/core/texts.ts';
import { Carousel } from '../../src/toolkit/carousel.ts';
import { ClickableText } from '../../src/toolkit/clickable-text.ts';
import { DoubleSlider } from '../../src/toolkit/double-slider.ts';
import { FieldSet } from '../../src/toolkit/field-set.ts';
import { ProgressLoader } from '../../src/toolkit/progress-loader.ts';
import { SegmentedButton } from '../../src/toolkit/segmented-button.ts';
import { Slider } from '../../src/toolkit/slider.ts';
import type { Stage } from '../stage.ts';

const RADIUS = ['Private', 'House', 'Street', 'Part of town', 'Whole town', 'Region'];
const LONG = 'Sichtbar für alle Menschen, die in der näheren und weiteren Umgebung nach etwas suchen';

export default ({ show, log }: Stage): void => {
  // Covers the span from 30 days before today up to today. The slider for days works with plain
  // positions, starting at [0, 30], and the mapper made from this list turns them into dates.
  const days = DoubleSlider.getSliderValues(addDays(today(), -30), today());
  // The value is an index into RADIUS, so the maximum is 5 for six names, and label and value must
  // start at the same place: 2 is 'Street'.
  const radius = Slider.create({ label: RADIUS[2], maxValue: RADIUS.length - 1, value: 2 });
  radius.addListener({
    // During a drag the label follows the thumb, but nothing is logged.
    drag: (_slider, _thumb, value) => radius.setLabel(RADIUS[value]),
    // Sets the label again, so it fits the final value even if no drag came before, and logs the
    // new value with the old one.
    change: (_slider, _thumb, value, old) => {
      radius.setLabel(RADIUS[value]);
      log('radius', value, 'before', old);
    },
  });
  show(
    'Sliders',
    FieldSet.create({
      items: [
        radius,
        Slider.create({ ariaLabel: 'Zoom', minValue: 1, maxValue: 3, increment: 0.1, value: 1.5 }),
        Slider.create({ label: LONG, disabled: true, value: 40 }),
        DoubleSlider.create({
          label: 'Activity',
          maxValue: 12,
          value: [3, 9],
          listeners: { change: (_slider, _thumb, values) => log('activity', ...values) },
        }),
        DoubleSlider.create({
          ariaLabel: 'Days',
          value: [0, 30],
          valueMapper: DoubleSlider.getSliderDateMapper(days),
        }),
      ],
    }),
  );
  show('Segments', createSegments(['Day', 'Month', 'Year'], log));
  show('Segments with long texts', createSegments(['Letzte 30 Tage', 'Das ganze laufende Jahr', 'Alles'], log));
  // The cards bear the numbers 1 to 5, while the carousel counts from 0: activeItem 1 opens the
  // card marked 2, and the log adds 1 to match what is seen.
  const cards = ['booking', 'costs', 'location', 'notes', 'page'].map((color, index) => {
    const card = BasePanel.create({ html: `${index + 1}` });
    card.el.style.background = `var(--kv-${color})`;
    return card;
  });
  show(
    'Carousel',
    Carousel.create({
      height: 200,
      items: cards,
      activeItem: 1,
      listeners: { cardswitch: (_carousel, _card, _old, index) => log('card', index + 1) },
    }),
  );
  show('Progress', ProgressLoader.create({ autostart: { to: 62, duration: 800 } }));
  show(
    'Links in a text',
    ClickableText.create({
      html: markup`By signing up you accept the <span>licence agreement</span>.`,
      functions: [() => log('licence', AppRes.getLang())],
    }),
  );
};

/**
 * Builds one button for each text and starts with the first pressed. pressedButton takes the
 * button object itself and not its text, so the list is made beforehand and both options refer to
 * the same objects.
 */
function createSegments(texts: string[], log: Stage['log']): SegmentedButton {
  const items = texts.map((text) => Button.create({ text }));
  return SegmentedButton.create({
    items,
    pressedButton: items[0],
    listeners: { toggle: (_control, { text }, pressed) => log(text, pressed) },
  });
}
