/*
 * Posts 25 messages to one conversation of a new item, starts the client again and then asks four
 * times for older messages, printing each answer.
 */
import { test } from 'vitest';
import { startService, TestUser } from './testing/client.ts';
import { shareItem } from './testing/items.ts';
test('x', async () => {
  const running = await startService();
  const mia = await TestUser.signUp(running, 'Mia');
  const itemCode = await shareItem(mia, []);
  for (let count = 1; count <= 25; count++) {
    await mia.ask('chatDataUser', { action: 'insert', itemCode, chatUserCode: 1, message: `Message ${count}` });
  }
  const tree = await mia.startAgain();
  const c = tree.conversations.get(`${itemCode}||1`)!;
  for (let i = 0; i < 4; i++) {
    // Worked out anew in each round, as the answer that was applied before may have brought older
    // messages into the tree.
    const oldestMessage = Math.min(...c.messages.keys());
    const a = await mia.send('chatData', { itemCode, userCode: '', oldestMessage, sy_ts: tree.syncTime, sy_id: tree.messageKey });
    console.log(oldestMessage, c.hasMore, JSON.stringify(a).slice(0, 600));
    tree.apply(a.sync!);
  }
});
