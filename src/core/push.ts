/*
 * Asks the device for a push service and, once that reports a registration, sends the token on
 * through the registry. The object holds its own state: `enabled` starts as false, turns true with
 * the registration and isn't set back here. Until then clearing the badge does nothing; afterwards
 * each notification clears it unless the app is pausing.
 */
import { dispatch } from '../base/registry.ts';
import { App } from './app.ts';
import { buildSettings } from './build-settings.ts';
import type { PushService } from './device/bridge.ts';
import { device } from './device/device.ts';
import { logDebug, logInfo } from './log.ts';

/** Makes the phone known to the service, so that it can send notifications, and keeps the number on the app's icon. */
export const NotificationPlugin = {
  pushService: undefined as PushService | undefined,
  /** The phone has been registered for notifications. */
  enabled: false,

  /** For a logged-in user; may run again. */
  initDeviceNotification(): void {
    // On a device that isn't ready nothing changes: `pushService` and `enabled` keep what they
    // had.
    if (!device.deviceReady) return;
    logInfo('Init device notification');
    const pushService = device.initPush({
      android: { senderID: buildSettings.pushSenderId, vibrate: false, sound: true },
      ios: { alert: true, badge: true, sound: true },
    });
    NotificationPlugin.pushService = pushService;
    pushService.on('registration', (registration) => {
      logDebug('NotificationPlugin::registration: ', registration);
      // Set before the request goes out, so badges can be cleared even if the service's answer is
      // late or doesn't come.
      NotificationPlugin.enabled = true;
      NotificationPlugin.registerDevice({ token: registration.registrationId });
    });
    pushService.on('notification', (notification) => {
      logDebug('NotificationPlugin::notification: ', notification);
      // A notification that arrives while the app pauses keeps its number on the icon.
      if (!App.config.pausing) NotificationPlugin.clearBadges();
    });
  },

  clearBadges(): void {
    if (!NotificationPlugin.enabled) return;
    logDebug('NotificationPlugin::notification: Reset badges.');
    // Nobody waits for the result. Both outcomes are handled, so a failure ends in the log and not
    // as an unhandled rejection.
    device.setBadgeNumber(0).then(
      () => logDebug('NotificationPlugin::notification: Reset badges: success'),
      (error) => logDebug('NotificationPlugin::notification: Reset badges: ', String(error)),
    );
  },

  isPushEnabled(): boolean {
    return NotificationPlugin.enabled;
  },

  registerDevice({ token }: { token: string }): void {
    // A device without a name is registered with an empty one.
    const { name = '', model, version } = device.info;
    dispatch({
      controller: 'controllerApp',
      action: 'send',
      url: 'bin/apns',
      method: 'GET',
      commonUrl: true,
      backgroundRequest: true,
      emergency: true,
      params: {
        task: 'register',
        userCode: App.config.myUserCode,
        appname: 'Korvalta',
        appversion: App.config.clientVersion,
        deviceuid: '',
        devicetoken: token,
        devicename: name,
        devicemodel: model,
        deviceversion: version,
        pushbadge: 'enabled',
        pushalert: 'enabled',
        pushsound: 'enabled',
        os: App.config.appOS === 'iOS' ? 'iOS' : 'Android',
      },
      callbackFunction: (answer) => logInfo('Init device notification successful', answer),
    });
  },
};
