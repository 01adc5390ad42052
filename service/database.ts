import BetterSqlite from 'better-sqlite3';
import { schema } from './schema.ts';

export type Value = string | number | null;

/** The one database file. What a call has written is on the disk when the call returns. */
export class Database {
  private readonly file: BetterSqlite.Database;
  private readonly statements = new Map<string, BetterSqlite.Statement>();
  /** What was worked out from an item's records: it holds until they change, and never outlasts a change that is undone. */
  readonly results = new Map<number, unknown>();
  /** The tick of the change that is being made. */
  private tick?: number;

  constructor(path: string) {
    this.file = openFile(path);
    this.file.pragma('synchronous = FULL');
    this.file.pragma('foreign_keys = ON');
    this.file.pragma('secure_delete = ON');
    this.migrate();
  }

  get<Row>(sql: string, ...values: Value[]): Row | undefined {
    return this.prepare(sql).get(...values) as Row | undefined;
  }

  all<Row>(sql: string, ...values: Value[]): Row[] {
    return this.prepare(sql).all(...values) as Row[];
  }

  /** Answers the number of rows that it has changed. */
  run(sql: string, ...values: Value[]): number {
    return this.prepare(sql).run(...values).changes;
  }

  /** Adds a row and answers its code. */
  insert(table: string, row: Record<string, Value>): number {
    const names = Object.keys(row);
    const sql = `INSERT INTO ${table} (${names.join(', ')}) VALUES (${names.map(() => '?').join(', ')})`;
    return Number(this.prepare(sql).run(...Object.values(row)).lastInsertRowid);
  }

  /**
   * Writes a record anew as a whole, so that no field is forgotten. `key` is its code, as in `{ noteCode }`. Names of
   * columns are the service's own, as with `insert`, never those of a request.
   */
  update(table: string, key: Record<string, number>, row: Record<string, Value>): void {
    const [values, where] = [row, key].map((columns) => Object.keys(columns).map((name) => `${name} = ?`));
    const sql = `UPDATE ${table} SET ${values!.join(', ')} WHERE ${where!.join(' AND ')}`;
    this.run(sql, ...Object.values(row), ...Object.values(key));
  }

  /**
   * Changes something that clients know about: all of it or, when `write` throws, nothing. `write` gets the tick of
   * this change and stores it as `rev` in every row that clients have to hear of. Changes within a change share it.
   */
  change<Result>(write: (rev: number) => Result): Result {
    const outer = this.tick;
    try {
      return this.transaction(() => {
        this.tick ??= this.nextTick();
        return write(this.tick);
      });
    } finally {
      this.tick = outer;
    }
  }

  /** Writes what is the service's own business: all of it or nothing, without telling any client. */
  transaction<Result>(write: () => Result): Result {
    try {
      return this.file.transaction(write).immediate();
    } catch (error) {
      this.results.clear();
      throw error;
    }
  }

  /** The tick of the last change: what a client knows when it has everything. */
  get revision(): number {
    return this.get<{ tick: number }>('SELECT tick FROM clock')!.tick;
  }

  close(): void {
    this.file.close();
  }

  /** Ticks are whole seconds, as clients show them as a time, yet no two changes have the same one. */
  private nextTick(): number {
    const sql = 'UPDATE clock SET tick = max(tick + 1, ?) RETURNING tick';
    return this.get<{ tick: number }>(sql, seconds())!.tick;
  }

  private prepare(sql: string): BetterSqlite.Statement {
    let statement = this.statements.get(sql);
    if (!statement) {
      statement = this.file.prepare(sql);
      this.statements.set(sql, statement);
    }
    return statement;
  }

  private migrate(): void {
    const version = this.file.pragma('user_version', { simple: true }) as number;
    if (version > schema.length)
      throw new Error('the database was written by a newer Korvalta: update this one, or put back a copy of the data.');
    for (const [index, step] of schema.entries()) {
      if (index < version) continue;
      this.transaction(() => {
        this.file.exec(step);
        this.file.pragma(`user_version = ${index + 1}`);
      });
    }
  }
}

/** The error of SQLite doesn't say which file. */
function openFile(path: string): BetterSqlite.Database {
  try {
    const file = new BetterSqlite(path);
    file.pragma('journal_mode = WAL');
    return file;
  } catch (cause) {
    throw new Error(`${(cause as Error).message}: ${path}. Put back a copy of the data.`, { cause });
  }
}

/** Seconds */
export const HOUR = 60 * 60;
export const DAY = 24 * HOUR;

/** The time as the database keeps it. */
export function seconds(): number {
  return Math.floor(Date.now() / 1000);
}
