/*
 * Drives the feedback screen through its text field and its button, and looks at the requests and
 * messages that the client has recorded. The cases are a repeated attempt, a failure after the
 * screen is gone, and a report that holds settings.
 */
import { expect, test } from 'vitest';
import { registerFake } from '../base/testing/registry-fake.ts';
import { until } from '../base/testing/until.ts';
import { App } from '../core/app.ts';
import type { InstructionMessage, MessageButton } from '../core/instruction-message.ts';
import { answer, client, press, showScreen, type } from '../toolkit/testing/screen.ts';
import { ViewFeeback } from './feedback.ts';

const write = (text: string): void => type('Your message', text);

test('a question names its item, and can be sent again until it has arrived', async () => {
  const screen = showScreen(ViewFeeback, { type: 'Item Approval', additionaParams: { itemCode: 7 } });
  expect(screen.hasUnsavedValues()).toBe(false);
  write('Why?');
  // The first answer is a failure, so the text stays unsaved and Send can be pressed again; the
  // second one settles it.
  for (const success of [false, true]) {
    press('Send');
    await until(() => answer({ success }));
    expect(screen.hasUnsavedValues()).toBe(!success);
  }
  const sent = { url: 'bin/feedback', feedback: 'Why?', type: 'Item Approval', additionalParams: '{"itemCode":7}' };
  expect(client.requests).toMatchObject([sent, sent]);
  expect(client.messages).toMatchObject([{ title: 'No answer' }, { title: 'Message sent' }]);
});

test('whoever has left when his message fails gets it back', async () => {
  const screen = showScreen(ViewFeeback);
  write('Thanks');
  press('Send');
  // The request must be out before the screen goes, so that its answer meets a destroyed screen.
  await until(() => expect(client.requests).toHaveLength(1));
  screen.destroy();
  answer({ success: false });
  expect(client.messages).toEqual([{ title: 'Feedback', text: expect.stringContaining('Thanks') }]);
});

test('a bug report holds the settings and nothing that lets somebody in', async () => {
  const settings = { aid: 'token-1', myUserCode: 3, mandant: { apiKey: 'key-1' } };
  Object.assign(App.config, settings);
  registerFake('controllerInstructions', {
    showMessages: ({ messages }) => {
      // Calls the first button of the question at once, which stands for "yes", so that no
      // dialogue has to be operated.
      const [yes] = ([messages].flat()[0] as InstructionMessage).buttonConfig as MessageButton[];
      yes?.callback?.({} as never);
    },
  });
  showScreen(ViewFeeback);
  // Blanks and capitals must not matter when the word is recognised.
  write(' BugReport ');
  press('Send');
  await until(() => expect(client.requests).toMatchObject([{ type: 'Bugreport' }]));
  const report = String(client.requests[0]?.feedback);
  // Parsing proves that the report is still valid JSON after entries have been left out.
  expect(JSON.parse(report)).toMatchObject({ myUserCode: 3 });
  expect(report).not.toMatch(/token-1|key-1/);
});
