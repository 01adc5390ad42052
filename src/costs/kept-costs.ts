import { dispatch, lookup } from '../base/registry.ts';
import { App } from '../core/app.ts';
import { mayTryAgain, tellNotSaved } from '../core/failures.ts';
import { text, textMarkup } from '../core/texts.ts';
import { type ClientAnswer, isLogInRefused, type Params } from '../net/request.ts';
import { type CostRequest, type OpenedEntry, toQueuedEntry } from './cost-request.ts';

export const COSTS_FAILURE = { tryAgain: 'item.costs.save.failed.msg', log: 'Saving item costs failed: ' };

/** What was sent under these ids got no answer: the service may have it. */
const unanswered = new Set<string>();

/** Without a connection the device keeps the entry, and what has come from the queue goes back there. */
export function sendOrKeep(request: CostRequest, opened: OpenedEntry, callback: (answer: ClientAnswer) => void): void {
  if (opened.offlineId || !App.config.hasConnection) callback({ success: keep(request, opened), isTold: true });
  else sendCosts({ ...request }, [request], callback);
}

/** What was entered with a log-in that had ended waits for the next one. */
export function sendCosts(
  params: Params,
  requests: readonly CostRequest[],
  callback: (answer: ClientAnswer) => void,
): void {
  const callbackFunction = (answer: ClientAnswer): void => {
    if (mayTryAgain(answer)) for (const { insertId } of requests) if (insertId) unanswered.add(insertId);
    callback(isLogInRefused(answer) ? { ...answer, success: requests.every((request) => keep(request)) } : answer);
  };
  lookup('TreeStore').synchronize({ url: 'itemCostsData', params, isEntry: true, callbackFunction });
}

/** Answers whether the device keeps the entry. From then on the balances count it. */
export function keep(request: CostRequest, opened?: OpenedEntry): boolean {
  const item = { ...toQueuedEntry(request, opened), isSent: unanswered.has(request.insertId ?? '') };
  const isKept = dispatch({ controller: 'controllerOfflineStore', action: 'addCostItem', item });
  if (!isKept) tellNotKept();
  else if (!opened?.offlineId && !App.config.hasConnection) tellThatItWaits();
  return isKept;
}

/** Once on each device, also to those who don't want hints. It stays when the form goes. */
function tellThatItWaits(): void {
  dispatch({
    controller: 'controllerInstructions',
    action: 'showMessages',
    defaults: { highlight: 'box', ui: 'confirm' },
    messages: {
      title: { text: textMarkup('item.costs.offline.info.title') },
      text: textMarkup('item.costs.offline.info.text'),
      instructionKey: { key: 'itemCostsOfflineInfo', force: true },
      force: true,
    },
  });
}

/** Neither the service nor the device has it. */
function tellNotKept(): void {
  tellNotSaved(text(COSTS_FAILURE.tryAgain));
}
