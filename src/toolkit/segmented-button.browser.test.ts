/*
 * Clicks the segments of a rendered control in the browser and compares the toggle events and the
 * pressed segments with what is expected. Each test starts with `show`, which also stores the
 * control that is destroyed after the test.
 */
import { afterEach, beforeAll, expect, it } from 'vitest';
import { userEvent } from 'vitest/browser';
import { Button } from '../base/button.ts';
import { registerFake } from '../base/testing/registry-fake.ts';
import { until } from '../base/testing/until.ts';
import { SegmentedButton } from './segmented-button.ts';

let control: SegmentedButton;

beforeAll(() => registerFake('screenServices', { removeFocus: () => 0 }));
afterEach(() => control.destroy());

function show(config: Parameters<typeof SegmentedButton.create<SegmentedButton>>[0] = {}) {
  const items = ['day', 'month', 'year'].map((id) => Button.create({ id, text: id }));
  const toggles: string[] = [];
  // `day` starts pressed in either mode: a single control reads `pressedButton`, one with
  // `allowMultiple` reads `pressedButtons`. This first press fires nothing, so `toggles` starts
  // empty.
  control = SegmentedButton.create({
    items,
    pressedButton: items[0],
    pressedButtons: items.slice(0, 1),
    listeners: { toggle: (_control, { id }, pressed) => void toggles.push(`${id} ${pressed}`) },
    ...config,
  });
  control.render(document.body);
  // `count` is the total since `show`, not the number of events from this click.
  const press = async (id: string, count: number): Promise<void> => {
    await userEvent.click(control.getById(id)?.el as Element);
    await until(() => expect(toggles).toHaveLength(count));
  };
  return { toggles, press, pressed: () => control.pressedButtons.map(({ id }) => id) };
}

it('has one pressed segment, and tells so again when it is tapped again', async () => {
  const { toggles, press, pressed } = show();
  await press('month', 2);
  await press('month', 3);
  expect(toggles).toEqual(['day false', 'month true', 'month true']);
  expect(pressed()).toEqual(['month']);
  // No segment has this id, so `month` is released and nothing takes its place.
  control.setPressed('week');
  expect(toggles[3]).toBe('month false');
  expect(pressed()).toEqual([]);
});

it('may have several that are released by a tap', async () => {
  const { toggles, press, pressed } = show({ allowMultiple: true, allowDepress: true });
  await press('year', 1);
  await press('day', 2);
  expect(toggles).toEqual(['year true', 'day false']);
  expect(pressed()).toEqual(['year']);
});
