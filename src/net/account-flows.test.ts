/*
 * Runs the account flows against fakes in the registry and checks what the user gets to read. A
 * scripted `send` replaces the service and answers at once, so each flow has finished when the
 * expectations run. The log-out is mocked and only its calls are counted.
 */
import { expect, test, vi } from 'vitest';
import { registerFake } from '../base/testing/registry-fake.ts';
import { App } from '../core/app.ts';
import type { InstructionMessage } from '../core/instruction-message.ts';
import { loadTexts } from '../core/testing/texts.ts';
import { deleteAccount, itemRemoved } from './account-flows.ts';
import { logout } from './log-out.ts';
import type { ClientAnswer, ServerRequest } from './request.ts';

// Vitest lifts these calls above the imports, so the flows already load the mocks.
vi.mock('../core/active-item.ts', () => ({ setActiveItemCode: vi.fn() }));
vi.mock('./log-out.ts', () => ({ logout: vi.fn() }));
vi.mock('./remembered-accounts.ts', () => ({ forgetAccount: vi.fn() }));

const LOST = { success: false, noAnswer: true };
/**
 * Counts as a deleted account only on the second try: after `LOST` the flow asks again, and this
 * refusal then leads to the log-out.
 */
const NOBODY = { success: false, code: 0 } as const;

test.each<[string, ClientAnswer[], loggedOut: number, told: string[]]>([
  ['is deleted', [{ success: true }], 1, []],
  ['was deleted, though the answer was lost', [LOST, NOBODY], 1, []],
  ['may be there still', [LOST, LOST], 0, ['No answer']],
  ['can’t be deleted', [{ success: false }], 0, ['Sorry']],
])('an account that %s', (_case, answers, loggedOut, told) => {
  loadTexts();
  vi.mocked(logout).mockClear();
  Object.assign(App.config, { hasConnection: true, appStatus: 2, uid: 'mia@example.org' });
  const shown: InstructionMessage[] = [];
  registerFake('controllerInstructions', { showMessages: ({ messages }) => shown.push(...[messages].flat()) });
  registerFake('TreeStore', { rotate: () => {} });
  // Takes one answer per request from the row of the case, which the last expectation wants to
  // find used up.
  const send = ({ callbackFunction }: ServerRequest): void => callbackFunction?.(answers.shift()!, undefined, {});
  deleteAccount(send);
  // Taking the question out leaves in `shown` only what is told after the first button, the one
  // that deletes.
  [shown.shift()?.buttonConfig].flat()[0]?.callback?.(undefined as never);
  expect(shown.map(({ title }) => title?.text)).toEqual(told);
  expect([vi.mocked(logout).mock.calls.length, answers]).toEqual([loggedOut, []]);
});

test.each([
  ['hears nothing of it', '', []],
  ['gets back what he was writing', 'Still there?', [expect.stringContaining('<q>Still there?</q>')]],
])('an administrator whose item is gone %s', (_case, written, told) => {
  loadTexts();
  const shown: string[] = [];
  registerFake('controllerInstructions', {
    showMessages: ({ messages }) => shown.push(...[messages].flat().map(({ text }) => String(text))),
  });
  registerFake('StoreViewHistory', { clearHistory: () => {} });
  registerFake('controllerViews', { closeFloating: () => {}, showView: () => {} });
  registerFake('TreeStore', { getItems: () => [] });
  // With `admin` at 1 only a text in `written` brings a message, so the empty string stays silent.
  itemRemoved({ item: { name: 'Van', admin: 1 }, written });
  expect(shown).toEqual(told);
});
