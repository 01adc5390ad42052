/*
 * Checks when removing somebody raises a question about open balances and when the removal goes
 * ahead. Items are built in memory, and the tree and the message controller are faked, so a test
 * reads the question from the recorded call and presses a button by running its callback. The
 * first test covers single members, the second the removal of groups, items and people by their
 * rows.
 */
import { expect, test, vi } from 'vitest';
import { registerFake } from '../base/testing/registry-fake.ts';
import { loadTexts } from '../core/testing/texts.ts';
import { Item } from '../model/item.ts';
import { ServerUserModel } from '../model/list-records.ts';
import { setRecords } from '../model/testing/records.ts';
import { UserGroupModel } from '../model/user-group.ts';
import type { Chooser } from './chooser-config.ts';
import { ItemUsers } from './item-users.ts';
import { MemberActions } from './member-actions.ts';
import { getGroupItemsConfig, getGroupUsersConfig } from './user-group-members.ts';

const [ME, ANNA] = [1, 2];
const anna = { userCode: ANNA, name: 'Anna' };
/**
 * A cost of 90 split between two leaves 45 each: whoever didn't pay owes 45, and the payer is owed
 * as much.
 */
const cost = { costsCode: 1, userCode: ME, costType: 1, split: [ME, ANNA], value: 90, valuta: 100, modifyTime: 100 };

/**
 * The user owns the item, so the other member may be removed. The entries have no
 * invitation_accepted, so isRequest is false for them and a swipe does look for a balance.
 */
function shareItem(costs: object[]): Item {
  const item = new Item({ itemCode: 10, userCode: ME, name: 'Van', admin: 1 });
  item.setConfig('hasCosts', 1, true);
  const members = [ME, ANNA].map((userCode) => ({ userCode, name: '', request_accepted: true }));
  setRecords(item, { members, costs });
  item.finishUpdate();
  return item;
}

// The last two columns count the questions and the removals after both ways were tried. With an
// open balance the direct call and the swipe each ask, giving 2 and 0; without one only the direct
// call asks and the swipe removes, giving 1 and 1.
test.each([
  ['as long as he owes something, also by a swipe', [cost], /Anna’s balance of -45\.00 is still open/, 2, 0],
  ['as long as he is owed something', [{ ...cost, userCode: ANNA }], /Anna is still owed 45\.00\.$/, 2, 0],
  ['when he is quits, but not by a swipe', [], /^This person will no longer see the item\.$/, 1, 1],
])('whoever removes a member is asked %s', (_case, costs, question, questions, removals) => {
  loadTexts();
  const [showMessages, onDeleteAction] = [vi.fn(), vi.fn()];
  registerFake('controllerInstructions', { showMessages });
  const item = shareItem(costs);
  registerFake('TreeStore', { getItem: () => item });
  const chooser = { onDeleteAction } as Partial<Chooser> as Chooser;
  new MemberActions(() => item, true).askToRemove(anna, chooser);
  // Has to come before the swipe, which may record a later question.
  expect(showMessages.mock.lastCall?.[0].messages.text).toMatch(question);
  new ItemUsers(item, true).getConfig().swipe?.handler('delete', new ServerUserModel(anna), chooser);
  expect([showMessages.mock.calls.length, onDeleteAction.mock.calls.length]).toEqual([questions, removals]);
});

/**
 * Holds both people and the item, so the same debt is found whether the group, the item or the
 * person is taken away.
 */
const group = new UserGroupModel({ userGroupCode: '5', users: { [ME]: {}, [ANNA]: {} }, items: { 10: {} } });

test.each([
  ['the group from the item', (item: Item) => new ItemUsers(item, true).getConfig(), { userGroupCode: 5 }],
  ['the item from the group', () => getGroupItemsConfig(group), { itemCode: 10 }],
  ['her from the group', () => getGroupUsersConfig(group), anna],
])('whoever removes %s by its row reads first that she still owes something there', (_case, getConfig, data) => {
  loadTexts();
  const [showMessages, onDeleteAction] = [vi.fn(), vi.fn()];
  registerFake('controllerInstructions', { showMessages });
  const item = shareItem([cost]);
  registerFake('TreeStore', { getItem: () => item, getUserGroup: () => group });
  const row = new ServerUserModel({ name: '', ...data });
  getConfig(item).swipe?.handler('delete', row, { onDeleteAction } as Partial<Chooser> as Chooser);
  const [{ text, buttonConfig }] = showMessages.mock.lastCall![0].messages;
  expect(text).toMatch(/^Open balances: Van\. /);
  expect(onDeleteAction).not.toHaveBeenCalled();
  // The first button confirms; the removal must not have happened before it is pressed.
  buttonConfig[0].callback();
  expect(onDeleteAction).toHaveBeenCalledOnce();
});
