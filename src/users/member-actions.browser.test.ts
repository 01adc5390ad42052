import { expect, test, vi } from 'vitest';
import { registerFake } from '../base/testing/registry-fake.ts';
import { loadTexts } from '../core/testing/texts.ts';
import { Item } from '../model/item.ts';
import { setRecords } from '../model/testing/records.ts';
import { MemberActions, type MembersScreen } from './member-actions.ts';

const [ME, ANNA] = [1, 2];

test('whoever removes a member reads that his balance is still open', () => {
  loadTexts();
  const showMessages = vi.fn();
  registerFake('controllerInstructions', { showMessages });
  const item = new Item({ itemCode: 10, userCode: ME, admin: 1 });
  const members = [ME, ANNA].map((userCode) => ({ userCode, name: '', request_accepted: true }));
  item.setConfig('hasCosts', 1, true);
  const cost = { costsCode: 1, userCode: ME, costType: 1, split: [ME, ANNA], value: 90, valuta: 100, modifyTime: 100 };
  const ask = (...costs: object[]): string => {
    setRecords(item, { members, costs });
    item.finishUpdate();
    new MemberActions(() => item, true).askToRemove({ userCode: ANNA, name: 'Anna' }, {} as MembersScreen);
    return showMessages.mock.lastCall?.[0].messages.text;
  };
  expect(ask(cost)).toMatch(/Anna’s balance of .*45\.00.* is still open/);
  expect(ask()).not.toContain('balance');
});
