import { expect, test } from 'vitest';
import { registerFake } from '../../base/testing/registry-fake.ts';
import type { NoteComment } from '../../core/protocol.ts';
import { Item } from '../../model/item.ts';
import { showScreen } from '../../toolkit/testing/screen.ts';
import { NoteThread } from './note-thread.ts';

test('on the way back a note has the comments that were written meanwhile, and what the user was typing', () => {
  const item = new Item({ itemCode: 5, name: 'Boat' });
  const synchronise = (...texts: string[]) => {
    const objectNotes = texts.map((text, index) => {
      return { itemNoteChatCode: index + 1, fromUserCode: 3, text, createTime: '2027-01-01 09:00:00' } as NoteComment;
    });
    const note = { noteCode: 4, itemCode: 5, title: 'Keys', info: '', createTime: '2027-01-01 08:00:00' };
    item.setNotes({ objectDirty: true, objectNotes: [{ ...note, noteChat: { objectNotes } }] } as never);
  };
  registerFake('TreeStore', { getItem: () => item, getUser: () => undefined, addListener: () => () => {} });
  synchronise('First');
  const content = Object.assign(item.getNote(4)!, { tempMessage: 'I mean' });
  synchronise('First', 'Second');
  const viewConfig = { content, topEl: { title: 'Keys', info: '' }, chatable: true };
  const { el } = showScreen(NoteThread as never, viewConfig);
  expect([...el.querySelectorAll('.message-text .cT')].map(({ textContent }) => textContent)).toEqual([
    'First',
    'Second',
  ]);
  expect(el.querySelector('textarea')?.value).toBe('I mean');
});
