import { EVERYBODY } from '../../src/core/protocol.ts';
import { Refused } from '../calls.ts';
import type { Database } from '../database.ts';
import { parseValue } from '../params.ts';
import { introduceFormer } from './introductions.ts';
import { activeMembers, type MemberRow } from './item.ts';
import { isHiddenAs } from './viewer.ts';

/** What comes from a form, as the form lets it through. Anything else is refused. */

/** So many entries are carried out as a whole: nobody else is answered meanwhile. */
const MOST_AT_ONCE = 50;

export function refuseTooMany(entries: readonly unknown[], most = MOST_AT_ONCE): void {
  if (entries.length > most) throw new Refused();
}

/** A name or a title: without one there is nothing to call the record by. */
export function readTitle(value: unknown, longest: number): string {
  const title = readText(value, longest).trim();
  if (title === '') throw new Refused();
  return title;
}

/** Line breaks have room of their own, as in the field: there may be as many of them as of other characters. */
export function readText(value: unknown, longest: number): string {
  const text = value === null || value === undefined ? '' : String(value);
  if (text.length > 3 * longest) throw new Refused();
  const breaks = text.match(/\r\n?|\n/g)?.length ?? 0;
  if (text.length - breaks > longest || breaks > longest) throw new Refused();
  return text;
}

/** One of some numbers that have a meaning. */
export function readChoice<T extends number>(value: unknown, choices: readonly T[]): T {
  const choice = choices.find((known) => known === Number(value));
  if (choice === undefined) throw new Refused();
  return choice;
}

export function readNumber(value: unknown): number {
  const number = typeof value === 'string' && value.trim() === '' ? Number.NaN : Number(value ?? Number.NaN);
  if (!Number.isFinite(number) || Math.abs(number) > 1e12) throw new Refused();
  return number;
}

/** So many people or items fit into a request. */
export const MOST_CODES = 1000;

/** Each code once. */
export function readCodes(list: unknown): number[] {
  const codes = [...new Set((Array.isArray(list) ? list : []).map((code) => readNumber(code)))];
  refuseTooMany(codes, MOST_CODES);
  return codes;
}

/** A value that comes as JSON or, within a list that came as JSON, as it is. */
export function readJson(value: unknown): unknown {
  if (typeof value !== 'string') return value;
  try {
    return parseValue(value);
  } catch {
    return undefined;
  }
}

/**
 * The names of what the user has changed in a form, as it says itself. Without them everything counts as changed: the
 * form is new, or its client old.
 */
export function readChangedFields({ changedFields }: { changedFields?: unknown }): unknown[] | undefined {
  const names = readJson(changedFields);
  return Array.isArray(names) ? names : undefined;
}

/** In place of what the user hasn't changed stands what is stored: another device may have changed it meanwhile. */
export function withStored<Form extends { changedFields?: unknown }>(form: Form, stored: Partial<Form>): Form {
  const changed = readChangedFields(form);
  const kept = changed ? Object.entries(stored).filter(([name]) => !changed.includes(name)) : [];
  return { ...form, ...Object.fromEntries(kept) };
}

/** Whether a form says anything new: it may have been sent twice. */
export function isChanged<Row extends object>(row: Row, values: Partial<Row>): boolean {
  return Object.entries(values).some(([name, value]) => row[name as keyof Row] !== value);
}

export interface Position {
  lat: number;
  lng: number;
}

export function readPosition(value: unknown): Position {
  const { lat, lng } = (value ?? {}) as Record<string, unknown>;
  const position = { lat: readNumber(lat), lng: readNumber(lng) };
  if (Math.abs(position.lat) > 90 || Math.abs(position.lng) > 180) throw new Refused();
  return position;
}

export function readFlag(value: unknown): 0 | 1 {
  return value === true || value === 'true' || Number(value) === 1 ? 1 : 0;
}

/**
 * Who shares an entry: whoever has ever had to do with the item, since balances outlast a membership, and those who
 * have shared the entry before. Without a list it's those whom `others` answers. Who has left is introduced to those who
 * came later: they read his name in the entry.
 */
export function readSharers(
  db: Database,
  itemCode: number,
  value: unknown,
  before: readonly number[],
  others: () => number[],
): number[] {
  if (!Array.isArray(value) || value.length === 0) return others();
  const members = db.all<MemberRow>('SELECT * FROM members WHERE itemCode = ?', itemCode);
  const codes = readCodes(value);
  if (codes.includes(EVERYBODY)) return activeMembers(db, itemCode);
  const sharers = codes.map((code) => members.find((member) => isHiddenAs(member, code))?.userCode ?? code);
  const allowed = new Set([...before, ...members.map(({ userCode }) => userCode)]);
  if (!sharers.every((code) => allowed.has(code))) throw new Refused();
  introduceFormer(db, members, sharers);
  return [...new Set(sharers)];
}
