/*
 * Builds an item with three periods of costs and checks the rows made from its sums, each
 * shortened to a line of text. Two entries of the type RESET with an empty split close the first
 * two periods. The newest period has to give members, the transfer row and the archives in that
 * order, and the middle one its own members.
 */
import { afterEach, expect, test } from 'vitest';
import { App } from '../core/app.ts';
import type { Cost, MemberEntry } from '../core/protocol.ts';
import { Item } from '../model/item.ts';
import { createMemberRows, createOverviewRows, listMembers, type OverviewRow } from './overview-rows.ts';

const [ME, ZOE, ADAM, INVITED, GONE, IDLE] = [1, 2, 3, 4, 5, 6];
const RESET = 99;

afterEach(() => {
  App.config.myUserCode = undefined;
});

/**
 * The day also makes the code: "1-10" becomes 2024-01-10 and costsCode 110. The value is 30
 * throughout, so a split among three is 10 each.
 */
function pay(userCode: number, day: string, split: number[], costType = 1): object {
  const time = `2024-0${day} 10:00:00`;
  return {
    costsCode: Number(day.replace('-', '')),
    userCode,
    costType,
    value: 30,
    split,
    valuta: time,
    modifyTime: time,
  };
}

function describe(row: OverviewRow): string {
  if (row.kind === 'member') return `${row.group} ${row.userCode} ${row.balance}`;
  return row.kind === 'transfer' ? `${row.group} transfer` : `archive of ${row.period.costs.length}`;
}

test('lists members by their state and name, then the way to settle, then closed periods', () => {
  App.config.myUserCode = ME;
  const item = new Item({ itemCode: 7 });
  const names = { [ME]: 'Me', [ZOE]: 'Zoe', [ADAM]: 'adam', [INVITED]: 'Bea', [IDLE]: 'Cem' };
  for (const [userCode, name] of Object.entries(names)) {
    const isIn = Number(userCode) !== INVITED;
    item.setUser({
      userCode: Number(userCode),
      name,
      request_accepted: true,
      invitation_accepted: isIn,
    } as MemberEntry);
  }
  item.setConfig('hasCosts', 1);
  item.setCosts({
    objectDirty: true,
    objectCosts: [
      pay(ME, '1-10', [ME, ADAM]),
      pay(ME, '1-20', [], RESET),
      pay(ADAM, '2-10', [ME, ADAM]),
      pay(ME, '2-20', [], RESET),
      pay(ME, '3-01', [ME, ZOE, ADAM]),
      pay(ME, '3-02', [ME, INVITED, GONE]),
    ] as Cost[],
  });
  item.finishUpdate();
  const sums = item.getCostsPerPersonAsObject();
  // Each of the four owes 10 from one of the two costs in March. The user is left out here and the
  // member without entries too, while the code that was never set as a user counts as deleted. The
  // transfer row takes the group of the last member.
  expect(createOverviewRows(sums, ME).map(describe)).toEqual([
    'activeRecords 3 -10',
    'activeRecords 2 -10',
    'inactiveRecords 4 -10',
    'deletedRecords 5 -10',
    'deletedRecords transfer',
    'archive of 1',
    'archive of 1',
  ]);
  const [, middle] = sums.periods;
  // In February one member paid 30 for two, which leaves him at 15 and the user at -15. Here the
  // user does get a row.
  expect(createMemberRows(listMembers(middle!.object, ME)).map(describe)).toEqual([
    'activeRecords 1 -15',
    'activeRecords 3 15',
  ]);
});
