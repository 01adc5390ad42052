/*
 * Tests the note form in a real browser: its checks before saving, what it sends, and what becomes
 * of input that could not be saved. Each test shows the form, types into fields by name and saves;
 * client records messages, requests and steps back, and answer() plays the service. Nothing is
 * answered by itself, so a test decides what happens while a request is open.
 */
import { beforeEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import './notes-controller.ts';
import { App } from '../../core/app.ts';
import { NoteDetailsModel } from '../../model/note.ts';
import { answer, client, showScreen, type } from '../../toolkit/testing/screen.ts';
import { ViewItemNoteForm } from './note-form.ts';

const itemObject = { itemCode: 5, name: 'Boat' };

beforeEach(() => {
  // Whatever the user has looked at meanwhile, the note belongs to the boat.
  Object.assign(App.config, { appStatus: 2, activeItemCode: 6, myUserCode: 7 });
});

// Two spaces and "0" are true as JavaScript strings, so a plain check for an empty value would not
// stop the spaces.
test.each(['', '  ', '0'])('a note needs a title (%j)', (title) => {
  const form = showScreen(ViewItemNoteForm, { itemObject });
  type('title', title);
  form.onSaveAction();
  expect([client.messages, client.requests]).toMatchObject([[{ title: 'Title' }], []]);
});

test('a note that could not be sent stays, and is the same one at the next try', () => {
  const form = showScreen(ViewItemNoteForm, { itemObject });
  type('title', 'Keys');
  form.onSaveAction();
  answer({ success: false });
  expect(client.messages).toMatchObject([{ title: 'Sorry' }]);
  expect([client.goBack.mock.calls.length, form.hasUnsavedValues()]).toEqual([0, true]);
  form.onSaveAction();
  answer();
  expect(client.goBack).toHaveBeenCalledOnce();
  // The second request equals the first, insertId included, so both tries can be known as one
  // note.
  const [first, second] = client.requests;
  expect(first).toMatchObject({ action: 'insert', noteCode: -1, itemCode: 5, title: 'Keys', sticky: 0 });
  expect([first?.insertId, second]).toEqual([expect.any(String), first]);
});

test('whoever has left the form gets back what could not be saved', () => {
  const form = showScreen(ViewItemNoteForm, { itemObject });
  type('title', 'Keys');
  type('info', 'At the door');
  form.onSaveAction();
  // Destroyed before the answer comes: the failure has to be reported without the form, with the
  // typed values in the message.
  form.destroy();
  answer({ success: false });
  const text = expect.stringContaining('Title: Keys<br>Description: At the door');
  expect(client.messages).toEqual([{ title: 'Boat: New note', text }]);
});

test.each(['Title', 'Description'])('a click on "%s" leads into its field', async (title) => {
  const { el } = showScreen(ViewItemNoteForm, { itemObject });
  await userEvent.click(page.elementLocator(el).getByText(title, { exact: true }));
  expect(document.activeElement?.ariaLabel).toBe(title);
});

test('what is typed changes the note only once it is saved', () => {
  const note = new NoteDetailsModel({ noteCode: 3, title: 'Keys', info: 'At the door', sticky: true });
  const form = showScreen(ViewItemNoteForm, { itemObject, activeNote: note });
  // Saving without a change sends no request and says so.
  form.onSaveAction();
  expect([client.messages, client.requests]).toMatchObject([[{ title: 'No changes' }], []]);
  type('title', 'Locks');
  expect([note.data.title, form.hasUnsavedValues()]).toEqual(['Keys', true]);
  form.onSaveAction();
  expect(client.requests).toMatchObject([
    { action: 'update', noteCode: 3, title: 'Locks', info: 'At the door', sticky: 1 },
  ]);
  // Somebody has deleted it.
  answer({ success: false });
  expect(client.messages.at(-1)).toMatchObject({ text: 'This entry has been deleted.' });
});

// "Locks" may have been stored although no answer came. Putting "Keys" back therefore still sends
// the title, and a later change of info is added to it.
test('only what was changed is sent, with what an unanswered try has sent, even if it was put back', () => {
  const note = new NoteDetailsModel({ noteCode: 3, title: 'Keys', info: 'At the door' });
  const form = showScreen(ViewItemNoteForm, { itemObject, activeNote: note });
  type('title', 'Locks');
  form.onSaveAction();
  answer({ success: false, noAnswer: true } as never);
  type('title', 'Keys');
  form.onSaveAction();
  type('info', 'Inside');
  form.onSaveAction();
  const lists = client.requests.map(({ changedFields }) => changedFields);
  expect(lists).toEqual(['["title"]', '["title"]', '["title","info"]']);
});
