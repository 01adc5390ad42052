import { setImmediate } from 'node:timers/promises';
import type { CostAnswer, WireCode } from '../../src/core/protocol.ts';
import { findAddition, rememberAddition } from '../additions.ts';
import { Refused, type UserCall } from '../calls.ts';
import type { Database } from '../database.ts';
import {
  addCost,
  type CostCode,
  type CostForm,
  changeCost,
  hasCost,
  type KeptPictures,
  keepPictures,
  removeCost,
} from '../items/costs.ts';
import { refuseTooMany } from '../items/input.ts';
import { changeableItem, type Membership } from '../items/item.ts';
import { userPath } from '../path.ts';

/** What an item has cost, one entry at a time or several that a client has kept while it had no connection. */
export default userPath('itemCostsData', { insert: single, update: single, delete: single, batch });

const FIELDS = ['itemCode', 'costsCode', 'costsIntervalCode', 'costType', 'value', 'valuta', 'timezone', 'split'];
const OPTIONS = ['interval', 'savings', 'movements', 'bookings', 'pics', 'insertId'];

async function single(call: UserCall): Promise<CostAnswer> {
  const { params, service } = call;
  const values = [...FIELDS, ...OPTIONS].map((name) => [name, params.value(name)]);
  const form = { ...Object.fromEntries(values), action: params.text('action'), info: params.text('info') };
  write(call, form, await keepPictures(service.pictures, [form]));
  return { success: true };
}

/** Entries that waited for a connection are carried out each by itself, others all or none. */
async function batch(call: UserCall): Promise<CostAnswer> {
  const { params, service } = call;
  const list = params.json('list');
  const forms = (Array.isArray(list) ? list : []).filter((form) => typeof form === 'object' && form) as CostForm[];
  const waiting = forms.filter(({ offlineId }) => offlineId !== undefined);
  const others = forms.filter(({ offlineId }) => offlineId === undefined);
  refuseTooMany(others);
  const kept = await keepPictures(service.pictures, forms);
  service.db.change(() => {
    for (const form of others) write(call, form, kept);
  });
  const done: CostForm[] = [];
  for (const form of waiting) {
    if (isDone(() => write(call, form, kept))) done.push(form);
    // Somebody may have kept hundreds: others are answered in between.
    await setImmediate();
  }
  return { success: true, successList: done.map(({ offlineId }) => offlineId as WireCode) };
}

function isDone(task: () => void): boolean {
  try {
    task();
    return true;
  } catch (error) {
    if (error instanceof Refused) return false;
    throw error;
  }
}

function write(call: UserCall, form: CostForm, kept: KeptPictures): void {
  const { user, service } = call;
  const { db } = service;
  const membership = changeableItem(db, Number(form.itemCode), user);
  if (form.action === 'insert') {
    db.change(() => insertOnce(db, membership, form, kept));
    return;
  }
  if (form.action !== 'update' && form.action !== 'delete') throw new Refused();
  db.change(() => {
    const code = toCostCode(form) ?? findAdded(db, membership, form);
    if (form.action === 'update') changeCost(db, membership, code, form, kept);
    // Somebody else may have deleted it meanwhile.
    else if (hasCost(db, membership.item.itemCode, code)) removeCost(db, membership, code);
  });
}

/** What was saved before, under the same id, is changed to what it says now: the first answer was lost. */
function insertOnce(db: Database, membership: Membership, form: CostForm, kept: KeptPictures): void {
  const { userCode } = membership.member;
  const insertId = form.insertId ? String(form.insertId) : undefined;
  const [costsCode, costsIntervalCode] = findAddition(db, userCode, insertId) ?? [];
  const added =
    costsCode === undefined
      ? addCost(db, membership, form, kept)
      : changeAdded(db, membership, { costsCode, costsIntervalCode }, form, kept);
  rememberAddition(db, userCode, insertId, [added.costsCode ?? 0, added.costsIntervalCode ?? 0]);
}

function changeAdded(
  db: Database,
  membership: Membership,
  added: CostCode,
  form: CostForm,
  kept: KeptPictures,
): CostCode {
  if (!hasCost(db, membership.item.itemCode, added)) return added;
  const isRecurring = Number(form.interval ?? 0) > 0;
  if (isRecurring === Boolean(added.costsIntervalCode)) {
    changeCost(db, membership, added, form, kept);
    return added;
  }
  // Both may have the same receipt, which would go with the last cost that has it.
  const changed = addCost(db, membership, form, kept);
  removeCost(db, membership, added);
  return changed;
}

/**
 * The cost that a client has added without hearing its code. When the request that adds it is still under way, it comes
 * too late from now on.
 */
function findAdded(db: Database, { member }: Membership, form: CostForm): CostCode {
  const insertId = form.insertId ? String(form.insertId) : undefined;
  const added = findAddition(db, member.userCode, insertId);
  if (!added) rememberAddition(db, member.userCode, insertId, [0, 0]);
  const [costsCode, costsIntervalCode] = added ?? [];
  return { costsCode, costsIntervalCode };
}

function toCostCode(form: CostForm): CostCode | undefined {
  const code = { costsCode: toCode(form.costsCode), costsIntervalCode: toCode(form.costsIntervalCode) };
  return code.costsCode || code.costsIntervalCode ? code : undefined;
}

/** Clients write 0 and -1 for none. */
function toCode(value: unknown): number | undefined {
  const code = Number(value ?? 0);
  return code > 0 ? code : undefined;
}
