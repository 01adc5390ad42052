import { DelayedTask } from '../base/delayed-task.ts';
import { overlayChanges } from '../base/floating.ts';
import { lookup } from '../base/registry.ts';
import { device } from '../core/device/device.ts';
import { countLayers, countSearches } from './close-topmost.ts';

/** A screen that is asked for is shown by then. */
const SOON = 20;

/** Tells the device again and again how often its back button can be used before it leaves the client. */
export function reportBackSteps(): void {
  if (!device.setBackSteps) return;
  const history = lookup('StoreViewHistory');
  let reported = 0;
  const count = (): number => countLayers() + history.countSteps();
  const report = (): void => {
    reported = count();
    device.setBackSteps?.(reported, history.countSteps() + countSearches() === 0);
  };
  const task = new DelayedTask(report);
  const onChange = (): void => void task.delay(SOON);
  const reportMore = (): void => {
    if (count() > reported) report();
  };
  overlayChanges.addListener('change', onChange);
  history.addListener('change', onChange);
  // A press that nobody has followed has taken a step all the same. The question that it has opened has its own step
  // before the next press comes.
  device.addListener('backbutton', () => {
    queueMicrotask(reportMore);
    onChange();
  });
  lookup('viewport').addListener('cardSwitched', onChange);
  onChange();
}
