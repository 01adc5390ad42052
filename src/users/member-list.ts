/*
 * Turns the codes of a group's or an item's members into rows for a chooser. The group goes first
 * if the tree knows it; otherwise the item's users are taken, and an unknown item gives an empty
 * list.
 */
import { lookup } from '../base/registry.ts';
import { type Chooser, readCodeList } from './chooser-config.ts';
import { isMe } from './people.ts';
import type { PersonInput, PersonRecord } from './person-list.ts';

/** Who or what belongs to an item or a group in a chooser's list: items where items are chosen, else people. */
export function listMembers({ viewConfig }: Chooser, { itemCode, userGroupCode }: PersonRecord['data']): PersonInput[] {
  const { skip = {}, selectable } = viewConfig;
  const tree = lookup('TreeStore');
  const group = userGroupCode && tree.getUserGroup(userGroupCode);
  const describe = (row: Pick<PersonInput, 'userCode' | 'itemCode' | 'name' | 'image'>): PersonInput => ({
    ...row,
    sorter: row.name,
    selectable: Boolean(selectable),
  });
  if (group && selectable === 'items') {
    // Codes the tree can't resolve are dropped, as flatMap flattens the empty array away.
    const items = group.getItemCodes().flatMap((code) => tree.getItem(code) ?? []);
    return items.map((item) => describe({ itemCode: item.itemCode, name: item.name, image: item.getPicture() }));
  }
  const codes = group
    ? group.getUserCodes()
    : (tree.getItem(itemCode)?.getUsers(true, false, true) ?? []).map(({ userCode }) => userCode);
  // The codes are compared as strings, so a numeric 7 matches '7'.
  const left = readCodeList(skip.users);
  // The user himself is left out unless skip.myUser is exactly false; leaving it undefined isn't
  // enough to keep him.
  return codes
    .filter((code) => (skip.myUser === false || !isMe(code)) && !left.has(String(code)))
    .flatMap((code) => tree.getUser(code) ?? [])
    .map((user) => describe({ userCode: user.userCode, name: user.name, image: user.getPicture() }));
}
