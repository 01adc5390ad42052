/*
 * Checks with one sample type how records convert their input, mark and unmark changes, copy
 * themselves and report empty required fields. Each test makes its own records, so their order
 * doesn't matter. The expected values are those after conversion, which often differ in type or
 * order from what was passed in.
 */
import { expect, test } from 'vitest';
import {
  booleanField,
  type DataOf,
  DataRecord,
  dateField,
  listField,
  numberField,
  ownField,
  textField,
  wholeField,
} from './record.ts';

/**
 * `total` stands first although it needs `price` and `amount`, so a wrong reading order would
 * show.
 */
const fields = {
  total: ownField((value, { data }) => (value === undefined ? data.price * data.amount : Number(value))),
  price: numberField(),
  amount: wholeField({ initial: 1 }),
  title: textField(),
  open: booleanField(),
  day: dateField((value) => (value instanceof Date ? value : value ? new Date(`${value}T00:00:00Z`) : undefined)),
  people: listField<number>(),
  seen: booleanField({ persist: false }),
};

class Order extends DataRecord<DataOf<typeof fields> & { sorter?: string }> {
  static override readonly fields = fields;
  static override readonly required = ['title', 'people'];
}

test('reads what the service sends, and keeps what has no field', () => {
  // No total is given, so it is worked out from the converted values: 2.5 * 4 = 10.
  const { data } = new Order({ price: '2.50', amount: '4', open: '0', day: '2024-03-15', people: null, sorter: '10_' });
  expect(data).toEqual({
    total: 10,
    price: 2.5,
    amount: 4,
    title: '',
    open: false,
    day: new Date(Date.UTC(2024, 2, 15)),
    people: [],
    seen: false,
    sorter: '10_',
  });
  expect(new Order({ open: '1' }).data.open).toBe(true);
  expect(new Order().data.amount).toBe(1);
});

test('marks a field as changed until it has its first value again', () => {
  const order = new Order({ title: 'A', price: 1, people: [1, 2, 3], day: '2024-03-15' });
  expect(order.dirty).toBe(false);
  order.set('title', 'B');
  order.set('price', 2);
  // A second change keeps the first value, so `modified` still holds 'A', not 'B'.
  order.set('title', 'C');
  expect(order.modified).toEqual({ title: 'A', price: 1 });
  order.set('title', 'A');
  expect(order.getChangedFields()).toEqual(['price']);
  // '1' is read as 1, the first price, which removes its mark. `seen` changes without a mark
  // because it has `persist: false`, and dates are compared by their time.
  order.set({ price: '1', seen: true, day: new Date(Date.UTC(2024, 2, 15)) });
  expect(order.dirty).toBe(false);
  expect(order.data.seen).toBe(true);

  // A list as long as the one before is stored sorted; [1, 2] below differs in length and counts
  // as a change.
  order.set('people', [3, 1, 2]);
  expect(order.data.people).toEqual([1, 2, 3]);
  expect(order.dirty).toBe(false);
  order.set('people', [1, 2]);
  expect(order.dirty).toBe(true);
  order.resetState();
  expect(order.dirty).toBe(false);
});

test('reads fields of its own last, so that they see the new values', () => {
  const order = new Order({ price: 2, amount: 2 });
  // `total` is set last despite its place here: 3 * 5 = 15, where the old values would give 4.
  order.set({ total: undefined, price: 3, amount: 5 });
  expect(order.data.total).toBe(15);
});

test('a copy can be changed without the original noticing', () => {
  const order = new Order({ title: 'A', people: [1] });
  const copy = order.copy({ title: 'B' });
  // Writes into the list itself, which would reach the original if copy() shared its arrays.
  copy.data.people.push(2);
  expect(copy).toBeInstanceOf(Order);
  expect(copy.data.title).toBe('B');
  expect(order.data).toMatchObject({ title: 'A', people: [1] });
});

test('names the required fields that are empty, except those taken out of the checks', () => {
  const order = new Order();
  expect(order.validate().map(({ field }) => field)).toEqual(['title', 'people']);
  order.disableValidation('title', true);
  order.set('people', [47]);
  expect(order.validate()).toEqual([]);
  order.disableValidation('title', false);
  expect(order.validate().map(({ field }) => field)).toEqual(['title']);
});
