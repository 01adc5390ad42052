/*
 * Runs the search for items and wishes against a started service, through the same requests that a
 * client sends. The first test shares items that differ in reach, distance and approval and checks
 * who appears, in which order and with how much detail. The second checks which position is used
 * when the request brings none.
 */
import { expect, test } from 'vitest';
import type { FoundItem, SearchAnswer } from '../../src/core/protocol.ts';
import { startService, TestUser } from '../testing/client.ts';
import { shareItem } from '../testing/items.ts';

/**
 * Sent with each search by find() unless its params override it.
 */
const HERE = { pLat: 52, pLng: 9 };
/** Some kilometres north of it. */
const at = (kilometres: number) => ({ itemLocation: [52 + kilometres / 111.2, 9] });

async function find(user: TestUser, params: object): Promise<FoundItem[]> {
  const answer = (await user.ask('search', { mode: 'item', s: '', ...HERE, ...params })) as SearchAnswer;
  return answer.object!.searchResults as FoundItem[];
}

test('strangers find what is public and approved as far away as its owner wants, the nearest first', async () => {
  const running = await startService();
  const { db } = running.app.service;
  const [mia, noor, ben] = [
    await TestUser.signUp(running, 'Mia'),
    await TestUser.signUp(running, 'Noor'),
    await TestUser.signUp(running, 'Ben'),
  ];
  // Name and approval are written straight to the database after sharing, so each case can have an
  // approval state of its own.
  const share = async (name: string, settings: object, isApproved = 1): Promise<number> => {
    const itemCode = await shareItem(noor, [ben], settings);
    const sql = "UPDATE items SET name = ?, config = json_set(config, '$.isApproved', ?) WHERE itemCode = ?";
    db.run(sql, name, isApproved, itemCode);
    return itemCode;
  };
  // Without movement the price per distance is expected to be 0, which is the middle value checked
  // below.
  await share('Far drill', { isPublic: 10, ...at(9), hasMovement: 0 });
  const near = await share('Near drill', { isPublic: 2.5, ...at(2), valuePricePerHour: 3 });
  // With a reach of 2.5 km, an item 2 km away is found and this one at 3 km is not.
  await share('Out of reach', { isPublic: 2.5, ...at(3) });
  // A reach of -1 has no limit: even 900 km away it is found, though last.
  await share('Everywhere', { isPublic: -1, ...at(900) });
  await share('Private', { isPublic: 0, ...at(1) });
  for (const isApproved of [0, 2, 3]) await share('Not approved', { isPublic: 10, ...at(1) }, isApproved);
  // A wish is missing from the item search although it is near, public and approved; only the mode
  // `wish` brings it.
  await share('Pédalo', { isPublic: 10, ...at(1), isWish: 1, wishPrice: 900, wishPersons: 3 });

  const found = await find(mia, {});
  expect(found.map(({ name }) => name)).toEqual(['Near drill', 'Far drill', 'Everywhere']);
  expect(found[0]).toMatchObject({ itemCode: near, valuePricePer: 1, valuePricePerHour: 3, valueCurrency: 43 });
  // While trips are switched off, nobody pays for them.
  expect(found.map(({ valuePricePerDistance }) => valuePricePerDistance)).toEqual([0.5, 0, 0.5]);
  // Found as far as it goes, with its place to about a kilometre.
  expect(found[0]!.location!.object).toEqual({ itemLocationLat: 52.02, itemLocationLng: 9 });
  // The owner is named, the others only count.
  expect(found[0]!.users.map(({ name }) => name)).toEqual(['Noor', '']);
  expect(JSON.stringify(found)).not.toMatch(/Ben|example\.org/);

  // Case, the order of the words and the space in front don't matter, but every word must occur:
  // 'Near drill' lacks 'far'.
  expect((await find(mia, { s: ' DRILL far' })).map(({ name }) => name)).toEqual(['Far drill']);
  expect(await find(mia, { mode: 'wish', s: 'pedalo' })).toMatchObject([{ wishPrice: 900, wishPersons: 3 }]);
});

test('who has told no position searches around his things', async () => {
  const running = await startService();
  const [mia, noor] = [await TestUser.signUp(running, 'Mia'), await TestUser.signUp(running, 'Noor')];
  await shareItem(noor, [], { isPublic: 2.5, ...at(2) });
  const search = () => mia.ask('search', { mode: 'item', s: '' });
  const nowhere = await search();
  // With neither a position nor things of her own the answer is empty, not an error.
  expect([nowhere.roughPosition, nowhere.object]).toEqual([undefined, { searchResults: [], hasMore: false }]);
  // Her own item at 52, 9 now stands in for her position, which puts the other one 2 km away and
  // within its reach of 2.5.
  await shareItem(mia, [], at(0));
  const answer = await search();
  expect(answer.roughPosition).toEqual({ lat: 52, lng: 9 });
  expect(answer.object).toMatchObject({ searchResults: [{ name: 'Van' }] });
});
