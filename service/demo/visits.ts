import { ANSWER_ERROR } from '../../src/core/protocol.ts';
import type { User } from '../accounts.ts';
import { DAY, type Database, seconds } from '../database.ts';
import { ANSWER_TIME, CLIENT_ERROR, PAGE, REQUEST_ERROR, SERVER_ERROR } from '../events.ts';

/** So many days back it is known which pages were looked at. */
const DAYS = 120;

const devices = ['app||phone||iOS', 'desktop||Windows', 'app||phone||Android', 'desktop||Linux', 'phone||Android'];

/** The more often a page stands here, the more often it is looked at. */
const pages = `items items items items item item item messages messages shares shares shareForm calendar itemBookings
  itemCosts itemCosts itemCostsDetails itemCostsForm itemNotes itemMovement itemPreview Statistics map itemUsers
  itemForm itemFormCosts itemFormBookings newItemForm1 newItemForm2 search profile browserLogin about`.split(/\s+/);

const errors: [type: number, text: string][] = [
  [CLIENT_ERROR, 'The map could not be loaded'],
  [CLIENT_ERROR, 'The map could not be loaded'],
  [CLIENT_ERROR, 'The device could not send the picture'],
  [REQUEST_ERROR, `${ANSWER_ERROR}.processResponse(): Rq: treeData:: Request failed. Server Response invalid: `],
  [SERVER_ERROR, 'POST /app/:version/tempPicture: Error: Input buffer contains unsupported image format'],
];

/** The last months as the people of the demonstration would have left them in the service's figures. */
export function tellVisits(db: Database, people: readonly User[]): void {
  people.forEach(({ userCode }, index) => {
    const device = devices[index % devices.length]!;
    db.run("UPDATE events SET device = ?, clientVersion = '3.1' WHERE userCode = ?", device, userCode);
  });
  const random = startNumbers();
  const pick = <T>(list: readonly T[]): T => list[Math.floor(random() * list.length)]!;
  const now = seconds();
  for (let day = DAYS; day >= 0; day--) {
    const answerTime = { type: ANSWER_TIME, text: (8 + random() * 12).toFixed(1), device: '', clientVersion: '3.1' };
    db.insert('events', { ...answerTime, createTime: now - day * DAY });
    for (const [index, { userCode, joinTime }] of people.entries()) {
      if (now - day * DAY < joinTime) continue;
      // Some come nearly every day, and the more people know of it the busier it gets.
      const visits = random() < 0.9 - index * 0.1 ? Math.ceil(random() * (1 + (DAYS - day) / 40)) : 0;
      for (let visit = 0; visit < visits; visit++) {
        let createTime = now - day * DAY - Math.floor(random() * random() * DAY);
        const event = { userCode, device: devices[index % devices.length]!, clientVersion: '3.1' };
        for (let count = 1 + random() * 6; count > 0; count--) {
          db.insert('events', { ...event, type: PAGE, text: `UserPath||${pick(pages)}`, createTime });
          createTime = Math.min(now, createTime + Math.ceil(random() * 90));
        }
        if (random() > 0.03) continue;
        const [type, text] = pick(errors);
        db.insert('events', { ...event, type, text, createTime });
      }
    }
  }
}

/** The same numbers every time, between 0 and 1. */
function startNumbers(): () => number {
  let last = 7;
  return () => {
    last = (last * 48_271) % 2_147_483_647;
    return last / 2_147_483_647;
  };
}
