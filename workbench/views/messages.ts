/*
 * Offers one button for each kind of message box, from a bare title to a prompt with several
 * lines. All go through the one shared messageBox, and the answer, an id with the text entered if
 * there is one, is logged by the same callback.
 */
import { Button } from '../../src/base/button.ts';
import { type MessageBoxConfig, messageBox } from '../../src/base/message-box.ts';
import type { Stage } from '../stage.ts';

/**
 * 51 characters, 40 times: 2040 in all, enough to test how a box copes with long text.
 */
const LONG_TEXT = 'This can take a while when the connection is slow. '.repeat(40);

const MESSAGES: Record<string, MessageBoxConfig> = {
  'A message': { title: 'Invitation sent', msg: 'Anna gets an e-mail with a link.' },
  'Only a title': { title: 'Saved' },
  'A long text': { title: 'Something to read', msg: LONG_TEXT },
  'Three answers': {
    title: 'Delete booking?',
    msg: 'This booking repeats.',
    buttons: [
      { text: 'All later bookings', itemId: 'all', ui: 'decline' },
      { text: 'Only this one', itemId: 'one' },
      { text: 'Cancel' },
    ],
  },
  'A line of text': {
    title: 'New name',
    prompt: true,
    value: 'Camper van',
    buttons: [{ text: 'OK' }, { text: 'Cancel' }],
  },
  'A longer text': { title: 'What went wrong?', multiLine: true },
};

export default ({ show, log }: Stage): void => {
  const fn = (id: string, value?: string): void => log(id, value);
  for (const [text, message] of Object.entries(MESSAGES)) {
    // The spread makes a fresh config at each press and adds the callback, so the entries of
    // MESSAGES stay unchanged.
    show('', Button.create({ text, handler: () => messageBox.show({ ...message, fn }) }));
  }
  const ask = (): unknown => messageBox.confirm('Discard changes?', 'What you have entered is lost.', fn);
  show('', Button.create({ text: 'A question', handler: ask }));
};
