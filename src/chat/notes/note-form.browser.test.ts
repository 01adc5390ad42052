import '../../core/screen-services.ts';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import './notes-controller.ts';
import { registerFake } from '../../base/testing/registry-fake.ts';
import { App } from '../../core/app.ts';
import type { InstructionMessage } from '../../core/instruction-message.ts';
import { loadTexts } from '../../core/testing/texts.ts';
import { NoteDetailsModel } from '../../model/note.ts';
import type { Params, ServerRequest } from '../../net/request.ts';
import { ViewItemNoteForm } from './note-form.ts';

const requests: Params[] = [];
const messages: string[] = [];
const goBack = vi.fn(() => true);
let isReached = true;
let form: ViewItemNoteForm;

beforeEach(() => {
  loadTexts();
  requests.length = 0;
  messages.length = 0;
  goBack.mockClear();
  Object.assign(App.config, { appStatus: 2, activeItemCode: 5, myUserCode: 7 });
  registerFake('TreeStore', {
    getActiveItem: () => undefined,
    addListener: () => () => {},
    synchronize: ({ params = {}, callbackFunction }: ServerRequest) => {
      requests.push(params);
      callbackFunction?.({ success: isReached }, undefined, params);
    },
  });
  registerFake('controllerApp', { showWait: () => {}, hideWait: () => {} });
  registerFake('viewport', { addListener: () => () => {} });
  registerFake('StoreViewHistory', { goBack, applyToViewConfig: () => true });
  registerFake('controllerInstructions', {
    showMessages: (({ messages: shown }: { messages: InstructionMessage | InstructionMessage[] }) => {
      for (const { title } of [shown].flat()) messages.push(String(title?.text));
    }) as never,
  });
});
afterEach(() => form.destroy());

function open(activeNote?: NoteDetailsModel): void {
  form = ViewItemNoteForm.create({ viewConfig: { activeNote } });
  form.initComponentContent();
  form.render(document.body);
}

function type(title: string): void {
  const input = form.el.querySelector<HTMLInputElement>('input[name="title"]') as HTMLInputElement;
  input.value = title;
  input.dispatchEvent(new Event('input'));
}

test.each(['', '  ', '0'])('a note needs a title (%j)', (title) => {
  open();
  type(title);
  form.onSaveAction();
  expect([messages, requests]).toEqual([['Title'], []]);
});

test('a note that could not be sent stays, and is the same one at the next try', () => {
  open();
  type('Keys');
  isReached = false;
  form.onSaveAction();
  expect([messages, goBack.mock.calls.length, form.hasUnsavedValues()]).toEqual([['Sorry'], 0, true]);
  isReached = true;
  form.onSaveAction();
  expect(goBack).toHaveBeenCalledOnce();
  const [first, second] = requests;
  expect(first).toMatchObject({ action: 'insert', noteCode: -1, itemCode: 5, title: 'Keys', sticky: 0 });
  expect([first?.insertId, second]).toEqual([expect.any(String), first]);
});

test('what is typed changes the note only once it is saved', () => {
  const note = new NoteDetailsModel({ noteCode: 3, title: 'Keys', info: 'At the door', sticky: true });
  open(note);
  form.onSaveAction();
  expect([messages, requests]).toEqual([['No changes'], []]);
  type('Locks');
  expect([note.data.title, form.hasUnsavedValues()]).toEqual(['Keys', true]);
  form.onSaveAction();
  expect(requests).toMatchObject([{ action: 'update', noteCode: 3, title: 'Locks', info: 'At the door', sticky: 1 }]);
});
