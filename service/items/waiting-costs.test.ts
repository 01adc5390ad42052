import { expect, test } from 'vitest';
import { startService, TestUser } from '../testing/client.ts';
import { cost, shareItem } from '../testing/items.ts';

test('a cost that a client has sent without hearing of it is added once, changed and deleted by its id', async () => {
  const running = await startService();
  const mia = await TestUser.signUp(running, 'Mia');
  const itemCode = await shareItem(mia, []);
  const send = async (...entries: object[]): Promise<unknown> => {
    const list = entries.map((entry, index) => ({ ...cost('insert', itemCode, entry), offlineId: index + 1 }));
    const { successList } = await mia.ask('itemCostsData', { action: 'batch', list: JSON.stringify(list) });
    return successList;
  };
  const values = async (): Promise<unknown[]> => {
    const { items } = await mia.startAgain();
    const [costs] = items.get(itemCode)!.costs as { value: number }[][];
    return costs!.map(({ value }) => value).sort();
  };
  expect(await send({ insertId: 'a', value: 20 }, { insertId: 'b', value: 0 }, { insertId: 'c', value: 30 })).toEqual([
    1, 3,
  ]);
  expect(await send({ insertId: 'a', value: 25 })).toEqual([1]);
  expect(await values()).toEqual([25, 30]);
  expect(await send({ action: 'delete', insertId: 'a' }, { action: 'delete', insertId: 'late' })).toEqual([1, 2]);
  expect(await send({ insertId: 'a' }, { insertId: 'late' }), 'the request was slower').toEqual([1, 2]);
  expect(await values()).toEqual([30]);
});
