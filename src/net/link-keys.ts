import type { Code } from '../base/code.ts';
import { dispatch } from '../base/registry.ts';
import { App } from '../core/app.ts';
import type { LinkAnswer } from '../core/protocol.ts';

export type LinkKeys = NonNullable<LinkAnswer['keys']>;

/** On their way, by the item's code. */
const asked = new Map<string, Promise<LinkKeys | undefined>>();
// What waits at a log-out is never answered.
App.addListener('AppStatusChanged', () => asked.clear());

/**
 * What a link carries that the user shares, about an item or not. Nothing when the service gives none. Whoever asks for
 * the same again meanwhile gets the same answer: of two equal requests that wait, only one is sent.
 */
export function requestLinkKeys(itemCode: Code | '' = ''): Promise<LinkKeys | undefined> {
  const key = String(itemCode);
  const keys = asked.get(key) ?? ask(itemCode).finally(() => asked.delete(key));
  asked.set(key, keys);
  return keys;
}

function ask(itemCode: Code | ''): Promise<LinkKeys | undefined> {
  return new Promise((resolve) => {
    dispatch({
      controller: 'controllerApp',
      action: 'send',
      url: 'bin/link',
      commonUrl: true,
      params: { action: 'key', itemCode },
      callbackFunction: (answer) => resolve(answer.success ? (answer as LinkAnswer).keys : undefined),
    });
  });
}
