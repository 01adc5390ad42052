import { dispatch } from '../base/registry.ts';
import { App } from '../core/app.ts';
import { tellFailure } from '../core/failures.ts';
import type { UserConfig } from '../core/protocol.ts';
import { playSound } from '../core/sound.ts';
import { StoreLocalStorage } from '../core/storage.ts';
import { text } from '../core/texts.ts';
import { User } from '../model/user.ts';
import type { ClientAnswer } from '../net/request.ts';
import { setDateFormats } from '../net/user-configuration.ts';

/** What can be switched on (1) and off (0); `demo` are the hints. */
export type Switch = 'inAppNotification' | 'inAppNotificationSound' | 'locationTracking' | 'demo';

const SHOWN_HINTS = 'vexa.com.app.config.demo';

/** Settings on their way to the service: what it has, and how many answers are still to come. */
const unsaved = new Map<string, { stored: unknown; answers: number }>();

/** Holds at once. When it can't be saved, the old value is back and `undo` runs. */
export function changeSwitch(key: Switch, value: 0 | 1, undo: () => void): void {
  const userConfig = App.config.userConfig as UserConfig;
  if (Number(userConfig[key] ?? 0) === value) return;
  save(key, value, undo);
  if (value === 0 || userConfig[key] !== value) return;
  // Whoever switches notices or their sound on sees or hears what they are like.
  if (key === 'inAppNotificationSound') playSound('inAppNotification.mp3');
  if (key === 'inAppNotification') showSampleNotice();
  // Switched on again, all hints are new.
  if (key === 'demo') StoreLocalStorage.removeItem(SHOWN_HINTS);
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

/** Without a pattern, the device decides. The rest is as with `changeSwitch`. */
export function changeFormat(key: 'formatDate' | 'formatTime', pattern: string, undo: () => void): void {
  const userConfig = App.config.userConfig as UserConfig;
  const chosen = pattern || undefined;
  if (chosen === (userConfig[key] || undefined)) return;
  save(key, chosen, () => {
    setDateFormats(userConfig);
    undo();
  });
  setDateFormats(userConfig);
}

export function getOwnPicture(): string | undefined {
  const { userCode, name, picture } = App.config.userConfig ?? {};
  return picture ? new User(userCode, name, picture).getPicture() : undefined;
}

function save(
  config: Switch | 'formatDate' | 'formatTime',
  value: string | number | undefined,
  undo: () => void,
): void {
  const userConfig = App.config.userConfig as UserConfig;
  const state = unsaved.get(config) ?? { stored: userConfig[config], answers: 0 };
  unsaved.set(config, state);
  state.answers++;
  Object.assign(userConfig, { [config]: value });
  const callback = (answer: ClientAnswer): void => {
    if (answer.success) state.stored = value;
    if (--state.answers > 0) return;
    unsaved.delete(config);
    if (userConfig[config] === state.stored) return;
    Object.assign(userConfig, { [config]: state.stored });
    undo();
    tellFailure(answer, { tryAgain: text('general.server.error.text') });
  };
  dispatch({ controller: 'controllerProfile', action: 'setConfig', params: { config, value, callback } });
}
