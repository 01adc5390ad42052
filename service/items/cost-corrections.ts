import type { Database } from '../database.ts';
import { type CostForm, withUnchanged } from './cost-forms.ts';
import {
  addCost,
  type CostCode,
  changeCost,
  changeSingleCosts,
  findCost,
  hasCost,
  removeCost,
  removeSingleCosts,
  type SavedCost,
} from './costs.ts';
import { readChangedFields } from './input.ts';
import type { Membership } from './item.ts';
import type { KeptPictures } from './receipts.ts';
import { beginAgain, findExecutions } from './recurring-costs.ts';

/**
 * A cost that was added without its user hearing of it. It is still new to him when he corrects it or gives it up: of one
 * that recurs, what it has brought about meanwhile goes along.
 */

/** `sent` names in `changedFields` what it says otherwise than before. */
export function correctCost(
  db: Database,
  membership: Membership,
  added: CostCode,
  sent: CostForm,
  pictures: KeptPictures,
): SavedCost {
  const { itemCode } = membership.item;
  if (isDeleted(db, itemCode, added)) return addCost(db, membership, sent, pictures);
  if (!hasCost(db, itemCode, added)) return { ...added, isArchived: false };
  const recurs = Number(sent.interval ?? 0) > 0;
  if (recurs && !added.costsIntervalCode) return letRecur(db, membership, added, sent, pictures);
  const form = { ...sent, pics: isNews(sent, 'pics') ? sent.pics : undefined };
  if (!recurs && added.costsIntervalCode) return keepOne(db, membership, added, form, pictures);
  const executions = findExecutions(db, added);
  if (executions.length > 0 && (isNews(sent, 'valuta') || isNews(sent, 'interval'))) {
    removeSingleCosts(db, membership.member.userCode, executions);
    beginAgain(db, added);
  } else if (executions.length > 0) {
    changeSingleCosts(db, membership, executions, form, pictures);
  }
  return changeCost(db, membership, added, form, pictures);
}

/** By somebody else, or on another device. What its user has given up before he heard of it stays gone. */
export function isDeleted(db: Database, itemCode: number, added: CostCode): boolean {
  const isGivenUp = !added.costsCode && !added.costsIntervalCode;
  return !isGivenUp && !hasCost(db, itemCode, added) && findExecutions(db, added).length === 0;
}

function isNews(form: CostForm, name: string): boolean {
  return readChangedFields(form)?.includes(name) ?? true;
}

function letRecur(
  db: Database,
  membership: Membership,
  added: CostCode,
  sent: CostForm,
  pictures: KeptPictures,
): SavedCost {
  const { valuta, pics } = sent;
  const form = { ...withUnchanged(sent, findCost(db, membership, added)), valuta, pics };
  const recurring = addCost(db, membership, form, pictures);
  // Only now: a receipt goes with the last cost that has it.
  removeCost(db, membership, added);
  return recurring;
}

/** It doesn't recur after all: only the first one was meant, which may be still to come. */
function keepOne(
  db: Database,
  membership: Membership,
  added: CostCode,
  form: CostForm,
  pictures: KeptPictures,
): SavedCost {
  const [first, ...later] = findExecutions(db, added);
  if (first) {
    removeSingleCosts(db, membership.member.userCode, later);
    const kept = changeSingleCosts(db, membership, [first], form, pictures);
    removeCost(db, membership, added);
    return kept;
  }
  const { isArchived } = changeCost(db, membership, added, form, pictures);
  return { costsCode: findExecutions(db, added)[0]?.costsCode, isArchived };
}

export function withdrawCost(db: Database, membership: Membership, added: CostCode): void {
  removeSingleCosts(db, membership.member.userCode, findExecutions(db, added));
  removeCost(db, membership, added);
}
