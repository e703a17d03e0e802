/*
 * Tests the phone's database against a simulated plugin that runs real SQL in memory. Each call of
 * `phone` makes one device, whose file, connection and preferences live in its closure; `start`
 * puts a new PhoneDatabase on top of them, as a reloaded page would. The tests replace single
 * bridge calls to provoke failures.
 */
import { Bridge, PhoneDatabase } from './phone-database';

interface Sqlite {
  exec(sql: string): void;
  prepare(sql: string): { run(...values: unknown[]): void; all(...values: unknown[]): unknown[] };
  close(): void;
}

const { DatabaseSync } = (
  globalThis as unknown as {
    process: { getBuiltinModule(name: string): { DatabaseSync: new (path: string) => Sqlite } };
  }
).process.getBuiltinModule('node:sqlite');

/**
 * Has to equal the name in phone-database.ts, since the error messages below contain it.
 */
const name = 'quorvin_c';

/** Simulates the phone's side: a real SQLite with the calls and the failures of the plugin. */
function phone({ ios = false } = {}) {
  const preferences = new Map<string, string>();
  const calls: string[] = [];
  let file: Sqlite | undefined;
  let connected = false;
  let isOpen = false;
  // Fails before `open`, so a PhoneDatabase that didn't wait for its opening would be noticed.
  const table = () => {
    if (!isOpen) throw new Error('not opened');
    return (file ??= new DatabaseSync(':memory:'));
  };

  const bridge = {
    async importFromJson({ jsonstring = '' }) {
      calls.push('import');
      const { tables } = JSON.parse(jsonstring);
      file ??= new DatabaseSync(':memory:');
      for (const { name, schema } of tables) {
        // The template joins the columns with commas: "hold TEXT NOT NULL UNIQUE,value TEXT NOT
        // NULL".
        const columns = schema.map((c: Record<string, string>) => `${c['column']} ${c['value']}`);
        file.exec(`CREATE TABLE IF NOT EXISTS ${name} (${columns})`);
      }
      return {};
    },
    async createConnection() {
      // PhoneDatabase compares the whole message to recognise a connection that is left over; with
      // other words the second start would fail.
      if (connected) throw new Error(`CreateConnection: Connection ${name} already exists`);
      connected = true;
    },
    async open() {
      calls.push('open');
      if (!connected) throw new Error(`Open: No available connection for database ${name}`);
      isOpen = true;
    },
    isDBOpen: async () => ({ result: isOpen }),
    async executeSet({ set = [] }) {
      for (const { statement, values = [] } of set)
        table()
          .prepare(statement!)
          .run(...values);
      return {};
    },
    async query({ statement = '', values = [] }) {
      const rows = table()
        .prepare(statement)
        .all(...(values as unknown[]));
      // The extra row comes only with a result that has rows. It has neither `value` nor `hold`,
      // by which `get` and `keys` pass over it.
      return { values: ios && rows.length ? [{ ios_columns: ['value'] }, ...rows] : rows };
    },
    // The table goes with the file, so the next opening has to import it again before anything can
    // be stored.
    async deleteDatabase() {
      isOpen = false;
      file = undefined;
    },
    async closeConnection() {
      connected = false;
    },
  } as Bridge;

  const store = {
    get: async ({ key }: { key: string }) => ({ value: preferences.get(key) ?? null }),
    set: async ({ key, value }: { key: string; value: string }) => void preferences.set(key, value),
    remove: async ({ key }: { key: string }) => void preferences.delete(key),
  };
  return { bridge, preferences, calls, start: () => new PhoneDatabase(bridge, store) };
}

describe('PhoneDatabase', () => {
  it('makes its table at the first start and finds its texts again at the next', async () => {
    const { start, calls, preferences } = phone();
    const first = start();
    const early = first.set("it's", 'kept'); // asked before it is open
    await first.open();
    await early;
    await first.set("it's", 'replaced');
    expect(preferences.get('DB_SETUP_KEY')).toBe('1');

    // the connection of the first start is still there: the page alone was loaded again
    const second = start();
    await second.open();
    expect(await second.get("it's")).toBe('replaced');
    await second.remove(["it's"]);
    expect(await second.get("it's")).toBeNull();
    // One import for two starts: the preference "1" lets the second go straight to the connection.
    expect(calls).toEqual(['import', 'open', 'open']);
  });

  it('reads behind the column names that iOS puts first', async () => {
    const database = phone({ ios: true }).start();
    await database.open();
    await database.set('a', 'text');
    expect(await database.get('a')).toBe('text');
    await Promise.all([database.set('b', '2'), database.set('c', '3')]);
    await database.remove(['a', 'c']);
    expect(await database.keys()).toEqual(['b']);
  });

  it('is empty and usable after a clearing, for those who wait meanwhile too', async () => {
    const database = phone().start();
    await database.open();
    await database.set('a', '1');
    const clearing = database.clear();
    // `clear` replaces the latch before its first await, so this write waits for the new database
    // and "2" survives, while "a" is gone.
    const meanwhile = database.set('b', '2');
    await Promise.all([clearing, meanwhile]);
    expect([await database.get('a'), await database.get('b')]).toEqual([null, '2']);
  });

  it('keeps its texts when they could not be cleared', async () => {
    const { start, bridge } = phone();
    const database = start();
    await database.open();
    await database.set('a', '1');
    // By now the setup preference is removed, so reopening imports again. That leaves the rows
    // alone, as the table is created only if it doesn't exist.
    bridge.deleteDatabase = () => Promise.reject(new Error('busy'));
    await expect(database.clear()).rejects.toThrow('busy');
    expect(await database.get('a')).toBe('1');
  });

  it('lets nobody wait for ever when it does not open', async () => {
    vi.useFakeTimers();
    const { start, bridge } = phone();
    // Never settles, so only the time limit can end the waiting.
    bridge.open = () => new Promise(() => undefined);
    const database = start();
    const outcomes = Promise.allSettled([
      database.open(),
      database.get('a'),
      database.set('a', '1'),
    ]);
    // Equals the limit in phone-database.ts. Its timer fails the one latch that all three calls
    // await, hence three rejections.
    await vi.advanceTimersByTimeAsync(10_000);
    vi.useRealTimers();
    expect((await outcomes).map(({ status }) => status)).toEqual(Array(3).fill('rejected'));
  });
});
