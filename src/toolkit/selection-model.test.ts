import { expect, test } from 'vitest';
import { DataRecord } from '../base/record.ts';
import { type SelectionConfig, SelectionModel } from './selection-model.ts';

class Row extends DataRecord<{ name: string; selectable?: boolean }> {}

const [a, b, c] = ['a', 'b', 'c'].map((name) => new Row({ name })) as [Row, Row, Row];
const fixed = new Row({ name: 'fixed', selectable: false });

function createModel(config?: SelectionConfig) {
  // Follows only what the view is told, so it shows that silent unlocking still reaches the view.
  const locked = new Set<string>();
  const view = {
    onItemChange() {},
    onItemLock: ({ data }: Row) => locked.add(data.name),
    onItemUnlock: ({ data }: Row) => locked.delete(data.name),
  };
  const model = new SelectionModel<Row>(view, config);
  const events: string[] = [];
  for (const name of ['select', 'deselect', 'itemlock', 'itemunlock'] as const) {
    model.addListener(name, (_model, { data }) => events.push(`${name} ${data.name}`));
  }
  model.addListener('selectionchange', () => events.push('change'));
  return { model, events, locked };
}

const names = (model: SelectionModel<Row>) => model.getSelectedRecords().map(({ data }) => data.name);

test.each<{ rule: string; config?: SelectionConfig; act: (model: SelectionModel<Row>) => void; result: string[] }>([
  { rule: 'a tap chooses one row', act: (m) => [a, b].map((row) => m.toggle(row)), result: ['b'] },
  { rule: 'a second tap leaves it chosen', act: (m) => [a, a].map((row) => m.toggle(row)), result: ['a'] },
  {
    rule: 'unless it may be taken out',
    config: { allowDeselect: true },
    act: (m) => [a, a].map((row) => m.toggle(row)),
    result: [],
  },
  {
    rule: 'several rows are chosen one by one',
    config: { mode: 'SIMPLE' },
    act: (m) => [a, b, c, a].map((row) => m.toggle(row)),
    result: ['b', 'c'],
  },
  {
    rule: 'a record that refuses by itself can be selected in a list, and stays so',
    config: { mode: 'SIMPLE' },
    // The first tap hands `fixed` over by itself and is ignored; the list gets it in. The last tap
    // would take it out, but again hands it over by itself, so it stays.
    act(m) {
      m.toggle(fixed);
      m.toggle(a);
      m.doSelect([fixed], true);
      m.toggle(fixed);
    },
    result: ['a', 'fixed'],
  },
  {
    rule: 'taps leave a locked row as it is, code does not',
    config: { mode: 'SIMPLE' },
    act(m) {
      m.lock([a, b]);
      m.toggle(a);
      m.doSelect(b);
      m.toggle(b);
    },
    result: ['b'],
  },
  {
    rule: 'nothing changes in a locked model',
    act(m) {
      m.doSelect(a);
      m.setLocked(true);
      m.doSelect(b);
      m.deselectAll();
    },
    result: ['a'],
  },
  {
    rule: 'a veto keeps what is chosen',
    // The veto on `b` comes before `a` is dropped, so `a` survives although `b` was to replace it.
    act(m) {
      m.doSelect(a);
      m.addListener('beforeselect', (_model, { data }) => data.name !== 'b');
      m.doSelect(b);
    },
    result: ['a'],
  },
])('$rule', ({ config, act, result }) => {
  const { model } = createModel(config);
  act(model);
  expect(names(model)).toEqual(result);
});

test('tells what changed, once for each call', () => {
  const { model, events } = createModel({ mode: 'MULTI' });
  model.doSelect([a, b]);
  // `b` is in both lists and so fires nothing: only `a` goes and `c` comes.
  model.doSelect([b, c]);
  // This call is silent, yet `a` now stands last, which is why it is deselected after `b` and `c`.
  model.doSelect(a, true, true);
  model.deselectAll();
  expect(events.join(' ')).toBe(
    'select a select b change deselect a select c change deselect b deselect c deselect a change',
  );
});

test('a lock takes the place of the one before, unless that is kept', () => {
  const { model, events, locked } = createModel();
  model.lock(a);
  // Replacing the lock on `a` fires no `itemunlock`.
  model.lock(b);
  model.lock([b, c], true);
  expect([...locked]).toEqual(['b', 'c']);
  model.unlock(b, true);
  model.clearSelections();
  expect([...model.lockedItems]).toEqual([]);
  expect(events.join(' ')).toBe('itemlock a change itemlock b change itemlock c change');
});
