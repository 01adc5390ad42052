/*
 * Takes the plugin through one life: no device that can register, a phone before its registration,
 * after it, and notices that arrive while the app pauses or runs. The plugin's state and
 * `App.config` carry over from step to step, so their order matters.
 */
import { expect, test, vi } from 'vitest';
import { registerFake } from '../base/testing/registry-fake.ts';
import { App } from './app.ts';
import { BrowserDevice } from './device/browser-device.ts';
import { useDevice } from './device/device.ts';
import { NotificationPlugin } from './push.ts';
import { FakeDevice } from './testing/fake-device.ts';

test('a phone registers with the service, and a notice that is seen leaves no number on the icon', () => {
  const send = vi.fn();
  registerFake('controllerApp', { send });
  useDevice(new BrowserDevice());
  NotificationPlugin.initDeviceNotification();
  NotificationPlugin.clearBadges();
  expect(NotificationPlugin.isPushEnabled()).toBe(false);

  const phone = new FakeDevice();
  useDevice(phone);
  Object.assign(App.config, { myUserCode: '127', appOS: 'iOS', pausing: false });
  NotificationPlugin.initDeviceNotification();
  NotificationPlugin.clearBadges();
  // Initialising alone sends nothing, and the badge stays untouched while no registration has come
  // in.
  expect([phone.badge, send.mock.calls.length]).toEqual([undefined, 0]);

  phone.registerPush('a1b2');
  expect(NotificationPlugin.isPushEnabled()).toBe(true);
  expect(send.mock.lastCall?.[0]).toMatchObject({
    url: 'bin/apns',
    method: 'GET',
    params: { task: 'register', userCode: '127', devicetoken: 'a1b2', devicename: 'Test phone', os: 'iOS' },
  });

  phone.badge = 3;
  // The same notice leaves the 3 while pausing, and turns it into 0 afterwards.
  App.config.pausing = true;
  phone.notify();
  expect(phone.badge).toBe(3);
  App.config.pausing = false;
  phone.notify();
  expect(phone.badge).toBe(0);
});
