import { setImmediate } from 'node:timers/promises';
import type { CostAnswer, WireCode } from '../../src/core/protocol.ts';
import { findAddition, rememberAddition } from '../additions.ts';
import { Refused, type UserCall } from '../calls.ts';
import type { Database } from '../database.ts';
import { describeOutcome } from '../items/cost-outcome.ts';
import {
  addCost,
  type CostCode,
  type CostForm,
  changeCost,
  findExecution,
  hasCost,
  removeCost,
  type SavedCost,
} from '../items/costs.ts';
import { refuseTooMany } from '../items/input.ts';
import { changeableItem, type Membership } from '../items/item.ts';
import { type KeptPictures, keepPictures } from '../items/receipts.ts';
import { refuseUnseen } from '../items/unseen.ts';
import { userPath } from '../path.ts';

/** What an item has cost, one entry at a time or several that a client has kept while it had no connection. */
export default userPath('itemCostsData', { insert: single, update: single, delete: single, batch });

const FIELDS = ['itemCode', 'costsCode', 'costsIntervalCode', 'costType', 'value', 'valuta', 'timezone', 'split'];
const OPTIONS = ['interval', 'savings', 'movements', 'bookings', 'pics', 'insertId', 'changedFields', 'serverTimeDiff'];

async function single(call: UserCall): Promise<CostAnswer> {
  const { params, service } = call;
  const values = [...FIELDS, ...OPTIONS].map((name) => [name, params.value(name)]);
  const form = { ...Object.fromEntries(values), action: params.text('action'), info: params.text('info') };
  const kept = await keepPictures(service.pictures, [form]);
  const isArchived = write(call, form, kept);
  return { success: true, message: describeOutcome(call.langCode, [{ form, isArchived }], kept) };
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
  refuseUnseenDebts(call, others);
  const outcomes = service.db.change(() => others.map((form) => ({ form, isArchived: write(call, form, kept) })));
  const done: CostForm[] = [];
  for (const form of waiting) {
    try {
      outcomes.push({ form, isArchived: write(call, form, kept) });
      done.push(form);
    } catch (error) {
      if (!(error instanceof Refused)) throw error;
    }
    // Somebody may have kept hundreds: others are answered in between.
    await setImmediate();
  }
  const successList = done.map(({ offlineId }) => offlineId as WireCode);
  return { success: true, successList, message: describeOutcome(call.langCode, outcomes, kept) };
}

/** Somebody else may have changed what is owed, or the user has paid it on another device. */
function refuseUnseenDebts(call: UserCall, payments: readonly CostForm[]): void {
  const { user, service } = call;
  const isKnown = ({ insertId }: CostForm): boolean =>
    findAddition(service.db, user.userCode, toInsertId(insertId)) !== undefined;
  if (payments.every(isKnown)) return;
  for (const itemCode of new Set(payments.map((payment) => Number(payment.itemCode)))) {
    refuseUnseen(call, changeableItem(service.db, itemCode, user).item, 'item.cost.transer.title');
  }
}

/** Answers whether the entry went to the archive, since its user has dated it before the newest reset. */
function write(call: UserCall, form: CostForm, kept: KeptPictures): boolean {
  const { user, service } = call;
  const { db } = service;
  const membership = changeableItem(db, Number(form.itemCode), user);
  if (form.action === 'insert') return db.change(() => insertOnce(db, membership, form, kept)).isArchived;
  if (form.action !== 'update' && form.action !== 'delete') throw new Refused();
  return db.change(() => {
    const code = toCostCode(form) ?? findAdded(db, membership, form);
    if (form.action === 'update') return changeCost(db, membership, code, form, kept).isArchived;
    // Somebody else may have deleted it meanwhile.
    if (hasCost(db, membership.item.itemCode, code)) removeCost(db, membership, code);
    return false;
  });
}

/** What was saved before, under the same id, is changed to what it says now: the first answer was lost. */
function insertOnce(db: Database, membership: Membership, form: CostForm, kept: KeptPictures): SavedCost {
  const { userCode } = membership.member;
  const insertId = toInsertId(form.insertId);
  const [costsCode, costsIntervalCode] = findAddition(db, userCode, insertId) ?? [];
  const added =
    costsCode === undefined
      ? addCost(db, membership, form, kept)
      : changeAdded(db, membership, { costsCode, costsIntervalCode }, form, kept);
  rememberAddition(db, userCode, insertId, [added.costsCode ?? 0, added.costsIntervalCode ?? 0]);
  return added;
}

function toInsertId(value: unknown): string | undefined {
  return value ? String(value) : undefined;
}

function changeAdded(
  db: Database,
  membership: Membership,
  added: CostCode,
  form: CostForm,
  kept: KeptPictures,
): SavedCost {
  if (!hasCost(db, membership.item.itemCode, added)) return { ...added, isArchived: false };
  const isRecurring = Number(form.interval ?? 0) > 0;
  if (isRecurring === Boolean(added.costsIntervalCode)) return changeCost(db, membership, added, form, kept);
  // What has recurred already is the one that the user means now.
  const execution = findExecution(db, added);
  // Both may have the same receipt, which would go with the last cost that has it.
  const changed = execution ? changeCost(db, membership, execution, form, kept) : addCost(db, membership, form, kept);
  removeCost(db, membership, added);
  return changed;
}

/**
 * The cost that a client has added without hearing its code. When the request that adds it is still under way, it comes
 * too late from now on.
 */
function findAdded(db: Database, { member }: Membership, form: CostForm): CostCode {
  const insertId = toInsertId(form.insertId);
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
