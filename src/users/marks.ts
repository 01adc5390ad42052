import type { Params } from '../net/request.ts';
import type { PersonRecord } from './person-list.ts';

export type MarkedRow = Pick<PersonRecord['data'], 'name'> &
  Partial<Pick<PersonRecord['data'], 'userCode' | 'userGroupCode' | 'itemCode' | 'image' | 'isNonAppUser'>>;

type Kind = 'userCode' | 'itemCode' | 'userGroupCode';

/** Rows by their codes. As in every object, numbers come first and in order. */
export type Selection = Record<Kind, Record<string, MarkedRow>>;

/** The typed address stands among the people under this code. */
export const TYPED = 'email';

/** Who and what is marked in a chooser, whatever its lists show at the moment. */
export class Marks {
  readonly selection: Selection = { userCode: {}, itemCode: {}, userGroupCode: {} };
  /** All of them in the order of marking. */
  readonly rows = new Map<string, MarkedRow>();

  add(row: MarkedRow): void {
    const { kind, code, key } = identify(row);
    if (this.rows.has(key)) return;
    this.rows.set(key, row);
    this.selection[kind][code] = row;
  }

  remove(row: MarkedRow): void {
    const { kind, code, key } = identify(row);
    this.rows.delete(key);
    delete this.selection[kind][code];
  }

  has(row: MarkedRow): boolean {
    return this.rows.has(identify(row).key);
  }

  /** What the service is told: people are added by what is known of them, and removed by their codes. */
  getParams(isAdding: boolean): Params {
    const { userCode, userGroupCode, itemCode } = this.selection;
    const lists = {
      users: isAdding ? Object.values(userCode).map(describeNewPerson) : Object.keys(userCode),
      groups: Object.keys(userGroupCode),
      items: Object.keys(itemCode),
    };
    const params: Params = {};
    for (const [name, list] of Object.entries(lists)) if (list.length > 0) params[name] = JSON.stringify(list);
    return params;
  }
}

function identify(row: MarkedRow): { kind: Kind; code: string; key: string } {
  const kind = row.itemCode ? 'itemCode' : row.userGroupCode ? 'userGroupCode' : 'userCode';
  const code = String(row[kind]);
  return { kind, code, key: `${kind} ${code}` };
}

/** Whoever has no account yet is invited by his address. */
function describeNewPerson({ userCode, name, isNonAppUser }: MarkedRow): object {
  if (userCode === TYPED) return { name: name.split('@')[0], id: name };
  return isNonAppUser ? { name, id: userCode } : { userCode };
}
