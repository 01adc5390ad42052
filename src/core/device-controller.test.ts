/*
 * Drives the device controller through dispatch, with a fake phone in place of the real device.
 * The bare import is there for its effect alone: it makes the controller known to the registry.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { dispatch } from '../base/registry.ts';
import { registerFake } from '../base/testing/registry-fake.ts';
import './device-controller.ts';
import { useDevice } from './device/device.ts';
import { FakeDevice } from './testing/fake-device.ts';

let phone: FakeDevice;
beforeEach(() => {
  phone = new FakeDevice();
  useDevice(phone);
});

test('reports a phone that is turned, and forgets how it was held when nobody looks', () => {
  const seen: string[] = [];
  const watch = (): void =>
    dispatch({
      controller: 'controllerDevice',
      action: 'watchOrientationChange',
      onChange: (orientation) => seen.push(orientation),
    });
  watch();
  // Only 9, 1 and -9 bring a report. 5 and -3 are in between: they keep the last position, so a
  // phone held at a slant doesn't flicker.
  for (const x of [5, 9, 5, 1, 0, -9, -3]) phone.tilt(x);
  expect(seen).toEqual(['left', 'portrait', 'right']);

  dispatch({ controller: 'controllerDevice', action: 'stopWatchOrientationChange' });
  phone.tilt(9);
  watch();
  // As at the very start, 5 alone reports nothing, so the list stays at three.
  phone.tilt(5);
  expect(seen).toHaveLength(3);
});

test('a picture comes to the caller, none leaves only the wait mask gone', async () => {
  const waits: string[] = [];
  registerFake('controllerApp', { showWait: () => waits.push('show'), hideWait: () => waits.push('hide') });
  const callback = vi.fn();
  const getPhoto = (): Promise<void> =>
    dispatch({ controller: 'controllerDevice', action: 'getPhoto', source: 'camera', callback });

  // The fake phone has no picture yet, which stands for a user who cancels.
  await getPhoto();
  expect(callback).not.toHaveBeenCalled();
  phone.picture = { file: new File(['x'], 'boat.jpg'), source: 'file:///boat.jpg' };
  await getPhoto();
  expect(callback).toHaveBeenCalledWith(phone.picture);
  expect(waits).toEqual(['show', 'hide', 'show', 'hide']);
});
