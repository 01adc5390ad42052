import { createHash } from 'node:crypto';
import { Refused, type UserCall } from './calls.ts';
import { type Database, seconds } from './database.ts';
import { readChangedFields } from './items/input.ts';

/** What a client has added or changed under an id of its own. */
export interface Addition {
  /** Of the records. */
  codes: number[];
  /** What the form of each record said when it came last. Of older additions that isn't known. */
  said: Said[];
  /** In which it came last. */
  requestId: string | null;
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
  const sql = 'SELECT codes, said, requestId FROM additions WHERE userCode = ? AND insertId = ?';
  const found = db.get<{ codes: string; said: string; requestId: string | null }>(
    sql,
    userCode,
    insertId.slice(0, 100),
  );
  return found && { ...found, codes: JSON.parse(found.codes), said: JSON.parse(found.said) };
}

/** What else is remembered: a cost's item, whose clients hear that it has arrived. */
interface Details {
  forms?: readonly Form[];
  itemCode?: number;
  requestId?: string;
}

export function rememberAddition(
  db: Database,
  userCode: number,
  insertId: string | undefined,
  codes: readonly number[],
  { forms = [], itemCode, requestId }: Details = {},
): void {
  if (insertId === undefined) return;
  const said = JSON.stringify(forms.map(digest));
  const id = insertId.slice(0, 100);
  const sql = `REPLACE INTO additions (userCode, insertId, codes, createTime, said, itemCode, requestId)
    VALUES (?, ?, ?, ?, ?, ?, ?)`;
  db.run(sql, userCode, id, JSON.stringify(codes), seconds(), said, itemCode ?? null, requestId ?? null);
}

/** The client numbers its requests. One that a browser repeats by itself, since its connection broke, has the same id. */
export function readRequestId({ params }: Pick<UserCall, 'params'>): string | undefined {
  return params.value('rID')?.slice(0, 100);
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
 * A record that `find` doesn't find was deleted meanwhile: when its user sends the form again, it is saved as if it hadn't
 * come before.
 */
export function saveOnce<Sent extends Form>(
  call: UserCall,
  insertId: string | undefined,
  form: Sent,
  find: (code: number) => unknown,
  save: (form: Sent, known?: number) => number,
): number {
  const { user, service } = call;
  const { db } = service;
  const requestId = readRequestId(call);
  return db.change(() => {
    const before = findAddition(db, user.userCode, insertId);
    const [first] = before?.codes ?? [];
    const known = first !== undefined && (before?.requestId === requestId || find(first)) ? first : undefined;
    const news = known === undefined ? undefined : listNews(form, before?.said[0]);
    const isDone = known !== undefined && news?.length === 0;
    const code = isDone ? known : save(withNews(form, news), known);
    rememberAddition(db, user.userCode, insertId, [code], { forms: [form], requestId });
    return code;
  });
}

/** The same for what can't be changed, and doesn't come back: a message. */
export function addOnce(db: Database, userCode: number, insertId: string | undefined, add: () => number): number {
  return db.change(() => {
    const code = findAddition(db, userCode, insertId)?.codes[0] ?? add();
    rememberAddition(db, userCode, insertId, [code]);
    return code;
  });
}
