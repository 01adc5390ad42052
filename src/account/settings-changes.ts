import { dispatch } from '../base/registry.ts';
import { App, type UserConfiguration } from '../core/app.ts';
import { playSound } from '../core/sound.ts';
import { StoreLocalStorage } from '../core/storage.ts';
import { text } from '../core/texts.ts';
import { User } from '../model/user.ts';
import { setDateFormats } from '../net/user-configuration.ts';

/** What can be switched on (1) and off (0); `demo` are the hints. */
export type Switch = 'inAppNotification' | 'inAppNotificationSound' | 'locationTracking' | 'demo';

const SHOWN_HINTS = 'vexa.com.app.config.demo';

/** Holds at once, whatever becomes of the request. */
export function changeSwitch(key: Switch, value: 0 | 1): void {
  const userConfig = App.config.userConfig as UserConfiguration;
  if (Number(userConfig[key] ?? 0) === value) return;
  userConfig[key] = value;
  if (key === 'inAppNotification' || key === 'inAppNotificationSound') {
    onInAppNotificationChange(key, value);
    return;
  }
  // Switched on again, all hints are new.
  if (key === 'demo' && value === 1) StoreLocalStorage.removeItem(SHOWN_HINTS);
  save(key, value);
}

/** Whoever switches notices or their sound on sees or hears what they are like. */
function onInAppNotificationChange(config: Switch, value: 0 | 1): void {
  if (config === 'inAppNotificationSound' && value === 1) playSound('inAppNotification.mp3');
  dispatch({
    controller: 'controllerApp',
    action: 'send',
    url: 'userData',
    params: { action: 'config', config, value },
  });
  if (config === 'inAppNotification' && value === 1) showSampleNotice();
}

function showSampleNotice(): void {
  dispatch({
    controller: 'controllerInAppNotification',
    action: 'showMessages',
    messages: {
      config: { code: App.config.myUserCode ?? 0, msgType: 'newMessage' },
      message: {
        pic: getOwnPicture(),
        title: text('profile.group.inapp.title'),
        msg: text('profile.help.inapp.notification.hello.text'),
      },
    },
  });
}

/** Without a pattern, the device decides. */
export function changeFormat(key: 'formatDate' | 'formatTime', pattern: string): void {
  const userConfig = App.config.userConfig as UserConfiguration;
  const chosen = pattern || undefined;
  if (chosen === (userConfig[key] || undefined)) return;
  userConfig[key] = chosen;
  setDateFormats(userConfig);
  save(key, chosen);
}

export function getOwnPicture(): string | undefined {
  const { userCode, name, picture } = App.config.userConfig ?? {};
  return picture ? new User(userCode, name, picture).getPicture() : undefined;
}

function save(config: string, value: string | number | undefined): void {
  dispatch({ controller: 'controllerProfile', action: 'setConfig', params: { config, value } });
}
