/*
 * Checks that the track of a trip opens the map only if the screen that asked for it is still the
 * active one when the answer comes.
 */
import './movement-controller.ts';
import { expect, test } from 'vitest';
import { lookup } from '../base/registry.ts';
import { registerFake } from '../base/testing/registry-fake.ts';
import { Item } from '../model/item.ts';
import { answer, client } from '../toolkit/testing/screen.ts';

test('the way of a trip is shown to whoever has waited for it, and doesn’t stop others', () => {
  registerFake('TreeStore', { ...lookup('TreeStore'), getItem: () => new Item({ itemCode: 5 }) });
  let shown = {};
  registerFake('viewport', { getActiveView: () => shown as never });
  const track = () => lookup('controllerMovement').showTrack({ itemCode: 5, movementCode: 1 });
  track();
  // Another object stands for another screen, so the answer to the first request must open
  // nothing.
  shown = {};
  answer({ track: [] } as object);
  expect(client.shown).toEqual([]);
  // This time the screen stays the same until the answer.
  track();
  answer({ track: [] } as object);
  expect(client.shown).toMatchObject([{ view: 'panelSheetMap' }]);
});
