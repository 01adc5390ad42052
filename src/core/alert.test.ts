/*
 * Asks questions through `alert` with a faked message controller, and reads the buttons from the
 * message that was dispatched.
 */
import { expect, test, vi } from 'vitest';
import { registerFake } from '../base/testing/registry-fake.ts';
import { alert } from './alert.ts';
import type { MessageButton } from './instruction-message.ts';
import { AppRes } from './texts.ts';

test('a question has a yes and a no, also before the texts are there, and no target unless it is given one', () => {
  const showMessages = vi.fn();
  registerFake('controllerInstructions', { showMessages });
  const answers: string[] = [];
  const ask = (textYes?: string): MessageButton[] => {
    alert({ title: 'Delete', msg: 'Really?', returnFunction: { fn: (answer) => answers.push(answer), textYes } });
    const [message] = showMessages.mock.lastCall?.[0].messages ?? [];
    expect(message).not.toHaveProperty('showByEl');
    return message.buttonConfig;
  };

  // This has to come before `AppRes.load`: only without texts do the fallbacks "Yes" and "No"
  // show.
  const buttons = ask();
  expect(buttons.map(({ text }) => text)).toEqual(['Yes', 'No']);
  for (const { callback } of buttons) callback?.(undefined as never);
  expect(answers).toEqual(['yes', 'no']);

  // Loaded texts replace the fallbacks, but a `textYes` of the caller still wins over the loaded
  // "Ja".
  AppRes.load({ lang: { yes: 'Ja', no: 'Nein' }, langCode: 2, version: '1' });
  expect(ask('Weg damit').map(({ text }) => text)).toEqual(['Weg damit', 'Nein']);
});
