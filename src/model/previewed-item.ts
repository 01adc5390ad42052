import type { ItemPreview, LocationNode, MemberEntry } from '../core/protocol.ts';
import { Item } from './item.ts';
import { ItemUser } from './item-user.ts';

/** What the service tells of an item that the user doesn't have. The members may stand in a list of changes. */
export type PreviewedItemData = Omit<ItemPreview, 'users'> & {
  users: MemberEntry[] | { modifiedObjects: MemberEntry[] };
};

/** An item outside the tree: nothing changes it, and the user has no part in it. */
export function createPreviewedItem({ users, config, location, ...data }: PreviewedItemData): Item {
  const members = Array.isArray(users) ? users : users.modifiedObjects;
  const item = new Item({ ...data, userCode: members[0]?.userCode });
  // Those who have no name here all have the code 0, and still count.
  item.setUsers(members.map(createMember));
  item.setLocation(location as LocationNode);
  item.setConfig(config, undefined, true);
  return item;
}

function createMember(member: MemberEntry): ItemUser {
  const { userCode, name, invitation_accepted, request_accepted, costsReceiver, admin, picture } = member;
  return new ItemUser(
    userCode,
    name,
    invitation_accepted,
    request_accepted,
    Boolean(Number(costsReceiver)),
    admin,
    picture,
  );
}
