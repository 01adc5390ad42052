/*
 * Drives the group form, and in one test the list of groups, the way a user would: typing,
 * pressing, and reading what the client was asked to send or show. The tests of the form first put
 * their own getUserGroup on the registered TreeStore, because the form looks its group up there as
 * soon as it is created. The controller is imported for its side effects alone, since the form
 * finds it by name in the registry.
 */
import './user-groups-controller.ts';
import { expect, test } from 'vitest';
import { Observable } from '../base/observable.ts';
import { lookup } from '../base/registry.ts';
import { until } from '../base/testing/until.ts';
import { App } from '../core/app.ts';
import type { PeopleAnswer } from '../core/protocol.ts';
import { UserGroupModel } from '../model/user-group.ts';
import type { TreeEvents } from '../net/tree-events.ts';
import { answer, client, press, showScreen, type } from '../toolkit/testing/screen.ts';
import { ViewUserGroupForm } from './user-group-form.ts';
import { PanelUserGroups } from './user-groups.ts';

test('a new group is added once, and changed from then on', async () => {
  Object.assign(lookup('TreeStore'), { getUserGroup: () => undefined });
  App.config.appStatus = 2;
  const added: PeopleAnswer = { success: true, userGroupCode: 7 };
  const form = showScreen(ViewUserGroupForm);
  // Number(' 0') is 0, so the form takes this for a missing name: a message comes up and nothing
  // is sent.
  type('name', ' 0');
  press('Create');
  await until(() => expect(client.messages).toHaveLength(1));
  expect(client.requests).toEqual([]);

  type('name', 'Sailors');
  // The first answer refuses, so the group stays new and the same press sends the insert again.
  for (const reply of [{ success: false }, added]) {
    press('Create');
    await until(() => answer(reply));
  }
  const [lost, repeated] = client.requests;
  // The equality takes in insertId: both attempts carry the same one.
  expect(repeated).toEqual(lost);
  expect(repeated).toMatchObject({ action: 'insert', name: 'Sailors', isPublic: 0, insertId: expect.any(String) });
  expect(form.hasUnsavedValues()).toBe(false);

  type('description', 'At the lake');
  // The button keeps the caption it was created with, yet the code from the first answer now turns
  // the save into an update.
  press('Create');
  await until(() => answer(added));
  expect(client.requests.at(-1)).toMatchObject({ action: 'update', userGroupCode: '7', description: 'At the lake' });
});

test('nobody sees a change that is not saved, and the people open without it', async () => {
  const group = new UserGroupModel({ userGroupCode: 7, name: 'Sailors', users: { 1: true }, items: {} });
  Object.assign(lookup('TreeStore'), { getUserGroup: () => group });
  const form = showScreen(ViewUserGroupForm, { activeItem: group });
  type('name', 'Surfers');
  expect(form.hasUnsavedValues()).toBe(true);
  expect(group.data.name).toBe('Sailors');
  press('Members1');
  await until(() => expect(client.messages).toHaveLength(1));
  expect(client.shown, 'not before the answer').toEqual([]);
  // Typing the saved name again leaves no difference, so this time the row opens without a
  // question.
  type('name', 'Sailors');
  press('Members1');
  await until(() => expect(client.shown).toMatchObject([{ view: 'panelViewServerUserInvite' }]));
});

test('a change of somebody else shows, but not over what the user has typed', async () => {
  let group = new UserGroupModel({ userGroupCode: 7, name: 'Sailors', description: '', users: {}, items: {} });
  const tree = new Observable<TreeEvents>();
  // Bound, because it is called as a method of the store but has to register on this observable.
  const addListener = tree.addListener.bind(tree);
  Object.assign(lookup('TreeStore'), { getUserGroup: () => group, addListener });
  const form = showScreen(ViewUserGroupForm, { activeItem: group });
  type('description', 'At the lake');
  group = group.copy({ name: 'Surfers', description: 'At sea', users: { 1: true } });
  tree.fireEvent('AppStoreUserGroupsChanged');
  const fields = [...form.el.querySelectorAll<HTMLInputElement>('[name="name"], [name="description"]')];
  expect(fields.map(({ value }) => value)).toEqual(['Surfers', 'At the lake']);
  press('Save');
  // Only the typed field counts as changed; the name taken over from the store doesn't.
  const saved = { description: 'At the lake', changedFields: '["description"]' };
  await until(() => expect(client.requests.at(-1)).toMatchObject(saved));
});

test('a new group can be begun before the list of groups is there', async () => {
  const groups = PanelUserGroups.create<PanelUserGroups>({ viewName: 'panelUserGroups' });
  groups.render(document.body);
  groups.el.querySelector<HTMLElement>('[aria-label="New group"]')!.click();
  await until(() => expect(client.shown).toMatchObject([{ view: 'panelUserGroupForm' }]));
  groups.destroy();
});
