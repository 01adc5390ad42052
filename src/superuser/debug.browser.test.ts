/*
 * Checks the path evaluator by itself and then works the debug screen in a real browser, with
 * fakes for the registered objects. The fakes answer at once or when a test calls their callback,
 * so a test can look at the state between two steps. Calls are recorded and compared in order,
 * because the order is what has to hold.
 */
import { expect, test } from 'vitest';
import { registerFake } from '../base/testing/registry-fake.ts';
import { until } from '../base/testing/until.ts';
import { App } from '../core/app.ts';
import type { InstructionMessage, MessageButton } from '../core/instruction-message.ts';
import { client, press, showScreen } from '../toolkit/testing/screen.ts';
import { ViewDebug } from './debug.ts';
import { evaluate } from './evaluate.ts';

test('what is printed is found by its path, and no secret is', () => {
  Object.assign(App.config, { aid: 'token-1', server: 'a.example/' });
  registerFake('TreeStore', { itemList: [{ name: 'Van', config: { pw: 'word-1' } }] as never });
  expect(evaluate(' TreeStore.itemList[0].name ')).toBe('Van');
  // A path may begin at a member of TreeStore without naming the store, and a quoted name in
  // brackets works like one after a dot.
  expect(evaluate('itemList[0]["name"]')).toBe('Van');
  expect(evaluate('server')).toBe('a.example/');
  expect(evaluate('')).toBe('');
  // The paths lead to the masked values directly and through an object that holds them, as both
  // ways have to be covered.
  for (const path of ['aid', 'config', 'config["aid"]', 'itemList[0].config', 'itemList[0].config.pw']) {
    expect(evaluate(path), path).not.toMatch(/token-1|word-1/);
  }
  // The first two are not paths and fail while being read. The other two are well formed and fail
  // while being followed.
  for (const path of ['alert(1)', '1 + 1', 'nobody.name', 'itemList[7].name'])
    expect(() => evaluate(path), path).toThrow();
});

test('another service hears nothing before the log-out from the former one has ended', () => {
  Object.assign(App.config, { server: '', serverRelativPath: false });
  let answer = 'no';
  registerFake('controllerInstructions', {
    // Presses a button of the question at once. The variable answer decides which one, so the test
    // can refuse first and agree later.
    showMessages: ({ messages }) => {
      const [yes, no] = ([messages].flat()[0] as InstructionMessage).buttonConfig as MessageButton[];
      (answer === 'yes' ? yes : no)?.callback?.({} as never);
    },
  });
  const { el } = showScreen(ViewDebug);
  const [former, other] = el.querySelectorAll<HTMLInputElement>('input[type=radio]');
  other!.click();
  // After a refusal the former choice is selected again and no log-out has begun.
  expect(former!.checked).toBe(true);
  expect(client.logout).not.toHaveBeenCalled();

  answer = 'yes';
  other!.click();
  // The log-out has been asked for but has not ended, so the setting is unchanged and nothing has
  // been sent.
  expect([App.config.server, client.requests]).toEqual(['', []]);
  client.logout.mock.calls[0]![0].callback();
  expect(App.config).toMatchObject({ server: 'localhost:4300/', secure: false });
  expect(client.requests).toEqual([{ url: 'account', logout: '' }]);

  // A page from the web reaches only its own service.
  Object.assign(App.config, { server: '', serverRelativPath: true });
  const pages: string[] = [];
  // Stops the page from really leaving, which would end the test, and notes where it was going.
  const stay = (event: Event & { destination: { url: string } }): void => {
    event.preventDefault();
    pages.push(event.destination.url);
  };
  const { navigation } = window as unknown as { navigation: EventTarget };
  navigation.addEventListener('navigate', stay as never, { once: true });
  // Running the same callback again with relative paths leads to a change of page instead of a
  // request, so the count stays at one.
  client.logout.mock.calls[0]![0].callback();
  expect(pages).toEqual(['http://localhost:4300/']);
  expect(client.requests).toHaveLength(1);
});

test('all items are settled anew, up to the first that the service fails at', async () => {
  const calls: string[] = [];
  registerFake('TreeStore', {
    stopFrequentSynchronize: () => calls.push('stop'),
    startFrequentSynchronize: () => calls.push('start'),
  });
  // One reply is used up per request: the list, the result for item 7, the failure for item 8.
  // Item 9 needs none, since the run stops before it.
  const replies: object[] = [
    { itemList: [7, 8, 9] },
    { processedCostCodes: [1, 2], failedCodes: [3] },
    { success: false },
  ];
  registerFake('controllerApp', {
    hideWait: () => {},
    send: ({ params, callbackFunction }) => {
      calls.push(`${params?.action} ${params?.itemCode ?? ''}`.trim());
      // The reply is spread last, so its own success: false wins over the true before it.
      callbackFunction?.({ success: true, ...replies.shift() }, undefined, {});
      return undefined;
    },
  });
  const { el } = showScreen(ViewDebug);
  const output = el.querySelector('textarea') as HTMLTextAreaElement;
  press('Split');
  await until(() => expect(output.value).toContain('END SPLIT ITEMS'));
  // Synchronizing is started again even though item 8 failed.
  expect(calls).toEqual(['stop', 'itemList', 'split 7', 'split 8', 'start']);
  expect(output.value).toMatch(/Process item: 7\nProcessed: 1\nProcessed: 2\nErrors: \[3\]\nProcess item: 8/);
  press('Clear output');
  await until(() => expect(output.value).toBe(''));
});
