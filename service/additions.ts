import { createHash } from 'node:crypto';
import { Refused } from './calls.ts';
import { type Database, seconds } from './database.ts';
import { readChangedFields } from './items/input.ts';

/** What a client has added or changed under an id of its own. */
export interface Addition {
  /** Of the records. */
  codes: number[];
  /** What the form of each record said when it came last. Of older additions that isn't known. */
  said: Said[];
}

/** Digests of a form's fields, by their names: they tell what differs, and long texts take no more room than short ones. */
type Said = Record<string, string>;

/** A form as a client sends it. Its `changedFields` may name what its user has changed. */
type Form = object;

/** A form has a dozen fields. */
const LONGEST = 1000;

/** What came under this id before: the client asks again, having had no answer. */
export function findAddition(db: Database, userCode: number, insertId: string | undefined): Addition | undefined {
  if (insertId === undefined) return undefined;
  const sql = 'SELECT codes, said FROM additions WHERE userCode = ? AND insertId = ?';
  const found = db.get<{ codes: string; said: string }>(sql, userCode, insertId.slice(0, 100));
  return found && { codes: JSON.parse(found.codes), said: JSON.parse(found.said) };
}

export function rememberAddition(
  db: Database,
  userCode: number,
  insertId: string | undefined,
  codes: readonly number[],
  forms: readonly Form[] = [],
  itemCode: number | null = null,
): void {
  if (insertId === undefined) return;
  const said = JSON.stringify(forms.map(digest));
  const id = insertId.slice(0, 100);
  const sql = `REPLACE INTO additions (userCode, insertId, codes, createTime, said, itemCode)
    VALUES (?, ?, ?, ?, ?, ?)`;
  db.run(sql, userCode, id, JSON.stringify(codes), seconds(), said, itemCode);
}

/** The names of what a form says otherwise than when it came before; nothing when that isn't known. */
export function listNews(form: Form, before: Said | undefined): string[] | undefined {
  if (!before) return undefined;
  const said = digest(form);
  return Object.keys({ ...before, ...said }).filter((name) => before[name] !== said[name]);
}

/** The form with only its news as changed: another device may have changed meanwhile what was carried out before. */
export function withNews<Sent extends Form>(form: Sent, news: readonly string[] | undefined): Sent {
  if (!news) return form;
  const changed = readChangedFields(form);
  return { ...form, changedFields: changed ? changed.filter((name) => news.includes(String(name))) : news };
}

function digest(form: Form): Said {
  const fields = Object.entries(form).filter(([name, value]) => name !== 'changedFields' && (value ?? null) !== null);
  const said = Object.fromEntries(fields.map(([name, value]) => [name, digestValue(value)]));
  if (JSON.stringify(said).length > LONGEST) throw new Refused();
  return said;
}

/** The same value comes as text or, in a list, as it is. */
function digestValue(value: unknown): string {
  const text = typeof value === 'string' ? value : JSON.stringify(value);
  return createHash('sha256').update(text).digest('base64url').slice(0, 8);
}

/**
 * Carries out a form once, and answers its record's code. When it comes again under the same id, the first answer was
 * lost: `save` gets the code from then, and only if the form says something otherwise now. Nothing else counts as changed.
 * A record that `find` doesn't find was deleted meanwhile: the form is saved as if it hadn't come before.
 */
export function saveOnce<Sent extends Form>(
  db: Database,
  userCode: number,
  insertId: string | undefined,
  form: Sent,
  find: (code: number) => unknown,
  save: (form: Sent, known?: number) => number,
): number {
  return db.change(() => {
    const { codes: [first] = [], said = [] } = findAddition(db, userCode, insertId) ?? {};
    const known = first !== undefined && find(first) ? first : undefined;
    const news = known === undefined ? undefined : listNews(form, said[0]);
    const isDone = known !== undefined && news?.length === 0;
    const code = isDone ? known : save(withNews(form, news), known);
    rememberAddition(db, userCode, insertId, [code], [form]);
    return code;
  });
}

/** The same for what can't be changed: a message. */
export function addOnce(db: Database, userCode: number, insertId: string | undefined, add: () => number): number {
  const find = (): boolean => true;
  return saveOnce(db, userCode, insertId, {}, find, (_, known) => known ?? add());
}
