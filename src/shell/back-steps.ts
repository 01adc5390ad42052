import { DelayedTask } from '../base/delayed-task.ts';
import { overlayChanges } from '../base/floating.ts';
import { lookup } from '../base/registry.ts';
import { device } from '../core/device/device.ts';
import { countLayers } from './close-topmost.ts';

/** A screen that is asked for is shown by then. */
const SOON = 20;

/** Tells the device again and again how often its back button can be used before it leaves the client. */
export function reportBackSteps(): void {
  if (!device.setBackSteps) return;
  const history = lookup('StoreViewHistory');
  const report = new DelayedTask(() => {
    const screens = history.countSteps();
    device.setBackSteps?.(countLayers() + screens, screens === 0);
  });
  const onChange = (): void => void report.delay(SOON);
  overlayChanges.addListener('change', onChange);
  history.addListener('change', onChange);
  lookup('viewport').addListener('cardSwitched', onChange);
  onChange();
}
