/*
 * Checks in a browser that an open note thread keeps up with the tree without losing what the user
 * has written. The tests put a fake TreeStore in place whose getItem hands out an item of their
 * own, change its notes with setNotes and fire the tree's events by hand. The outcome is read from
 * the page or from the call that a fake controllerApp receives.
 */
import { expect, test, vi } from 'vitest';
import { lookup } from '../../base/registry.ts';
import { registerFake } from '../../base/testing/registry-fake.ts';
import { App } from '../../core/app.ts';
import type { NoteComment } from '../../core/protocol.ts';
import { Item } from '../../model/item.ts';
import { client, showScreen, type } from '../../toolkit/testing/screen.ts';
import { NoteThread } from './note-thread.ts';

const ME = 1;
const ANNA = 3;

test('others comment on a note and change it, and what the user is writing there stays', () => {
  Object.assign(App.config, { appStatus: 2, myUserCode: ME });
  const item = new Item({ itemCode: 5, name: 'Boat' });
  // Plays one synchronisation: the item gets its notes anew, then the event tells the screens.
  // Codes count from 1 in the order of the texts, so 'First' keeps code 1 in the second call and
  // 'Second' arrives as code 2.
  const synchronise = (title: string, ...texts: string[]) => {
    const objectNotes = texts.map((text, index) => {
      return {
        itemNoteChatCode: index + 1,
        // The second one he writes on another device.
        fromUserCode: index === 1 ? ME : ANNA,
        text,
        createTime: '2027-01-01 09:00:00',
      } as NoteComment;
    });
    const note = { noteCode: 4, itemCode: 5, title, info: '', createTime: '2027-01-01 08:00:00' };
    item.setNotes({ objectDirty: true, objectNotes: [{ ...note, noteChat: { objectNotes } }] } as never);
    client.tree.fireEvent('AppStoreItemNotesChanged', item.notes.objectNotes);
  };
  // Needed before a thread is opened, because messagesObject asks TreeStore for the note again on
  // each read.
  registerFake('TreeStore', { ...lookup('TreeStore'), getItem: () => item });
  synchronise('Keys', 'First');
  const content = item.getNote(4)!;
  const onSendMessage = vi.fn();
  const open = () =>
    showScreen(NoteThread as never, {
      content,
      chatable: true,
      onSendMessage,
      toolbar: { title: 'Boat' },
    }) as NoteThread;
  const read = ({ el }: NoteThread) => [
    el.querySelector('.titleComponent')?.textContent,
    el.querySelector('.noteTitle')!.textContent,
    ...[...el.querySelectorAll('.message-text')].map(({ textContent }) => textContent),
    el.querySelector('textarea')!.value,
  ];

  const thread = open();
  // The draft and the unsent comment are put on the note as it is before the next synchronisation,
  // which makes another object of it. Both have to get across.
  thread.messagesObject.tempMessage = 'I mean';
  const key = 'temp_17';
  const createTime = new Date('2027-01-01T09:00:00');
  const unsent = [{ chatCode: key, temporary: key, fromUserCode: ME, text: 'Mine', createTime }];
  thread.messagesObject.addMessages(unsent);
  thread.addNewMessages(unsent);
  synchronise('Locks', 'First', 'Second');
  // The last entry, the text area, is left out here. 'BoatLocks' is the item's name and the note's
  // title, read together from the title bar.
  expect(read(thread).slice(0, -1)).toEqual(['BoatLocks', 'Locks', 'First', 'Second', 'Mine']);
  const again = open();
  expect(read(again)).toEqual(['BoatLocks', 'Locks', 'First', 'Second', 'Mine', 'I mean']);
  // The failure is reported under the temporary key, and a third screen opened afterwards must
  // still show it.
  again.afterSubmitMessage({ success: false }, key);
  expect(open().el.querySelector('.message-failed')).not.toBeNull();
});

test('whoever is removed from the item reads what he was writing, also when the notes have come anew before', () => {
  const item = new Item({ itemCode: 5, name: 'Boat' });
  const load = (): void =>
    item.setNotes({ objectNotes: [{ noteCode: 4, title: 'Keys', createTime: '2027-01-01 08:00:00' }] } as never);
  load();
  const getItem = vi.fn((): Item | undefined => item);
  registerFake('TreeStore', { ...lookup('TreeStore'), getItem });
  showScreen(NoteThread as never, { content: item.getNote(4), chatable: true });
  // Makes the note anew while the screen still has the earlier object as its content, so the draft
  // typed next must not depend on which of the two is asked.
  load();
  type('Message', 'I mean ');
  const itemRemoved = vi.fn();
  registerFake('controllerApp', { itemRemoved });
  // The tree has to forget the item before the event is fired, as the thread then finds no note
  // there and falls back on its own content. The blank at the end of the draft is expected to be
  // trimmed.
  getItem.mockReturnValue(undefined);
  client.tree.fireEvent('AppStoreItemRemoved', item);
  expect(itemRemoved).toHaveBeenCalledExactlyOnceWith({ item, written: 'I mean' });
});
