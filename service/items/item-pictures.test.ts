/*
 * Uploads pictures through a running service and counts the events that this leaves in the item's
 * channel.
 */
import sharp from 'sharp';
import { expect, test } from 'vitest';
import { startService, TestUser } from '../testing/client.ts';
import { shareItem } from '../testing/items.ts';

test('the pictures with which an item begins are no news; later ones are, once', async () => {
  const running = await startService();
  const mia = await TestUser.signUp(running, 'Mia');
  const ben = await TestUser.signUp(running, 'Ben');
  const picture = await sharp({ create: { width: 8, height: 6, channels: 3, background: 'red' } })
    .png()
    .toBuffer();
  const add = async (itemCode: number): Promise<number> => {
    for (const pictureId of [1, 2]) {
      const answer = await mia.send('itemData', { action: 'addPicture', itemCode, pictureId }, picture);
      expect(answer).toMatchObject({ success: true });
    }
    const sql = "SELECT 1 FROM messages WHERE channel = ? AND object = 'itemPictures'";
    return running.app.service.db.all(sql, String(itemCode)).length;
  };
  // The channel has no message yet, so tellOnce returns early both times.
  expect(await add(await shareItem(mia, []))).toBe(0);
  // Here the channel already has a message: the first upload posts an event, and the second finds
  // it as the newest, from the same user.
  expect(await add(await shareItem(mia, [ben]))).toBe(1);
});
