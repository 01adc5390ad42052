/*
 * Drives wheels and pickers in a browser with swipes, clicks and keys, and checks the rows shown,
 * the value held and the events fired. The first group puts a single slot into a container through
 * setUp and collects its picks. The second builds whole pickers, mostly closing them by a row or a
 * key and reading the outcome from the change event. Whatever follows a movement is awaited with
 * until; the effects of setValue, setData and next are checked at once.
 */
import { afterEach, beforeAll, describe, expect, it, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { Container } from '../base/container.ts';
import { middle, swipe } from '../base/testing/finger.ts';
import { registerFake } from '../base/testing/registry-fake.ts';
import { until } from '../base/testing/until.ts';
import { App } from '../core/app.ts';
import { AppRes } from '../core/texts.ts';
import { DatePicker } from './date-picker.ts';
import { Picker } from './picker.ts';
import { Slot } from './picker-slot.ts';
import { Pickerslot } from './wheel-slot.ts';

/**
 * Each value equals its index: numbers(3) gives [0, '0'], [1, '1'], [2, '2']. The test of the
 * turning wheel relies on this when it computes a value from the scroll offset.
 */
const numbers = (count: number): [number, string][] => Array.from({ length: count }, (_, value) => [value, `${value}`]);

beforeAll(() => {
  // The done row has no text of its own in these pickers, so its label is this "back" entry.
  AppRes.load({ lang: { back: 'Back' }, langCode: 1, version: '1' });
  registerFake('screenServices', { removeFocus: () => 0, guardLeaving: () => () => {} });
});

describe('a wheel', () => {
  let holder: Container;
  // The holder is filled by setUp, so each test in this group has to call it.
  afterEach(() => holder.destroy());

  function setUp(slot: Slot): { slot: Slot; picks: unknown[]; shown: () => string[] } {
    const picks: unknown[] = [];
    // Listening starts before rendering, so a pick reported while the wheel is being set up would
    // end up in the list too.
    slot.addListener('slotpick', (_slot, value) => picks.push(value));
    holder = Container.create({ layout: { type: 'horizontal' }, height: 200, width: 100, items: [slot] });
    holder.render(document.body);
    // With rows 40 pixels high, middles at a distance of 0, 40 and 80 count as seen and 120
    // doesn't. That leaves up to five rows, with the chosen one at index 2.
    const isSeen = (node: HTMLElement): boolean => !node.hidden && Math.abs(middle(node)[1] - middle(slot.el)[1]) < 90;
    const shown = (): string[] =>
      [...slot.el.querySelectorAll<HTMLElement>('.ux-picker-item')]
        .filter(isSeen)
        .sort((first, second) => middle(first)[1] - middle(second)[1])
        .map((node) => node.textContent);
    return { slot, picks, shown };
  }

  it('without ends goes on from the last entry to the first, the shorter way', async () => {
    const { slot, picks, shown } = setUp(
      Pickerslot.create({ name: 'hour', slotHeight: 40, data: numbers(24), value: 23 }),
    );
    expect(shown()).toEqual(['21', '22', '23', '0', '1']);
    const before = slot.scroller.offset.y;
    slot.setValue(2);
    // From 23 to 2 it is three rows onward across the end (0, 1, 2), so 3 * 40 = 120 pixels,
    // against 21 rows back. The offset falls as the wheel goes onward.
    expect(slot.scroller.offset.y - before).toBe(-120);
    expect(shown()).toEqual(['0', '1', '2', '3', '4']);
    slot.el.focus();
    await userEvent.keyboard('{ArrowUp}{ArrowUp}{ArrowUp}');
    expect(picks).toEqual([1, 0, 23]);
  });

  it('follows the finger, tells once where it has stopped, and settles there', async () => {
    const { slot, picks, shown } = setUp(Slot.create({ name: 'list', data: numbers(30), value: 10 }));
    const [x, y] = middle(slot.el);
    await swipe([x, y], [x, y - 20], [x, y - 40], [x, y - 60]);
    await until(() => expect(picks).toHaveLength(1));
    expect(picks[0]).toBeGreaterThan(10);
    // The pick may be told before the wheel has reached its place, hence a second wait. Entry n
    // rests at -43 * n.
    await until(() => expect(slot.scroller.offset.y).toBe(-43 * Number(picks[0])));
    expect(shown()[2]).toBe(String(picks[0]));
    // Compared again after settling, because a second report would only show by now.
    expect(picks).toEqual([slot.getValue()]);
  });

  it('keeps its value among other entries, and shows names as they are typed', () => {
    const { slot, shown } = setUp(Slot.create({ name: 'list', data: ['a', '<b>b</b>', 'c'], value: 'c' }));
    // Taken as markup, the second entry would have the text "b" without its tags.
    expect(shown()).toEqual(['a', '<b>b</b>', 'c']);
    slot.setData(['x', 'a', 'b', 'c']);
    expect([slot.getValue(), shown().at(-1)]).toEqual(['c', 'c']);
    // The chosen "c" is missing from these entries, and the wheel ends on the last one.
    slot.setData(['x', 'y']);
    expect(slot.getValue()).toBe('y');
  });
});

describe('a picker', () => {
  it('closes by its rows, unless the value is refused, and then tells the value', async () => {
    const beforePick = vi.fn((_picker, { size }) => size === 'large');
    const changes: unknown[] = [];
    const picker: Picker = Picker.create({
      slots: [Slot.create({ name: 'size', data: ['small', 'large'] })],
      viewConfig: { buttons: [{ id: 'none', text: 'None' }, { text: 'Never shown' }] },
      beforePick,
      destroyOnHide: true,
    });
    // The hidden state is noted with each change, to prove that the event waits until the sheet is
    // gone.
    picker.addListener('change', (_picker, value, row) => changes.push([value, row, picker.hidden]));
    picker.show(false);
    const rows = [...picker.el.querySelectorAll('.textFieldOptionText')];
    expect(rows.map((row) => row.textContent)).toEqual(['Back', 'None']);
    await userEvent.click(rows[0] as Element);
    await until(() => expect(beforePick).toHaveBeenCalled());
    expect([picker.hidden, changes]).toEqual([false, []]);
    picker.setValue({ size: 'large' });
    await userEvent.click(rows[1] as Element);
    await until(() => expect(changes).toEqual([[{ size: 'large' }, 'none', true]]));
    // No further wait is needed: the hide listener fires "change" and destroys the picker right
    // after it.
    expect(picker.isDestroyed).toBe(true);
  });

  it('takes what stands at the line of a wheel that still turns', async () => {
    const asked: unknown[] = [];
    const picker = Picker.create({
      slots: [Slot.create({ name: 'size', data: numbers(500), value: 0 })],
      // push returns the new length, at least 1, so this notes the value and accepts it.
      beforePick: (_picker, { size }) => asked.push(size) > 0,
    });
    const taken: unknown[] = [];
    picker.addListener('change', (_picker, { size }) => taken.push(size));
    picker.show(false);
    const [slot] = picker.slots as [Slot];
    const [x, y] = middle(slot.el);
    await swipe([x, y], [x, y - 20], [x, y - 40], [x, y - 60]);
    // Clicked without waiting for the wheel to stop. Closing first calls rest() on the slots and
    // then reads the value, so beforePick and "change" must report the same entry.
    picker.el.querySelector<HTMLElement>('.textFieldOptionText')!.click();
    await until(() => expect(taken).toHaveLength(1));
    expect(taken).toEqual(asked);
    // The offset is negative below the first entry; divided by the row height it gives the index,
    // which is also the value here.
    expect(taken).toEqual([Math.round(-slot.scroller.offset.y / slot.slotHeight)]);
    expect(taken).not.toEqual([0]);
    picker.destroy();
  });

  it('takes what a wheel shows with Enter', async () => {
    const onChange = vi.fn();
    const picker = Picker.create({ slots: [Slot.create({ name: 'size', data: ['small', 'large'] })] });
    picker.addListener('change', (_picker, value) => onChange(value));
    picker.show(false);
    // If the sheet itself has the focus, ArrowDown turns the first wheel and moves the focus
    // there. Enter closes from either place.
    await userEvent.keyboard('{ArrowDown}{Enter}');
    await until(() => expect(onChange).toHaveBeenCalledExactlyOnceWith({ size: 'large' }));
    picker.destroy();
  });

  it('of a day fits the days to the month, in the order that the user writes dates in', () => {
    App.config.formatDate = 'm/d/Y';
    // The value lies before yearFrom and is still kept. 2028 is a leap year, so January 31 becomes
    // February 29, then February 28 in 2029; March has 31 days again.
    const picker = DatePicker.create({ value: new Date(2028, 0, 31), yearFrom: 2030, yearTo: 2031 });
    const [month, day, year] = picker.slots as [Slot, Slot, Slot];
    expect(picker.slots.map(({ name }) => name)).toEqual(['month', 'day', 'year']);
    expect(picker.getValue()).toEqual(new Date(2028, 0, 31));
    month.next();
    expect(picker.getValue()).toEqual(new Date(2028, 1, 29));
    year.next();
    expect(picker.getValue()).toEqual(new Date(2029, 1, 28));
    month.next();
    expect(day.data).toHaveLength(31);
    picker.destroy();
  });
});
