/*
 * Runs one store through loading, filtering, adding and clearing, comparing the names it shows and
 * the events it fires, then checks grouping on another.
 */
import { expect, test } from 'vitest';
import { DataRecord } from './record.ts';
import { Store } from './store.ts';

class Row extends DataRecord<{ name?: string; group?: string }> {}

const names = (store: Store<Row>) => store.records.map(({ data }) => data.name).join('');

test('filters, sorts and tells of changes', () => {
  const heard: string[] = [];
  const store = Store.create<Store<Row>>({
    model: Row,
    sorters: [{ property: 'name' }],
    listeners: {
      datachanged: () => heard.push('data'),
      update: (_store, { data }) => heard.push(data.name ?? ''),
    },
  });
  store.loadRecords([{ name: 'c' }, { name: 'a' }, { name: 'b' }]);
  expect(names(store)).toBe('abc');
  const [first] = store.records;
  store.filterBy(({ data }) => data.name !== 'a');
  // The filter hides this record now, so `indexOf` gives -1 and no update is heard. Its new name
  // lets it pass when `add` filters again.
  first?.set('name', 'x');
  store.add({ name: 'a' }, { name: 'd' });
  expect(names(store)).toBe('bcdx');
  store.clearFilter();
  expect(names(store)).toBe('abcdx');
  first?.set('name', 'y');
  store.removeAll(true);
  // `removeAll` has made the store stop watching this record, so 'z' isn't heard.
  first?.set('name', 'z');
  expect(heard).toEqual(['data', 'data', 'data', 'data', 'y']);
});

test('groups come in the order of their first record, also when a heading comes back later', () => {
  class Grouped extends Store<Row> {
    override getGroupString({ data }: Row): string {
      return data.group ?? '';
    }
  }
  const store = Grouped.create({ model: Row });
  // The third record finds group A in the map again, so A gets two children and no second heading.
  store.loadRecords(['A', 'B', 'A'].map((group, index) => ({ group, name: String(index) })));
  expect(store.getGroups().map(({ name, children }) => [name, children.length])).toEqual([
    ['A', 2],
    ['B', 1],
  ]);
});
