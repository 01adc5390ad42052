/*
 * Times one round of group work on a database in memory: 80 items join a group of 150 people, its
 * administration goes on and off, and the items leave. The setup runs once, outside the timing.
 */
import { bench, describe } from 'vitest';
import { addUser } from '../accounts.ts';
import { Database } from '../database.ts';
import { addGroup, addToGroup, changeGroup, removeFromGroup } from './groups.ts';
import { addItem } from './save-item.ts';

/** Nobody else is answered meanwhile. */
describe('a group of 150 people', () => {
  const db = new Database(':memory:');
  const people = Array.from({ length: 150 }, (_, index) =>
    addUser(db, { email: `member${index}@example.org`, password: '', langCode: 1 }),
  );
  const owner = people[0]!;
  const items = people.slice(0, 80).map(() => addItem(db, owner, { name: 'Van', info: '', config: {} }));
  const form = { name: 'Family', description: '', admin: 0, isPublic: 0 };
  const group = addGroup(db, owner.userCode, form);
  addToGroup(db, group, { users: people.map(({ userCode }) => userCode) });

  bench(
    'gets 80 items, administers them for a while, and loses them',
    () => {
      addToGroup(db, group, { items });
      // The group starts with admin 0, so both passes change the stored flag and neither takes the
      // early return in changeGroup.
      for (const admin of [1, 0]) changeGroup(db, group, { ...form, admin });
      removeFromGroup(db, group, { items });
    },
    { iterations: 2, warmupIterations: 0, time: 0, warmupTime: 0 },
  );
});
