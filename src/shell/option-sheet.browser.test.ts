/*
 * Runs the option sheet in a real browser and checks the order of its rows, what a row triggers,
 * and when the sheet closes or stays. Each test opens its own sheet through show, and the handlers
 * write their names into one shared list, which show empties first.
 */
import { afterEach, expect, it, vi } from 'vitest';
import '../core/screen-services.ts';
import { middle, swipe } from '../base/testing/finger.ts';
import { until } from '../base/testing/until.ts';
import { OptionSheet, type OptionSheetConfig } from './option-sheet.ts';

let sheet: OptionSheet;
afterEach(() => sheet.destroy());

const calls: string[] = [];
const note = (name: string) => (): void => void calls.push(name);
const row = (text: string): HTMLElement =>
  [...sheet.el.querySelectorAll<HTMLElement>('.textFieldOption')].find((el) => el.textContent === text)!;

async function show(config: Partial<OptionSheetConfig> = {}): Promise<void> {
  calls.length = 0;
  const elements = [
    { text: 'Take', handler: note('Take') },
    'break' as const,
    { text: 'Choose', handler: note('Choose') },
  ];
  sheet = OptionSheet.create({ elements, cancel: 'Stop', onCancelAction: note('closed'), ...config });
  sheet.show();
  // Waits for the slide in to end, as positions measured during it would still be moving.
  await until(() => expect(sheet.el.getAnimations()).toEqual([]));
}

it('does what was chosen once, closes, and is gone; the way out lies lowest', async () => {
  await show();
  // The cancel row forms the first group, Take the second and Choose, after the break, the third.
  // The first group stands lowest, so the tops must rise from Choose to Stop.
  const order = ['Choose', 'Take', 'Stop'].map((text) => row(text).getBoundingClientRect().top);
  expect(order).toEqual([...order].sort((a, b) => a - b));
  row('Take').click();
  // The sheet is already hidden by the first click, so this one is ignored.
  row('Take').click();
  await until(() => expect(sheet.isDestroyed).toBe(true));
  // The closing action runs before the row's own handler.
  expect(calls).toEqual(['closed', 'Take']);
});

it('stays open for rows that are said to leave it so, but not for the way out', async () => {
  await show({ viewConfig: { hideOnAction: false, destroyOnHide: false } });
  row('Take').click();
  await until(() => expect(calls).toEqual(['Take']));
  expect(sheet.hidden).toBe(false);
  row('Stop').click();
  const onHide = vi.fn();
  sheet.addListener('hide', onHide);
  await until(() => expect(onHide).toHaveBeenCalledOnce());
  expect([calls, sheet.isDestroyed]).toEqual([['Take', 'closed'], false]);
  sheet.show();
  expect(row('Take').checkVisibility()).toBe(true);
});

it('lets a finger slide to another row', async () => {
  await show();
  // Only the row where the finger ends may act.
  await swipe(middle(row('Take')), middle(row('Choose')), middle(row('Choose')));
  await until(() => expect(calls).toEqual(['closed', 'Choose']));
});
