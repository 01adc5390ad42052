/*
 * Pins down which message tellFailure shows for an answer of the service, and when it shows none.
 * Messages end in one showMessages mock behind a fake controllerInstructions, where the tests read
 * their titles, texts and buttons.
 */
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { registerFake } from '../base/testing/registry-fake.ts';
import { App } from './app.ts';
import { tellFailure } from './failures.ts';
import { loadTexts } from './testing/texts.ts';

const showMessages = vi.fn();

beforeAll(() => {
  loadTexts();
  registerFake('controllerInstructions', { showMessages });
});
// One mock serves the whole file; clearing it keeps lastCall and the list of calls to the current
// test.
beforeEach(() => showMessages.mockClear());

// An undefined told means that no message is expected: with no connection, an ended log-in or a
// service that explains itself, tellFailure has to stay silent.
test.each<[what: string, told: string | undefined, answer: Parameters<typeof tellFailure>[0], hasConnection: boolean]>([
  ['the service refuses', 'Not saved', {}, true],
  ['the item has been locked', 'Item locked', { error: { errorCode: 1 } }, true],
  ['the service says why itself', undefined, { serverMessages: [{ title: { text: 'Sorry' }, text: '' }] }, true],
  ['there is no connection', undefined, {}, false],
  ['the log-in has ended', undefined, { code: 0 }, true],
])('what could not be saved is told once when %s', (_what, told, answer, hasConnection) => {
  App.config.hasConnection = hasConnection;
  tellFailure(answer, { tryAgain: 'Please try again' });
  // App.config is shared, so the connection is put back for the tests that follow.
  App.config.hasConnection = true;
  // Compares the whole list of titles, so a second message would fail, too: told becomes a list of
  // one or an empty one.
  expect(showMessages.mock.calls.map(([{ messages }]) => messages[0].title.text)).toEqual(told ? [told] : []);
});

test('whoever could not delete something reads nothing of saving', () => {
  tellFailure({}, { tryAgain: 'Please try again', isDeletion: true });
  const [message] = showMessages.mock.lastCall![0].messages;
  expect([message.title.text, message.text]).toEqual(['Sorry', expect.stringContaining('isn’t possible any more')]);
});

// An empty answer is told as no longer possible even though tryAgain is given, while hasFailed
// brings up tryAgain, or a general text without it.
test.each<[string, Parameters<typeof tellFailure>[0], Parameters<typeof tellFailure>[1]]>([
  ['That isn’t possible any more. Somebody may have changed it meanwhile.', {}, { tryAgain: 'Try again' }],
  ['Deleted', {}, { tryAgain: 'Try again', reason: 'Deleted' }],
  ['Try again', { hasFailed: true }, { tryAgain: 'Try again' }],
  ['Something went wrong. Please try again later.', { hasFailed: true }, {}],
])('a second try is only asked for where it can help: %s', (told, answer, words) => {
  tellFailure(answer, words);
  expect(showMessages.mock.lastCall?.[0].messages[0].text).toBe(told);
});

test.each([{ noAnswer: true }, { responseInvalid: true }])(
  'without an answer nobody is told to enter it anew, and the tree finds out what became of it: %o',
  (answer) => {
    const rotate = vi.fn();
    registerFake('TreeStore', { rotate });
    tellFailure(answer, { tryAgain: 'It could not be saved' });
    expect(showMessages.mock.lastCall?.[0].messages[0].text).toContain('nothing is entered twice');
    expect(rotate).toHaveBeenCalledOnce();
  },
);

test.each<[string, Parameters<typeof tellFailure>[0], told: string, buttons: string[], force: boolean]>([
  ['is refused', {}, 'isn’t possible any more', ['Copy', 'OK'], true],
  // It has to be read first.
  [
    'is refused by a message',
    { serverMessages: [{ title: { text: '' }, text: '' }] },
    'Not saved',
    ['Copy', 'OK'],
    false,
  ],
  ['gets no answer', { noAnswer: true }, 'nothing is entered twice', ['Try again', 'No'], true],
])(
  'whoever has left a form whose entry %s reads what it is about, and his words',
  (_, answer, told, buttons, force) => {
    registerFake('TreeStore', { rotate: vi.fn() });
    // The angle brackets and the line break are there to be converted: the message is HTML, where
    // they must come out escaped and as a break.
    const sentEntry = { title: 'Van: New note', typed: 'Title: <Keys>\nDescription: Hidden' };
    // All three rows pass repeat, yet only the one without an answer expects a button to try
    // again.
    tellFailure(answer, { form: { isLeft: true, sentEntry }, repeat: vi.fn() });
    // Takes the first message whether messages is a list or a single one.
    const [message] = [showMessages.mock.lastCall?.[0].messages].flat();
    expect(message).toMatchObject({ title: { text: 'Van: New note' }, force });
    expect(message.text.html).toContain(told);
    expect(message.text.html).toContain('<q>Title: &lt;Keys&gt;<br>Description: Hidden</q>');
    expect(message.buttonConfig.map(({ text }: { text: string }) => text)).toEqual(buttons);
  },
);
