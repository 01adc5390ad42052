import { dispatch, lookup } from '../base/registry.ts';
import type { TestAnswer } from '../core/protocol.ts';

export interface TestRequest {
  action: string;
  itemCode?: number;
  timeout?: number;
}

/** Asks the service for one of its checks or repairs. */
export function runTest({ timeout, ...params }: TestRequest, onAnswer?: (answer: TestAnswer) => void): void {
  dispatch({
    controller: 'controllerApp',
    action: 'send',
    url: 'test',
    params,
    timeout,
    requestCnt: false,
    callbackFunction: (answer) => onAnswer?.(answer as TestAnswer),
  });
}

const ask = (request: TestRequest): Promise<TestAnswer> => new Promise((resolve) => runTest(request, resolve));

/** Lets the service settle all items anew, one after another. Nothing else asks it meanwhile; a failure ends the run. */
export async function splitItems(write: (line: string) => void): Promise<void> {
  const tree = lookup('TreeStore');
  tree.stopFrequentSynchronize();
  const { success, itemList = [] } = await ask({ action: 'itemList' });
  if (success) write('SPLIT ITEMS');
  else write('Errors: no list of items');
  for (const itemCode of itemList) {
    write(`Process item: ${itemCode}`);
    const answer = await ask({ action: 'split', itemCode });
    for (const code of answer.processedCostCodes ?? []) write(`Processed: ${code}`);
    if (answer.failedCodes?.length) write(`Errors: ${JSON.stringify(answer.failedCodes)}`);
    if (answer.success) continue;
    write('Errors: stopped, the service has not done it');
    break;
  }
  write('END SPLIT ITEMS');
  tree.startFrequentSynchronize();
}
