import type { Code } from '../base/code.ts';
import { dispatch } from '../base/registry.ts';
import type { LinkAnswer } from '../core/protocol.ts';

export type LinkKeys = NonNullable<LinkAnswer['keys']>;

/** What a link carries that the user shares, about an item or not. Nothing when the service gives none. */
export function requestLinkKeys(itemCode: Code | '' = ''): Promise<LinkKeys | undefined> {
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
