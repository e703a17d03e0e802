import type { IDBPDatabase } from 'idb';
import { fromEvent, map } from 'rxjs';
import { lazyDatabase } from '../lazy-database';
import { DATA_PREFIX, kindOfKey } from '../stored-keys';

const DATABASE = 'quorvin_copies';
const STORE = 'copies';

/**
 * Whether a key belongs in IndexedDB. The web view's storage holds only 5 MB, which are for the session, the settings
 * and the work that waits.
 */
const isBulky = (key: string) =>
  key.startsWith(DATA_PREFIX) && ['cache', 'draft', 'file'].includes(kindOfKey(key));

/**
 * The browser's storage for the app's data: caches, drafts and files in IndexedDB, all other keys in the web view's storage.
 */
export function browserDatabase() {
  const connect = lazyDatabase(DATABASE, 1, (made) => made.createObjectStore(STORE));
  const tabs = new BroadcastChannel(DATABASE);
  let moving: Promise<void> | undefined;
  const moved = () => (moving ??= moveOutOfWebView(connect));
  const database = () => moved().then(connect);
  let hasAskedToPersist = false;

  /** Drafts that IndexedDB hasn't stored yet: a page that is being left doesn't finish its writes. */
  const unwritten = new Map<string, string>();
  const keepAtExit = (key: string, text: string) => localStorage.setItem(key, text);
  addEventListener('pagehide', () => {
    try {
      for (const [key, text] of unwritten) keepAtExit(key, text);
    } catch (error) {
      console.error(error); // storage full
    }
  });

  return {
    writtenElsewhere$: fromEvent<MessageEvent<string>>(tabs, 'message').pipe(
      map(({ data }) => data),
    ),
    // The first screen doesn't wait for IndexedDB.
    open: async () => void moved(),
    isOpen: async () => false,

    async get(key: string): Promise<string | null> {
      if (!isBulky(key)) return localStorage.getItem(key);
      return (await (await database()).get(STORE, key)) ?? null;
    },
    async set(key: string, text: string): Promise<void> {
      if (!isBulky(key)) return localStorage.setItem(key, text);
      if (kindOfKey(key) === 'draft') unwritten.set(key, text);
      try {
        await (await database()).put(STORE, text, key);
      } finally {
        if (unwritten.get(key) === text) unwritten.delete(key);
      }
      localStorage.removeItem(key); // an older text that was left at an exit
      tabs.postMessage(key);
    },
    // IndexedDB would be too late. The next start moves it there.
    setAtExit: keepAtExit,
    async remove(keys: string[]): Promise<void> {
      for (const key of keys) {
        unwritten.delete(key);
        localStorage.removeItem(key);
      }
      const bulky = keys.filter(isBulky);
      if (!bulky.length) return;
      const { store, done } = (await database()).transaction(STORE, 'readwrite');
      await Promise.all([...bulky.map((key) => store.delete(key)), done]);
    },
    async keys(beside?: string): Promise<string[]> {
      await moved();
      const small = Object.keys(localStorage);
      if (beside && !isBulky(beside)) return small;
      return [...small, ...((await (await database()).getAllKeys(STORE)) as string[])];
    },
    async clear(): Promise<void> {
      localStorage.clear();
      await (await database()).clear(STORE);
    },
    persist(): void {
      // Some browsers ask the user, so once is enough.
      if (!hasAskedToPersist) navigator.storage?.persist?.().catch(console.error);
      hasAskedToPersist = true;
    },
  };
}

/**
 * Moves caches and drafts to IndexedDB, as earlier versions kept everything in the web view's storage. Caches are
 * removed there even when they can't be moved.
 */
async function moveOutOfWebView(connect: () => Promise<IDBPDatabase>): Promise<void> {
  const keys = Object.keys(localStorage).filter(isBulky);
  if (!keys.length) return;
  let gone = keys;
  try {
    const { store, done } = (await connect()).transaction(STORE, 'readwrite', {
      durability: 'strict',
    });
    const puts = keys.map((key) => {
      const text = localStorage.getItem(key); // another tab may have moved it meanwhile
      return text && store.put(text, key);
    });
    await Promise.all([...puts, done]);
  } catch (error) {
    console.error('Error while moving copies to IndexedDB: ', error);
    gone = keys.filter((key) => kindOfKey(key) === 'cache');
  }
  for (const key of gone) localStorage.removeItem(key);
}
