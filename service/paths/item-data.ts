/*
 * Handles the requests of the 'itemData' path, from saving an item to declining it for the public.
 * A handler first fetches the item through a function that stands for the right it needs, such as
 * memberItem, changeableItem, administeredItem or ownItem, and passes the result on to the
 * function that does the work. Requests that may come twice under one insertId run through
 * saveOnce or addOnce, whose callback does the writing. Approval and category work on a list of
 * chosen items instead and are kept for super users.
 */
import { type Answer, APPROVE, type ItemAnswer, SAMPLE_ITEM_CODE } from '../../src/core/protocol.ts';
import { getUser } from '../accounts.ts';
import { addOnce, saveOnce } from '../additions.ts';
import { publicAddress } from '../addresses.ts';
import { Refused, type UserCall } from '../calls.ts';
import { changeSettings, decisions, readChosenItems } from '../items/approval.ts';
import { balance as balanceItem } from '../items/balance.ts';
import { type CheckListForm, findCheckList, removeCheckList, setCheckList } from '../items/checklists.ts';
import { type EndOfUse, endUse, isOnlyOwnUse } from '../items/end-of-use.ts';
import { readCodes, readNumber, readPosition } from '../items/input.ts';
import {
  administeredItem,
  changeableItem,
  getItem as findItem,
  memberItem,
  ownItem,
  refuseLocked,
  settingsOf,
} from '../items/item.ts';
import { setDisplayPicture as chooseDisplayPicture, pictureIds, setItemPicture } from '../items/item-pictures.ts';
import { countableItem, countUse, describeUse } from '../items/item-statistics.ts';
import { deleteItem, switchOwner as handOver, transferWish } from '../items/ownership.ts';
import { moveItem } from '../items/places.ts';
import { previewItem } from '../items/preview.ts';
import { addItem, changeItem, type ListChanges } from '../items/save-item.ts';
import { DECLINED } from '../items/settings.ts';
import { refuseUnseen } from '../items/unseen.ts';
import { readTimezone } from '../local-times.ts';
import { writeMail } from '../mails.ts';
import { superUserOnly, userPath } from '../path.ts';
import { readCropInfo } from '../pictures.ts';
import { keepPreview } from '../preview-account.ts';
import { explained } from '../refusals.ts';
import { countSample } from '../sample/sample-statistics.ts';
import { toLanguageCode } from '../texts.ts';

/** Items themselves: their settings and pictures, where they are, who owns them. */
export default userPath('itemData', {
  insert,
  addPicture,
  setDisplayPicture,
  getItem,
  itemStatistics,
  statistics,
  delete: explained(remove),
  balance: explained(balance),
  switchOwner: explained(switchOwner),
  transerWish: explained(transerWish),
  sio: explained(sio),
  addchecklist: explained(addchecklist),
  removechecklist: explained(removechecklist),
  ...superUserOnly({ approveItem, category }),
});

/** Saves an item, a new one or one that is there, or where it is. */
function insert(call: UserCall): ItemAnswer {
  const { params } = call;
  // One action serves two forms, told apart by "data". A move answers without an item code, a
  // saved entry with it, and any other value is refused.
  if (params.text('data') === 'itemLocation') return move(call);
  if (params.text('data') !== 'itemEntry') throw new Refused();
  return { success: true, itemCode: save(call) };
}

function save(call: UserCall): number {
  const { params, user, service } = call;
  const { db, settings } = service;
  keepPreview(user);
  // A missing code counts as -1, which stands for a new item.
  const itemCode = params.number('itemCode') ?? -1;
  const { publicItemsNeedApproval: needsApproval } = settings;
  // A name or info that wasn't sent stays undefined, which keeps it apart from one that was sent
  // empty.
  const form = {
    name: params.has('itemName') ? params.text('itemName') : undefined,
    info: params.has('itemInfo') ? params.text('itemInfo') : undefined,
    config: { ...(params.json('config') ?? {}) },
    admins: readListChanges(params.json('admins')),
    receivers: readListChanges(params.json('receivers')),
  };
  const find = (code: number) => findItem(db, code);
  // The code that saveOnce hands over goes before the one in the form. A new item has itemCode -1:
  // with no earlier code it is added, but if its insertId already led to item 57, code is 57 and
  // that item is changed instead of a second one being added. The right to administer is checked
  // for existing items alone, since anybody who gets this far may add one.
  return saveOnce(call, params.value('insertId'), form, find, (_, code = itemCode) => {
    if (code === -1) return addItem(db, user, form, needsApproval);
    changeItem(db, administeredItem(db, code, user), form, needsApproval);
    return code;
  });
}

function readListChanges(changes: unknown): ListChanges | undefined {
  // Spreading turns undefined into an empty object, so taking it apart can't fail when no changes
  // were sent. The answer is undefined then, not a pair of empty lists.
  const { added, removed } = { ...(changes as Record<string, unknown>) };
  return changes ? { added: readCodes(added), removed: readCodes(removed) } : undefined;
}

function move({ params, user, service: { db } }: UserCall): ItemAnswer {
  const position = readPosition({ lat: params.value('lat'), lng: params.value('lng') });
  // Moving asks for changeableItem, whereas changing the settings in save asks for
  // administeredItem.
  moveItem(db, changeableItem(db, params.number('itemCode'), user), position);
  return { success: true };
}

/** Without a file, the picture in this place is removed. */
async function addPicture({ params, file, user, service }: UserCall): Promise<Answer> {
  const { db, pictures } = service;
  const membership = administeredItem(db, params.number('itemCode'), user);
  const pictureId = readNumber(params.value('pictureId'));
  // Right and place are both checked before the file is added, so that a request refused for
  // either stores no picture.
  if (!pictureIds.includes(pictureId)) throw new Refused();
  const picture = file && (await pictures.add('item', file, readCropInfo(params.json('cropInfo'))));
  // A file that gave no picture has to stop here: setItemPicture would take the undefined for a
  // wish to remove the picture in this place.
  if (file && !picture) throw new Refused();
  setItemPicture(db, membership, pictureId, picture);
  return { success: true };
}

/** Ends every upload, also one without pictures. */
function setDisplayPicture({ params, user, service: { db } }: UserCall): Answer {
  const membership = administeredItem(db, params.number('itemCode'), user);
  chooseDisplayPicture(db, membership, params.number('displayPic'));
  return { success: true };
}

function getItem({ params, user, service: { db } }: UserCall): ItemAnswer {
  return { success: true, itemData: previewItem(db, readNumber(params.value('itemCode')), user) };
}

function itemStatistics({ params, user, service: { db } }: UserCall): ItemAnswer {
  return { success: true, data: describeUse(db, administeredItem(db, params.number('ic'), user)) };
}

function statistics({ params, user, service: { db } }: UserCall): ItemAnswer {
  const { zone } = readTimezone(params.json('timezone'));
  const itemCode = params.number('itemCode');
  // The sample item has to be caught before countableItem. Its figures come from countSample,
  // which gets the user and the timezone but no database.
  if (itemCode === SAMPLE_ITEM_CODE) return { success: true, statistics: countSample(user, zone) };
  return { success: true, statistics: countUse(db, countableItem(db, itemCode, user), zone) };
}

/** What is gone already needs no deletion. */
function remove({ params, user, service: { db } }: UserCall): Answer {
  keepPreview(user);
  const itemCode = readNumber(params.value('itemCode'));
  if (findItem(db, itemCode)) deleteItem(db, ownItem(db, itemCode, user).item);
  return { success: true };
}

function balance(call: UserCall): Answer {
  const { params, user, service } = call;
  const targets = params.json('targets');
  const membership = administeredItem(service.db, params.number('itemCode'), user);
  // Handed over as a function, so refuseUnseen runs when balanceItem calls it and not already
  // here.
  const check = (): void => refuseUnseen(call, membership.item, 'reset');
  balanceItem(service.db, membership, Array.isArray(targets) ? targets : [], check);
  return { success: true };
}

function switchOwner({ params, user, service: { db } }: UserCall): Answer {
  const { item } = ownItem(db, params.number('itemCode'), user);
  handOver(db, item.itemCode, readNumber(params.value('userCode')));
  return { success: true };
}

function transerWish({ params, user, service: { db } }: UserCall): Answer {
  // An administrator may do this, while switchOwner demands the owner himself.
  transferWish(db, administeredItem(db, params.number('itemCode'), user));
  return { success: true };
}

/** A member has finished with an item. */
function sio({ params, user, service: { db } }: UserCall): ItemAnswer {
  const chosen = (params.json('o') ?? {}) as EndOfUse;
  const itemCode = params.number('ic') ?? 0;
  const membership = memberItem(db, itemCode, user);
  const firstId = addOnce(db, user.userCode, params.value('insertId'), () => {
    // Members may end their own use of a locked item; the lock counts as soon as the choice
    // touches more than that. It is tested inside the callback, so it matters only when the work
    // is really carried out.
    if (!isOnlyOwnUse(db, membership, chosen)) refuseLocked(membership);
    return endUse(db, membership, chosen) ?? 0;
  });
  // addOnce needs a number, so an end of use without an id is kept as 0 and becomes undefined
  // again for the client.
  return { success: true, firstId: firstId || undefined };
}

function addchecklist(call: UserCall): Answer {
  const { params, user, service } = call;
  const { db } = service;
  const membership = administeredItem(db, params.number('ic'), user);
  const form: CheckListForm = { ...(params.json('checklist') ?? {}) };
  const find = (id: number) => findCheckList(db, user.userCode, id);
  // Without an earlier id from saveOnce, the one in the form is taken. It is written after the
  // spread so that it replaces whatever id the sent fields carry.
  saveOnce(call, params.value('insertId'), form, find, (sent, id = Number(form.id)) => {
    return setCheckList(db, membership, { ...sent, id });
  });
  return { success: true };
}

function removechecklist({ params, user, service: { db } }: UserCall): Answer {
  removeCheckList(db, administeredItem(db, params.number('ic'), user));
  return { success: true };
}

/** An owner reads in a mail why strangers won't find his item: the item itself has no place for that. */
function approveItem({ params, service: { db, outbox }, http }: UserCall): Answer {
  const code = params.number('approvalCode') ?? 0;
  const decision = decisions.get(code);
  if (!decision) throw new Refused();
  const items = readChosenItems(db, params.json('approvalItems'));
  changeSettings(db, items, decision, code !== APPROVE);
  // Only a refusal is explained by mail; other decisions are finished once the settings are
  // changed.
  if (decision.isApproved !== DECLINED) return { success: true };
  const reason = params.text('reason').trim();
  // Asked a second time, since the first answer was lost, it tells nobody twice.
  const declined = items.filter((item) => {
    // The items were read before changeSettings, and this relies on them still showing their
    // former state. Read again after the change, they would all count as declined and no owner
    // would hear of it. Items that weren't public are left out too.
    const { isPublic, isApproved } = settingsOf(item);
    return isPublic !== 0 && isApproved !== DECLINED;
  });
  for (const { userCode, name, itemCodePublic } of declined) {
    const { email, langCode } = getUser(db, userCode)!;
    const address = `${publicAddress(http.request.server)}/?item=${itemCodePublic}`;
    // The reason brings its own blank line along, so that a mail without one has no gap before the
    // address.
    const words = [name, reason && `${reason}\n\n`, address];
    if (email) outbox.send(writeMail('declined', email, toLanguageCode(langCode) ?? 1, ...words));
  }
  return { success: true };
}

function category({ params, service: { db } }: UserCall): Answer {
  const chosen = readNumber(params.value('cat'));
  // Takes the same way as approveItem, but hands over a category alone: nothing is decided and no
  // mail is sent.
  changeSettings(db, readChosenItems(db, params.json('approvalItems')), { category: chosen });
  return { success: true };
}
