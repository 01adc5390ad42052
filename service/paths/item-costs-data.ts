import { type CostAnswer, EVERYBODY, type WireCode } from '../../src/core/protocol.ts';
import { COST_FIELDS, withKind } from '../../src/model/cost.ts';
import { type Addition, findAddition, listNews, readRequestId, rememberAddition, withNews } from '../additions.ts';
import { Refused, type UserCall } from '../calls.ts';
import type { Database } from '../database.ts';
import { workInTurn } from '../fair-share.ts';
import { correctCost, isDeleted, withdrawCost } from '../items/cost-corrections.ts';
import { readChangeTime } from '../items/cost-dates.ts';
import type { CostForm } from '../items/cost-forms.ts';
import { describeOutcome } from '../items/cost-outcome.ts';
import { addCost, type CostCode, changeCost, findCost, hasCost, removeCost, type SavedCost } from '../items/costs.ts';
import { readChangedFields, readJson, refuseTooMany } from '../items/input.ts';
import { activeMembers, changeableItem, type Membership, memberItem, refuseLocked } from '../items/item.ts';
import { type KeptPictures, keepPictures } from '../items/receipts.ts';
import { refuseUnseen } from '../items/unseen.ts';
import { readTimezone } from '../local-times.ts';
import { showRefused, userPath } from '../path.ts';
import { serverTime } from '../times.ts';

/** What an item has cost, one entry at a time or several that a client has kept while it had no connection. */
export default userPath('itemCostsData', { insert: single, update: single, delete: single, batch });

async function single(call: UserCall): Promise<CostAnswer> {
  const { params, service } = call;
  const values = Object.keys(params.toJSON()).map((name) => [name, params.value(name)]);
  const form: CostForm = { ...Object.fromEntries(values), info: params.text('info') };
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
  if (others.some(recurs)) throw new Refused();
  const kept = await keepPictures(service.pictures, forms);
  refuseUnseenDebts(call, others);
  const outcomes = service.db.change(() => others.map((form) => ({ form, isArchived: write(call, form, kept) })));
  const done: CostForm[] = [];
  for (const form of waiting) {
    try {
      // Somebody may have kept hundreds: others are answered in between.
      const isArchived = await workInTurn(String(call.user.userCode), () => write(call, form, kept));
      outcomes.push({ form, isArchived });
      done.push(form);
    } catch (error) {
      if (!(error instanceof Refused)) throw error;
      showRefused(service, error);
    }
  }
  const successList = done.map(({ offlineId }) => offlineId as WireCode);
  return { success: true, successList, message: describeOutcome(call.langCode, outcomes, kept) };
}

/** Years of it may be due, which is too much for many at once. */
function recurs({ interval, costsIntervalCode }: CostForm): boolean {
  return toCode(interval) !== undefined || toCode(costsIntervalCode) !== undefined;
}

/** Somebody else may have changed what is owed, or the user has paid it on another device. */
function refuseUnseenDebts(call: UserCall, payments: readonly CostForm[]): void {
  const { user, service } = call;
  const { db } = service;
  const isDone = (payment: CostForm): boolean => {
    const known = findAddition(db, user.userCode, toInsertId(payment));
    return known !== undefined && !isDeleted(db, Number(payment.itemCode), toCostCode(known));
  };
  if (payments.every(isDone)) return;
  for (const itemCode of new Set(payments.map((payment) => Number(payment.itemCode)))) {
    refuseUnseen(call, changeableItem(db, itemCode, user).item, 'item.cost.transer.title');
  }
}

/**
 * Answers whether the entry went to the archive, since its user has dated it before the newest reset. What was carried out
 * before, under the same id, came without an answer: only what the form says otherwise now is changed, and what says the
 * same is answered as it was then, also when nothing can be changed any more.
 */
function write(call: UserCall, form: CostForm, kept: KeptPictures): boolean {
  const { user, service } = call;
  const { db } = service;
  const membership = memberItem(db, Number(form.itemCode), user);
  const insertId = toInsertId(form);
  return db.change(() => {
    const known = findAddition(db, user.userCode, insertId);
    if (form.action === 'delete') {
      remove(db, membership, form, known);
      // When a request that adds it is still under way, it comes too late from now on.
      if (!readCode(form)) rememberAddition(db, user.userCode, insertId, [0, 0]);
      return false;
    }
    const said = describe(db, form);
    const news = listNews(said, known?.said[0]);
    const isSame = known !== undefined && news?.length === 0;
    if (isSame && !isMissed(call, form, known)) return known.codes[2] === 1;
    refuseLocked(membership);
    const saved = save(db, membership, withNews(form, news), kept, known);
    const codes = [saved.costsCode ?? 0, saved.costsIntervalCode ?? 0, Number(saved.isArchived)];
    const { itemCode } = membership.item;
    rememberAddition(db, user.userCode, insertId, codes, { forms: [said], itemCode, requestId: readRequestId(call) });
    return saved.isArchived;
  });
}

/**
 * Whether the cost was deleted since its form came first, and its user has sent that again. What has waited for a
 * connection is sent by itself, and a recurring cost that was ended by this very form is gone as it should be.
 */
function isMissed(call: UserCall, form: CostForm, known: Addition): boolean {
  const isByItself = form.offlineId !== undefined || known.requestId === readRequestId(call);
  const isEnding = toCode(form.costsIntervalCode) !== undefined && toCode(form.interval) === undefined;
  return !isByItself && !isEnding && isDeleted(call.service.db, Number(form.itemCode), toCostCode(known));
}

function save(db: Database, membership: Membership, form: CostForm, kept: KeptPictures, known?: Addition): SavedCost {
  const code = form.action === 'update' ? readCode(form) : undefined;
  if (code) {
    // What has come before under this id may itself be the later change.
    const valid = known ? form : withoutOutdated(db, membership, code, form);
    return changeCost(db, membership, code, valid, kept);
  }
  if (known) return correctCost(db, membership, toCostCode(known), form, kept);
  if (form.action !== 'insert') throw new Refused();
  return addCost(db, membership, form, kept);
}

/** While a change waited for a connection, its user may have changed the same on another device: his later word stands. */
function withoutOutdated(db: Database, membership: Membership, code: CostCode, form: CostForm): CostForm {
  const changed = readChangedFields(form);
  const before = readJson(form.before);
  const changeTime = readChangeTime(form);
  const stored = findCost(db, membership, code);
  if (!changed || !before || !changeTime || stored.modifyTime <= changeTime) return form;
  const { clock } = readTimezone(readJson(form.timezone));
  const seen = describe(db, { ...before, itemCode: form.itemCode });
  const found = describe(db, { ...stored, valuta: serverTime(clock.read(stored.valuta * 1000) / 1000) });
  const outdated = withKind(COST_FIELDS.filter((name) => JSON.stringify(seen[name]) !== JSON.stringify(found[name])));
  return { ...form, changedFields: changed.filter((name) => !outdated.includes(name)) };
}

/** Somebody else may have deleted it meanwhile. Who never heard its code names it by the id under which he has sent it. */
function remove(db: Database, membership: Membership, form: CostForm, known?: Addition): void {
  const code = readCode(form);
  const meant = code ?? (known && toCostCode(known));
  if (!meant || !hasCost(db, membership.item.itemCode, meant)) return;
  refuseLocked(membership);
  if (code) removeCost(db, membership, code);
  else withdrawCost(db, membership, meant);
}

/** What a form says of the cost. Another time of the same day is no difference, nor is everybody by name. */
function describe(db: Database, form: CostForm): CostForm {
  const split = readJson(form.split);
  const sharers = Array.isArray(split) && split.includes(EVERYBODY) ? activeMembers(db, Number(form.itemCode)) : split;
  return {
    ...Object.fromEntries([...COST_FIELDS, 'pics'].map((name) => [name, form[name]])),
    valuta: String(form.valuta).slice(0, DATE),
    split: Array.isArray(sharers) ? sharers.map(String).sort() : undefined,
  };
}

/** The length of "2024-03-15". */
const DATE = 10;

function toInsertId({ insertId }: CostForm): string | undefined {
  return insertId ? String(insertId) : undefined;
}

function toCostCode({ codes: [costsCode, costsIntervalCode] }: Addition): CostCode {
  return { costsCode, costsIntervalCode };
}

function readCode(form: CostForm): CostCode | undefined {
  const code = { costsCode: toCode(form.costsCode), costsIntervalCode: toCode(form.costsIntervalCode) };
  return code.costsCode || code.costsIntervalCode ? code : undefined;
}

/** Clients write 0 and -1 for none. */
function toCode(value: unknown): number | undefined {
  const code = Number(value ?? 0);
  return code > 0 ? code : undefined;
}
