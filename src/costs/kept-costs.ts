import type { Code } from '../base/code.ts';
import { dispatch, lookup } from '../base/registry.ts';
import { App } from '../core/app.ts';
import { mayTryAgain, tellFailure, tellNotSaved } from '../core/failures.ts';
import { logError } from '../core/log.ts';
import type { SendingForm } from '../core/returned-text.ts';
import { text, textMarkup } from '../core/texts.ts';
import { type ClientAnswer, isLogInRefused } from '../net/request.ts';
import { type CostRequest, type OpenedEntry, toQueuedEntry } from './cost-request.ts';

/** What was sent under these ids got no answer: the service may have it. */
const unanswered = new Set<string>();

/** What was entered with a log-in that had ended waits for the next one. `sender` as in `tellFailure`. */
export function isSavedOrKept(
  answer: ClientAnswer,
  requests: readonly CostRequest[],
  sender?: { form: SendingForm; repeat: () => void },
): boolean {
  if (answer.success) return true;
  if (isLogInRefused(answer)) return requests.every((request) => keep(request));
  // Whoever deletes what is gone by now, perhaps by his first try, has what he wanted.
  if (requests.every((request) => request.action === 'delete' && isDeleted(request))) return true;
  logError('Saving item costs failed: ', answer);
  if (mayTryAgain(answer)) for (const { insertId } of requests) if (insertId) unanswered.add(insertId);
  const reason = requests.some(isDeleted) ? text('item.news.noDataFound.msg') : undefined;
  tellFailure(answer, { reason, tryAgain: text('item.costs.save.failed.msg'), ...sender });
  return false;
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

/** Meanwhile, on another device or by an administrator. The refusal has brought the news. */
function isDeleted({ action, itemCode, costsCode, costsIntervalCode }: CostRequest): boolean {
  const item = lookup('TreeStore').getItem(itemCode);
  if (action === 'insert' || !item) return false;
  return !(costsIntervalCode ? item.getCostInterval(costsIntervalCode) : item.getCost(costsCode as Code));
}

/** Neither the service nor the device has it. */
function tellNotKept(): void {
  tellNotSaved(text('item.costs.save.failed.msg'));
}
