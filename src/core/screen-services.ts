/*
 * Gathers what screens need from the application in one object and registers it while the module
 * loads. Questions and errors become messages, waiting goes to the controller, progress and the
 * menu to the viewport. These are looked up or dispatched to when a call is made, so they may be
 * registered later than this module. Listeners from `guardLeaving` stay until the function it
 * returns is called.
 */
import { messageBoxTexts } from '../base/message-box.ts';
import type { ScreenServices, WaitingOptions } from '../base/panel-lifecycle.ts';
import { dispatch, isRegistered, lookup, register } from '../base/registry.ts';
import { alert, takeAnswer } from './alert.ts';
import { removeFocus } from './focus.ts';
import { getLocalConfig, setLocalConfig } from './local-config.ts';
import { logDebug } from './log.ts';
import { text, textMarkup } from './texts.ts';

const QUESTION = 'mayLeave';

/** What every screen asks of the application around it. */
const services: ScreenServices = {
  ask(titleKey, textKey, callback) {
    // The two belong together: `answer` takes a button's reply, and `onCreateCallback` watches the
    // panel, so that closing it without a reply counts as false.
    const { answer, onCreateCallback } = takeAnswer(callback);
    // Who goes another way while he is asked is asked about that one; an answer to the first would end the second.
    dispatch({ controller: 'controllerInstructions', action: 'hideMessage', id: QUESTION });
    alert({
      title: textMarkup(titleKey),
      msg: textMarkup(textKey),
      id: QUESTION,
      ui: 'decline',
      onCreateCallback,
      returnFunction: { fn: (given) => answer(given === 'yes') },
    });
  },

  tell(titleKey, textKey) {
    alert({ title: textMarkup(titleKey), msg: textMarkup(textKey) });
  },

  showFieldErrors(errors) {
    // An error without a target gets `showByEl: false`, so its message isn't tied to an element.
    const messages = errors.map(({ titleKey, textKey, target }) => ({
      title: { text: textMarkup(titleKey) },
      text: textMarkup(textKey),
      showByEl: target ?? (false as const),
    }));
    const defaults = { highlight: 'box', ui: 'decline' } as const;
    dispatch({ controller: 'controllerInstructions', action: 'showMessages', messages, defaults });
  },

  removeFocus,

  showWait(target: HTMLElement, { transparent, text }: WaitingOptions) {
    dispatch({ controller: 'controllerApp', action: 'showWait', wait: { target, transparent, text } });
  },

  hideWait(target: HTMLElement) {
    dispatch({ controller: 'controllerApp', action: 'hideWait', target });
  },

  showProgress: (target: HTMLElement) => lookup('viewport').showProgress(target),

  goBack: (refresh?: boolean) => lookup('StoreViewHistory').goBack(refresh),

  clearMenuSelection() {
    lookup('viewport').showMenu(true);
  },

  guardLeaving(mayLeave) {
    const releases: (() => void)[] = [];
    // Both must agree. If `mayLeave` says no, unsaved values aren't looked at; if it says yes,
    // unsaved values still give false, which stops the event.
    const isSaved = (by: 'menu' | 'notice'): boolean => mayLeave(by) && !lookup('StoreViewHistory').hasUnsavedValues();
    // Whichever of the two is missing at this moment is skipped, and isn't guarded if it gets
    // registered later.
    if (isRegistered('viewport')) {
      releases.push(lookup('viewport').addListener('cardSwitchProceed', () => isSaved('menu')));
    }
    if (isRegistered('controllerInAppNotification')) {
      const notices = lookup('controllerInAppNotification');
      releases.push(notices.addListener('switchOnInAppTap', () => isSaved('notice')));
    }
    return () => {
      for (const release of releases) release();
    };
  },

  getLocalConfig,
  setLocalConfig,
  // Passes on the first detail and drops the others: of `logDebug('a', 1, 2)` the log gets 'a' and
  // 1.
  logDebug: (message: string, ...details: unknown[]) => logDebug(message, details[0]),
};

register('screenServices', services);
// Functions and not strings, so the text is fetched when a box needs it, not while this module
// loads.
messageBoxTexts.yes = () => text('yes');
messageBoxTexts.no = () => text('no');
