import { Refused } from '../calls.ts';
import type { Database } from '../database.ts';
import { isPictureName, type Pictures } from '../pictures.ts';
import { readJson } from './input.ts';

/** The uploads that a request may attach, by the names that they were given. */
export type KeptPictures = ReadonlySet<string>;

/** The column by which an entry's receipts are found, and its code there. */
export interface ReceiptKey {
  name: 'costsCode' | 'costsIntervalCode';
  value: number;
}

interface PictureChange {
  picCode?: unknown;
  reference?: unknown;
  status?: unknown;
}

type PictureForm = { pics?: unknown };

const PICTURES = 5;

/**
 * Moves the new pictures of entries to where they stay: to be done before the entries are saved. Each is work, so one that
 * is named often counts once.
 */
export async function keepPictures(
  pictures: Pick<Pictures, 'keepTemporary'>,
  forms: readonly PictureForm[],
): Promise<KeptPictures> {
  const added = forms.flatMap(picturesOf).filter(({ status }) => status === 'new');
  const kept = new Set<string>();
  for (const name of new Set(added.map(({ reference }) => String(reference)))) {
    if (await pictures.keepTemporary('cost', name)) kept.add(name);
  }
  return kept;
}

function picturesOf({ pics }: PictureForm): PictureChange[] {
  const changes = readJson(pics);
  return Array.isArray(changes) ? changes.filter((change) => typeof change === 'object' && change) : [];
}

/** Whether an upload was kept for too long before its entry came. */
export function lacksPicture(form: PictureForm, kept: KeptPictures): boolean {
  return picturesOf(form).some(({ reference, status }) => status === 'new' && !kept.has(String(reference)));
}

export function changesPictures(
  db: Database,
  { name, value }: ReceiptKey,
  form: PictureForm,
  kept: KeptPictures,
): boolean {
  const sql = `SELECT picCode, reference FROM costPictures WHERE ${name} = ?`;
  const stored = db.all<{ picCode: number; reference: string }>(sql, value);
  return picturesOf(form).some(({ picCode, reference, status }) => {
    if (status === 'deleted') return stored.some((picture) => picture.picCode === Number(picCode));
    return kept.has(String(reference)) && !stored.some((picture) => picture.reference === reference);
  });
}

/** A picture that is gone doesn't keep its entry from being saved. */
export function savePictures(db: Database, { name, value }: ReceiptKey, form: PictureForm, kept: KeptPictures): void {
  for (const { picCode, reference, status } of picturesOf(form)) {
    if (status === 'deleted') {
      db.run(`DELETE FROM costPictures WHERE picCode = ? AND ${name} = ?`, Number(picCode) || 0, value);
    } else if (status === 'new') {
      const picture = String(reference);
      if (!isPictureName(picture)) throw new Refused();
      const isThere = db.get(`SELECT 1 FROM costPictures WHERE reference = ? AND ${name} = ?`, picture, value);
      if (kept.has(picture) && !isThere) db.insert('costPictures', { [name]: value, reference: picture });
    }
  }
  const { count } = db.get<{ count: number }>(`SELECT count(*) AS count FROM costPictures WHERE ${name} = ?`, value)!;
  if (count > PICTURES) throw new Refused();
}
