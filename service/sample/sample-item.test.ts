/*
 * Takes one account through the life of its sample item at a running service: invited, accepted,
 * tried out, dropped. A second account does nothing meanwhile and must still have its own at the
 * end. The order counts, as the lists and the statistics exist only between accepting and
 * dropping.
 */
import { expect, test } from 'vitest';
import { SAMPLE_ITEM_CODE } from '../../src/core/protocol.ts';
import { startService, TestUser } from '../testing/client.ts';
import { cost } from '../testing/items.ts';

test('a new account is invited to the sample item, tries it out alone, and drops it', async () => {
  const running = await startService();
  const mia = await TestUser.signUp(running, 'Mia');
  const anna = await TestUser.signUp(running, 'Anna');
  // Read again after the acceptance, so the tree has to update this same object.
  const item = mia.tree.items.get(SAMPLE_ITEM_CODE)!;
  expect(item.entry).toMatchObject({
    invitation_accepted: false,
    request_accepted: true,
    shares: { objectDirty: false },
  });
  const { displayPic } = item.entry.picture!;
  expect((await fetch(`${running.address}/kvi/item/small/${displayPic}`)).status).toBe(200);

  await mia.ask('itemUserData', { action: 'accept', itemCode: SAMPLE_ITEM_CODE });
  // A tree that grew by changes must equal one that is loaded from nothing.
  expect(mia.tree.toPlain()).toEqual((await mia.startAgain()).toPlain());
  expect(item.shares).toHaveLength(2);
  expect(mia.tree.conversations.get(`${SAMPLE_ITEM_CODE}||1`)).toMatchObject({ badges: 0 });
  expect([...item.members.keys()], 'no other account').toEqual([193, 195, 196, mia.userCode]);
  expect((await mia.ask('itemCostsData', cost('insert', SAMPLE_ITEM_CODE))).success).toBe(false);
  // The item comes as ic here, the other name under which the refusal looks for it.
  expect(await mia.ask('itemData', { a: 'sio', ic: SAMPLE_ITEM_CODE, o: '{}' })).toMatchObject({
    success: false,
    serverMessages: [{ title: { text: 'Sample item' } }],
  });

  // Four are the three sample people and Mia. Of the two bookings only the one that has begun
  // counts.
  const statistics = { itemUsers: expect.objectContaining({ length: 4 }), itemBookings: [{ userCode: 196 }] };
  expect(await mia.ask('itemData', { action: 'statistics', itemCode: SAMPLE_ITEM_CODE })).toMatchObject({ statistics });

  await mia.ask('userData', { action: 'setDemo', itemCode: '' });
  expect(mia.tree.items.has(SAMPLE_ITEM_CODE)).toBe(false);
  expect((await mia.startAgain()).items.size).toBe(0);
  expect((await anna.startAgain()).items.size).toBe(1);
});
