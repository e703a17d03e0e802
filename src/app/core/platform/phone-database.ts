import type { CapacitorSQLitePlugin } from '@capacitor-community/sqlite';
import { CapacitorSQLite } from '@capacitor-community/sqlite';
import type { PreferencesPlugin } from '@capacitor/preferences';
import { Preferences } from '@capacitor/preferences';

const database = 'quorvin_c';

/** Description of the database and its table, from which the plugin creates them. */
const description = {
  database,
  encrypted: false,
  version: 2,
  mode: 'full',
  tables: [
    {
      name: 'data',
      schema: [
        { column: 'hold', value: 'TEXT NOT NULL UNIQUE' },
        { column: 'value', value: 'TEXT NOT NULL' },
      ],
      values: [],
    },
  ],
};

/** Phone preference that is "1" once the database has been made. */
const SETUP_KEY = 'DB_SETUP_KEY';

const CONNECTED = `CreateConnection: Connection ${database} already exists`;
const NOT_CONNECTED = `Open: No available connection for database ${database}`;

/** Milliseconds that a phone may take to open its database. After that, start-up stops and tells the user. */
const OPEN_LIMIT = 10_000;

export type Bridge = Pick<
  CapacitorSQLitePlugin,
  | 'isDBOpen'
  | 'createConnection'
  | 'open'
  | 'importFromJson'
  | 'executeSet'
  | 'query'
  | 'deleteDatabase'
  | 'closeConnection'
>;

export const phoneDatabase = () => new PhoneDatabase(CapacitorSQLite, Preferences);

/** The phone's database: one table of keys and texts. Calls before it is open wait for that, or fail with it. */
export class PhoneDatabase {
  private opened = latch();

  constructor(
    private readonly bridge: Bridge,
    private readonly preferences: Pick<PreferencesPlugin, 'get' | 'set' | 'remove'>,
  ) {}

  async open(): Promise<void> {
    const { opened } = this;
    const limit = setTimeout(
      () => opened.fail(new Error('The database did not open in time')),
      OPEN_LIMIT,
    );
    this.connect().then(opened.done, opened.fail);
    try {
      await opened.promise;
    } finally {
      clearTimeout(limit);
    }
  }

  async isOpen(): Promise<boolean> {
    return !!(await this.bridge.isDBOpen({ database })).result;
  }

  async get(key: string): Promise<string | null> {
    await this.opened.promise;
    const statement = 'SELECT value FROM data WHERE hold = ?';
    const { values = [] } = await this.bridge.query({ database, statement, values: [key] });
    // iOS puts a row with the names of the columns before the others
    const row = (values as { value?: string }[]).find((row) => 'value' in row);
    return row?.value || null;
  }

  set(key: string, text: string): Promise<void> {
    return this.run(
      'INSERT INTO data (hold, value) VALUES (?, ?)\n' +
        'ON CONFLICT(hold) DO UPDATE SET value = excluded.value',
      [[key, text]],
    );
  }

  async remove(keys: string[]): Promise<void> {
    const rows = keys.map((key) => [key]);
    if (rows.length) await this.run('DELETE FROM data WHERE hold = ?', rows);
  }

  async keys(): Promise<string[]> {
    await this.opened.promise;
    const statement = 'SELECT hold FROM data';
    const { values = [] } = await this.bridge.query({ database, statement, values: [] });
    return (values as { hold?: string }[]).flatMap(({ hold }) => hold ?? []);
  }

  async clear(): Promise<void> {
    this.opened = latch();
    try {
      // first, so that an app that ends half-way makes its table again
      await this.preferences.remove({ key: SETUP_KEY });
      await this.bridge.deleteDatabase({ database });
      await this.bridge.closeConnection({ database });
    } finally {
      await this.open();
    }
  }

  /** Runs the statement for each row of values, in one transaction. */
  private async run(statement: string, rows: string[][]): Promise<void> {
    await this.opened.promise;
    await this.bridge.executeSet({ database, set: rows.map((values) => ({ statement, values })) });
  }

  private async connect(): Promise<void> {
    try {
      const { value } = await this.preferences.get({ key: SETUP_KEY });
      if (!value) {
        await this.bridge.importFromJson({ jsonstring: JSON.stringify(description) });
        await this.preferences.set({ key: SETUP_KEY, value: '1' });
      }
      await this.openConnection();
    } catch (error) {
      console.error('Error: ' + messageOf(error));
      if (messageOf(error) !== NOT_CONNECTED) throw error;
      await this.openConnection();
    }
    if (!(await this.isOpen())) throw new Error('The database is not open');
  }

  private async openConnection(): Promise<void> {
    const { version, encrypted } = description;
    try {
      await this.bridge.createConnection({ database, version, encrypted });
    } catch (error) {
      // the page was loaded again while the app went on running
      if (messageOf(error) !== CONNECTED) throw error;
    }
    await this.bridge.open({ database });
  }
}

const messageOf = (error: unknown) => (error as Error).message;

function latch() {
  let done!: () => void;
  let fail!: (error: unknown) => void;
  const promise = new Promise<void>((resolve, reject) => ([done, fail] = [resolve, reject]));
  return { promise, done, fail };
}
