/*
 * Works the colour sheet as a user does, with clicks, keys on the sliders and typing into the code
 * field. The code and the computed background of the swatch tell which colour the sheet holds.
 */
import { expect, it, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { until } from '../base/testing/until.ts';
import { showScreen } from '../toolkit/testing/screen.ts';
import { ViewSheetColorPicker } from './color-sheet.ts';

let sheet: ViewSheetColorPicker;

const find = <E extends HTMLElement>(selector: string): E => sheet.el.querySelector(selector) as E;
const swatch = (): string => getComputedStyle(find('.infoPic')).backgroundColor;
const press = async (strip: string, keys: string): Promise<void> => {
  find(`${strip} [role=slider]`).focus();
  await userEvent.keyboard(keys);
};

async function show(viewConfig: ViewSheetColorPicker['viewConfig']): Promise<void> {
  sheet = showScreen(ViewSheetColorPicker, viewConfig);
  // The field is built with the sheet's content, which may come after the sheet itself is shown.
  await until(() => expect(find('.x-input')).not.toBeNull());
}

it('hands over the colour when the user goes back', async () => {
  const callback = vi.fn();
  await show({ callback });
  expect([find<HTMLInputElement>('.x-input').value, swatch()]).toEqual(['#ff8f61', 'rgb(255, 143, 97)']);
  await userEvent.click(find('[aria-label=Back]'));
  await until(() => expect(callback).toHaveBeenCalledExactlyOnceWith('#ff8f61'));
  expect(sheet.hidden).toBe(true);
});

it('chooses a hue, then its shade; black brings the shades of red', async () => {
  await show({ color: 'rgb(0, 128, 255)' });
  const code = find<HTMLInputElement>('.x-input');
  expect(code.value).toBe('#0080ff');
  // Hue 0, then 10 degrees: green is 255 * 10 / 60 = 42.5, rounded to 43, which is 2b.
  await press('.hues', '{Home}{PageUp}');
  expect(code.value).toBe('#ff2b00');
  // One step of 100 towards white: green becomes 255 * (0.99 / 6 + 0.01), about 45 or 2d, and blue
  // 2.55, so 03.
  await press('.colorPalette:not(.hues)', '{ArrowRight}');
  expect(code.value).toBe('#ff2d03');
  // Home leads to black, which has no hue and counts as 0. The next step is therefore a very dark
  // red and no longer a shade of hue 10.
  await press('.colorPalette:not(.hues)', '{Home}{ArrowRight}');
  expect(code.value).toBe('#030000');
});

it('takes a code once it is complete', async () => {
  await show({ color: '#0080ff' });
  const code = find<HTMLInputElement>('.x-input');
  // Five digits are no colour yet, so both the text and the swatch stay as they are.
  await userEvent.fill(code, '#00FF0');
  expect([code.value, swatch()]).toEqual(['#00FF0', 'rgb(0, 128, 255)']);
  await userEvent.fill(code, '#00FF00');
  expect([code.value, swatch()]).toEqual(['#00ff00', 'rgb(0, 255, 0)']);
  // An empty text is read as white, and its code is written into the field.
  await userEvent.clear(code);
  expect([code.value, swatch()]).toEqual(['#ffffff', 'rgb(255, 255, 255)']);
});
