/*
 * Moves sliders in a browser by touch, tap and keyboard and compares their values and events with
 * what the pixel distances should give. `show` puts a slider into `holder` at a known width and
 * waits for the layout, since the distances in the tests rest on it. `holder` is shared and
 * destroyed after each test.
 */
import { afterEach, beforeAll, describe, expect, it, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { Container } from '../base/container.ts';
import { middle, swipe } from '../base/testing/finger.ts';
import { registerFake } from '../base/testing/registry-fake.ts';
import { until } from '../base/testing/until.ts';
import { loadTexts } from '../core/testing/texts.ts';
import { DoubleSlider } from './double-slider.ts';
import { Slider } from './slider.ts';
import type { SliderBase, Thumb } from './slider-base.ts';

let holder: Container;

beforeAll(() => {
  loadTexts();
  registerFake('screenServices', { removeFocus: () => 0 });
});
afterEach(() => holder.destroy());

/** The track is 340 pixels long, so thumbs have 300 to move on. */
async function show<S extends SliderBase>(slider: S): Promise<S> {
  // 32 of the 372 pixels don't go to the track.
  holder = Container.create({ width: 372, items: [slider] });
  holder.render(document.body);
  await until(() => expect(slider.track.clientWidth).toBe(340));
  return slider;
}

async function drag(slider: SliderBase, index: number, distance: number): Promise<void> {
  const [x, y] = middle((slider.getThumb(index) as Thumb).el);
  await swipe([x, y], [x + distance / 2, y], [x + distance, y]);
}

describe('a slider', () => {
  it('is moved by finger, by a tap on its track and by keys, and says nothing about its first value', async () => {
    const changes: number[][] = [];
    const slider = await show(
      Slider.create({
        maxValue: 30,
        increment: 5,
        value: 11,
        listeners: { change: (_slider, _thumb, value, old) => changes.push([value, old]) },
      }),
    );
    expect(slider.getValue()).toBe(10);
    // One unit is 10 pixels here: the thumb goes from 100 to 194, which is 19.4 and becomes 20.
    await drag(slider, 0, 94);
    // A single point makes a tap. It is 20 pixels in, half a thumb, so the thumb goes to offset 0.
    await swipe([slider.track.getBoundingClientRect().left + 20, middle(slider.track)[1]]);
    slider.getThumb()?.el.focus();
    await userEvent.keyboard('{ArrowRight}{End}');
    expect(changes).toEqual([
      [20, 10],
      [0, 20],
      [5, 0],
      [30, 5],
    ]);
  });

  it('keeps its thumb on the track when its limits come later and the width changes', async () => {
    const slider = await show(Slider.create({ value: 0 }));
    // Assigning the limits moves nothing; the new width does, through the slider's observer. The
    // value 0 is then placed as 100, the new lower limit, and so at offset 0.
    Object.assign(slider, { minValue: 100, maxValue: 200 });
    holder.setWidth(300);
    await until(() => expect(slider.track.clientWidth).toBe(268));
    await until(() => expect(slider.getThumb()?.offset).toBe(0));
  });

  it('stays after a veto and while it is disabled', async () => {
    const slider = await show(Slider.create({ value: 50, listeners: { beforechange: () => false } }));
    expect(slider.setValue(60)).toBe(false);
    slider.disable();
    await drag(slider, 0, 50);
    expect(slider.getValue()).toBe(50);
  });
});

describe('a double slider', () => {
  it('keeps its thumbs from passing each other', async () => {
    const ended = vi.fn();
    const slider = await show(DoubleSlider.create({ maxValue: 10, value: [2, 6], listeners: { dragend: ended } }));
    // 250 pixels are more than 8 of the 10 units, enough to carry the thumb from 2 past the other
    // one at 6.
    await drag(slider, 0, 250);
    expect(slider.getValue()).toEqual([6, 6]);
    expect(ended.mock.lastCall?.[2]).toEqual([6, 6]);
    slider.getThumb(1)?.el.focus();
    // ArrowLeft has no effect, as the first thumb stands at 6 too, so ArrowRight starts from 6.
    await userEvent.keyboard('{ArrowLeft}{ArrowRight}');
    expect(slider.getValue()).toEqual([6, 7]);
  });

  it('moves finer the further the finger is away', async () => {
    const slider = await show(DoubleSlider.create({ maxValue: 260, value: [0, 260] }));
    const [x, y] = middle(slider.getThumb(0)?.el as Element);
    // The first 10 pixels are dragged level with the thumb, the last 100 from 120 pixels below it.
    // At full speed, 110 pixels would give more than 60.
    await swipe([x, y], [x + 10, y], [x + 10, y + 120], [x + 110, y + 120]);
    expect(slider.getValue()[0]).toBe(60);
  });

  it('over days shows their names and spans a clock change', () => {
    // This test doesn't call `show`, but `afterEach` still needs a holder to destroy.
    holder = Container.create();
    // Months count from 0, so this is March. Noon on the 31st would be after the end at 11, which
    // leaves four days. European clocks change on the 29th; steps of 24 hours would show 13 from
    // then on.
    const days = DoubleSlider.getSliderValues(new Date(2026, 2, 27, 12), new Date(2026, 2, 31, 11));
    expect(days.map((day) => [day.getDate(), day.getHours()])).toEqual([
      [27, 12],
      [28, 12],
      [29, 12],
      [30, 12],
    ]);
    const mapper = DoubleSlider.getSliderDateMapper(days);
    expect(mapper.getValueByDate(new Date(2026, 2, 29, 3))).toBe(2);
    // A date outside the days has no step, and 4 is one past the last step, 3.
    expect([mapper.getValueByDate(new Date(2025, 2, 29)), mapper.getDisplayValue(4)]).toEqual([undefined, false]);
    const slider = DoubleSlider.create({ value: [0, 9], valueMapper: mapper });
    expect(slider.getValue()).toEqual([0, 3]);
    // `map` calls the function without its mapper, so `getValueByDate` must work without `this`.
    const toSteps = (...dates: [Date, Date]) => dates.map(mapper.getValueByDate) as [number?, number?];
    expect(slider.setValue(toSteps(new Date(2025, 0, 1), new Date(2026, 2, 29))).getValue()).toEqual([0, 2]);
    slider.setLabel('Time');
    const { ariaLabel, ariaValueText } = slider.getThumb(1)!.el;
    expect([ariaLabel, ariaValueText]).toEqual(['Time', `To: ${mapper.getDisplayValue(2)}`]);
  });
});
