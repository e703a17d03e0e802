/** The store: every record as JSON in SQLite, in a folder or in memory. */
import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { DatabaseSync, type SQLInputValue, type StatementSync } from 'node:sqlite';

export interface Row {
  id: number;
}

/**
 * What a table is for:
 * - `company`: the company's records; a write means that somebody has worked with them
 * - `traffic`: what comes and goes beside them: mails sent, codes, failed attempts
 * - `session`: who is signed in; stays when the company goes back to its seed
 */
type Purpose = 'company' | 'traffic' | 'session';

export interface Table<T extends Row> {
  name: string;
  purpose: Purpose;
  firstId: number;
  /** Fields by which rows are often looked up. */
  indexes: string[];
  row?: T; // only for the type
}

const tables: Table<Row>[] = [];

/** Declares a table; each domain does so at the top of its file. */
export function table<T extends Row>(
  name: string,
  options: { purpose?: Purpose; firstId?: number; indexes?: (keyof T & string)[] } = {},
): Table<T> {
  const { purpose = 'company', firstId = 1, indexes = [] } = options;
  const made = { name, purpose, firstId, indexes };
  tables.push(made);
  return made;
}

/** A result that is slow to compute from whole tables: see `Store.view`. */
export interface View<T> {
  from: Table<Row>[];
  compute(store: Store): T;
}

export class Store {
  readonly #db: DatabaseSync;
  readonly #statements = new Map<string, StatementSync>();
  readonly #views = new Map<View<unknown>, unknown>();

  constructor(folder?: string) {
    if (folder) mkdirSync(folder, { recursive: true });
    this.#db = new DatabaseSync(folder ? join(folder, 'company.db') : ':memory:');
    this.#db.exec('PRAGMA journal_mode = WAL; PRAGMA synchronous = NORMAL');
    this.#db.exec('CREATE TABLE IF NOT EXISTS contents (path TEXT PRIMARY KEY, bytes BLOB)');
    for (const { name, firstId, indexes } of tables) {
      // an id is never given twice, so that a late request can't meet another record
      this.#db.exec(`CREATE TABLE IF NOT EXISTS ${name}
        (id INTEGER PRIMARY KEY AUTOINCREMENT, data TEXT NOT NULL)`);
      for (const member of indexes) {
        this.#db.exec(
          `CREATE INDEX IF NOT EXISTS ${name}_by_${member} ON ${name} (data ->> '${member}')`,
        );
      }
      this.#run(
        `INSERT INTO sqlite_sequence SELECT ?1, ?2
         WHERE NOT EXISTS (SELECT 1 FROM sqlite_sequence WHERE name = ?1)`,
        [name, firstId - 1],
      );
    }
  }

  get<T extends Row>(table: Table<T>, id: number): T | undefined {
    return this.#rows(table, 'WHERE id = ?', [id])[0];
  }

  /** Lists all rows, or those with these values, in the order of their ids. */
  list<T extends Row>(table: Table<T>, match: Partial<Omit<T, 'id'>> = {}): T[] {
    const members = Object.entries(match);
    const where = members.map(([name]) => `data ->> '${name}' IS ?`).join(' AND ');
    return this.#rows(
      table,
      `${where && `WHERE ${where}`} ORDER BY id`,
      members.map(([, value]) => (typeof value === 'boolean' ? Number(value) : value)),
    );
  }

  find<T extends Row>(table: Table<T>, match: Partial<Omit<T, 'id'>>): T | undefined {
    return this.list(table, match)[0];
  }

  /**
   * Returns a view's result, which is computed once, and again after one of its tables has changed. All callers share
   * it, so don't change it.
   */
  view<T>(view: View<T>): T {
    if (!this.#views.has(view)) this.#views.set(view, view.compute(this));
    return this.#views.get(view) as T;
  }

  /** Adds a row with the next id of its table, unless it has one. */
  add<T extends Row>(table: Table<T>, row: Omit<T, 'id'> & { id?: number }): T {
    const { id, ...data } = row;
    this.#note(table);
    const { lastInsertRowid } = this.#run(`INSERT INTO ${table.name} (id, data) VALUES (?, ?)`, [
      id ?? null,
      JSON.stringify(data),
    ]);
    return { ...data, id: Number(lastInsertRowid) } as unknown as T;
  }

  /** Returns a row to which another one refers. Throws if it is missing, as the store is broken then. */
  need<T extends Row>(table: Table<T>, id: number): T {
    const row = this.get(table, id);
    if (!row) throw new Error(`No row ${id} in ${table.name}`);
    return row;
  }

  /** Changes the given fields of a row, and returns the whole row. `undefined` changes nothing. */
  change<T extends Row>(table: Table<T>, id: number, members: Partial<Omit<T, 'id'>>): T {
    const given = Object.entries(members).filter(([, value]) => value !== undefined);
    const row = { ...this.need(table, id), ...Object.fromEntries(given) };
    const { id: _, ...data } = row;
    this.#note(table);
    this.#run(`UPDATE ${table.name} SET data = ? WHERE id = ?`, [JSON.stringify(data), id]);
    return row;
  }

  remove<T extends Row>(table: Table<T>, id: number): void {
    this.#note(table);
    this.#run(`DELETE FROM ${table.name} WHERE id = ?`, [id]);
  }

  /** Reads the content of a file by its path. */
  contents(path: string): Uint8Array<ArrayBuffer> | undefined {
    const found = this.#prepare('SELECT bytes FROM contents WHERE path = ?').get(path);
    return found?.bytes as Uint8Array<ArrayBuffer> | undefined;
  }

  setContents(path: string, bytes: Uint8Array): void {
    this.#run('INSERT OR REPLACE INTO contents VALUES (?, ?)', [path, bytes]);
  }

  removeContents(path: string): void {
    this.#run('DELETE FROM contents WHERE path = ?', [path]);
  }

  /** Runs a function in a transaction: when it throws, all its changes are undone. A nested one is undone alone. */
  transaction<R>(work: () => R): R {
    const [begin, commit, rollback] = this.#db.isTransaction
      ? ['SAVEPOINT step', 'RELEASE step', 'ROLLBACK TO step; RELEASE step']
      : ['BEGIN IMMEDIATE', 'COMMIT', 'ROLLBACK'];
    this.#db.exec(begin);
    try {
      const result = work();
      this.#db.exec(commit);
      return result;
    } catch (error) {
      if (this.#db.isTransaction) this.#db.exec(rollback);
      this.#views.clear();
      throw error;
    }
  }

  /** Whether somebody has changed the company's records since it was created. */
  get changed(): boolean {
    return this.#prepare('PRAGMA user_version').get()?.user_version === 1;
  }

  /** Creates the company again from its seed; users stay signed in. */
  renew(seed: () => void): void {
    this.transaction(() => {
      this.#views.clear();
      this.#db.exec('DELETE FROM contents');
      for (const { name, purpose, firstId } of tables) {
        if (purpose === 'session') continue;
        this.#db.exec(`DELETE FROM ${name}`);
        this.#run('UPDATE sqlite_sequence SET seq = ? WHERE name = ?', [firstId - 1, name]);
      }
      seed();
      this.#db.exec('PRAGMA user_version = 0');
    });
  }

  close(): void {
    this.#db.close();
  }

  #note(table: Table<Row>): void {
    if (table.purpose === 'company') this.#prepare('PRAGMA user_version = 1').run();
    for (const view of this.#views.keys()) if (view.from.includes(table)) this.#views.delete(view);
  }

  #rows<T extends Row>(table: Table<T>, rest: string, values: unknown[]): T[] {
    return this.#prepare(`SELECT id, data FROM ${table.name} ${rest}`)
      .all(...(values as SQLInputValue[]))
      .map(({ id, data }) => ({ id, ...JSON.parse(data as string) }));
  }

  #run(sql: string, values: SQLInputValue[]) {
    return this.#prepare(sql).run(...values);
  }

  #prepare(sql: string): StatementSync {
    let statement = this.#statements.get(sql);
    if (!statement) this.#statements.set(sql, (statement = this.#db.prepare(sql)));
    return statement;
  }
}
