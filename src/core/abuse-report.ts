import { dispatch } from '../base/registry.ts';
import { alert } from './alert.ts';
import { textMarkup } from './texts.ts';
import { tellUnanswered } from './unanswered.ts';

/** Tells the service's administrators of something that shouldn't be public. The callback hears of success alone. */
export function reportAbuse(screen: { getBody(): HTMLElement }, report: string, callback?: (sent: true) => void): void {
  dispatch({
    controller: 'controllerApp',
    action: 'send',
    url: 'bin/feedback',
    commonUrl: true,
    wait: { target: screen.getBody() },
    params: { type: 'Abuse', feedback: report },
    callbackFunction: ({ success }) => {
      if (!success) {
        tellUnanswered();
        return;
      }
      alert({ title: textMarkup('abuse.confirm.title'), msg: textMarkup('abuse.confirm.msg') });
      callback?.(true);
    },
  });
}
