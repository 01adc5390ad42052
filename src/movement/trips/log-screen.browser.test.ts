/*
 * Shows the log screen in a real page and follows one entry from logTrip to its row and out again
 * by the button. The rows are waited for, since they needn't be drawn by the time logTrip returns.
 */
import { expect, test } from 'vitest';
import { until } from '../../base/testing/until.ts';
import { setLocalConfig } from '../../core/local-config.ts';
import { press, showScreen } from '../../toolkit/testing/screen.ts';
import { ViewItemTracking } from './log-screen.ts';
import { logItemTracking, logTrip } from './trip-log.ts';

test('the log of trips grows while it is looked at, shows markup as text, and is cleared', async () => {
  setLocalConfig('vexa', { logTracking: true });
  const { el } = showScreen(ViewItemTracking);
  expect(el.querySelector('.emptyTextInList')).not.toBeNull();
  // Had the name been parsed as markup, textContent would have lost its tags.
  const readRows = () => [...el.querySelectorAll('.x-list-item')].map(({ textContent }) => textContent);
  logTrip('_track', 'track added ', { name: '<b>Van</b>' });
  await until(() => expect(readRows()).toEqual([expect.stringContaining('track added {"name":"<b>Van</b>"}')]));
  press('Clear logs');
  await until(() => expect(readRows()).toEqual([]));
  expect(logItemTracking.getCount()).toBe(0);
});
