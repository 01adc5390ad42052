/*
 * Turns what a form sends into the fields of a cost that can be stored. For a change,
 * withUnchanged first fills in what the user left alone, then readCost checks the result and
 * refuses what can't be a cost. readCost takes the former cost too, for the time and the sharers
 * that the form may not tell.
 */
import { MOST_LETTERS } from '../../src/core/text-lengths.ts';
import { COST_FIELDS, PAY_OFF, withKind } from '../../src/model/cost.ts';
import { GROUP_EXPENSE } from '../../src/model/cost-split.ts';
import { Refused } from '../calls.ts';
import type { Database } from '../database.ts';
import { type LocalClock, readLocalTime } from '../local-times.ts';
import {
  readChangedFields,
  readChoice,
  readFlag,
  readJson,
  readNumber,
  readSharers,
  readText,
  withStored,
} from './input.ts';
import { activeMembers, type Membership } from './item.ts';
import type { CostRow, RecurringCostRow, SingleCostRow } from './lists.ts';

/** A cost as the form sends it, or as a client has kept it while it had no connection. */
export type CostForm = Record<string, unknown>;

/** In place of what the user hasn't changed stands what is stored. */
export function withUnchanged(form: CostForm, former: SingleCostRow | RecurringCostRow): CostForm {
  const changed = readChangedFields(form);
  // A form that doesn't tell which fields have changed is taken as it is, with nothing stored put
  // into it.
  if (!changed) return form;
  const changedFields = withKind(changed);
  const stored = Object.fromEntries(COST_FIELDS.map((name) => [name, (former as RecurringCostRow)[name]]));
  // Without a time the entry keeps its own.
  return withStored<CostForm>({ ...form, changedFields }, { ...stored, valuta: undefined });
}

export type CostFields = Pick<CostRow, Exclude<(typeof COST_FIELDS)[number], 'interval'>>;

export function readCost(
  db: Database,
  { item, member }: Membership,
  form: CostForm,
  clock: LocalClock,
  former?: CostRow,
): CostFields {
  const valuta = form.valuta === undefined ? former?.valuta : readLocalTime(form.valuta, clock);
  const value = readNumber(form.value);
  const costType = readChoice(form.costType, [GROUP_EXPENSE, PAY_OFF]);
  const before = former ? (JSON.parse(former.split) as number[]) : [];
  // A function, so the members are not looked up unless readSharers asks. A former cost falls back
  // on its own sharers, not on those who are active now.
  const others = (): number[] => (before.length > 0 ? before : activeMembers(db, item.itemCode));
  const split = readSharers(db, item.itemCode, readJson(form.split), before, others);
  // A new cost has no former time to fall back on, so it must bring one.
  if (valuta === undefined || value === 0) throw new Refused();
  // A payment goes to exactly one other member: when 7 pays, [8] passes, while [7], [8, 9] and []
  // are refused.
  if (costType === PAY_OFF && (split.length !== 1 || split[0] === member.userCode)) throw new Refused();
  const isShared = costType === GROUP_EXPENSE;
  return {
    costType,
    split: JSON.stringify(split),
    value,
    valuta,
    info: readText(form.info, MOST_LETTERS.recordInfo),
    savings: isShared ? readFlag(form.savings) : 0,
    movements: isShared ? readFlag(form.movements) : 0,
    bookings: isShared ? readFlag(form.bookings) : 0,
  };
}
