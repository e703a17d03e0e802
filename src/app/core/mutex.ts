import { abortWhenLeft } from './abort-when-left';
import { isNative } from './platform/platform';

/** Runs the jobs of one name one after another, in a browser those of all its tabs. */
export type Mutex = <T>(name: string, job: () => Promise<T>) => Promise<T>;

export function createMutex(): Mutex {
  const last = new Map<string, Promise<unknown>>();
  return <T>(name: string, job: () => Promise<T>) => {
    // locks are not there in old browsers, nor where the page isn't loaded safely
    if (!isNative && 'locks' in navigator) {
      const turn = () => seeLastTurn(`quorvin_turn_${name}`).then((end) => job().finally(end));
      return navigator.locks.request(`quorvin_${name}`, turn) as Promise<T>;
    }
    const turn = (last.get(name) ?? Promise.resolve()).then(job, job);
    last.set(name, turn);
    return turn;
  };
}

// What a tab writes into the web view's storage reaches the others a moment later, maybe after the end of its turn. So
// each turn takes a number from the database, which is never late, and leaves it in the storage behind its writings.
// The next turn begins when it sees that number.

/** Milliseconds to wait for the last turn's number. A tab that was closed in its turn leaves none. */
const SIGHT_LIMIT = 1000;

/** Waits until the writes of the last turn can be seen, and gives the function that ends the present one. */
async function seeLastTurn(key: string): Promise<() => void> {
  const number = await numberInTime(key);
  if (!number) return () => undefined; // no database: there is nothing to wait for
  const limit = Date.now() + SIGHT_LIMIT;
  while (number > 1 && Number(localStorage.getItem(key)) !== number - 1 && Date.now() < limit) {
    await nextWriting();
  }
  return () => {
    try {
      // With a fixed length it still fits when the storage is full.
      localStorage.setItem(key, String(number).padStart(12, '0'));
    } catch (error) {
      console.error(error); // storage full: the next turn waits as long as it may
    }
  };
}

/** Waits for another tab's write to the storage. A tab in the background has only slow timers, so the event counts. */
const nextWriting = () =>
  new Promise((resolve) => {
    addEventListener('storage', resolve, { once: true });
    setTimeout(resolve, SIGHT_LIMIT / 10);
  });

/** Milliseconds after which the database counts as blocked, as by a frozen page. The work must not hang on it. */
const DATABASE_LIMIT = 3000;
let isBlocked = false;

/** Takes the number of a turn; 0 when the database fails, and while it is blocked. */
function numberInTime(key: string): Promise<number> {
  return new Promise((resolve) => {
    if (isBlocked) return resolve(0);
    const limit = setTimeout(() => {
      isBlocked = true;
      resolve(0);
    }, DATABASE_LIMIT);
    void takeNumber(key)
      .then(resolve, () => resolve(0))
      .finally(() => {
        clearTimeout(limit);
        isBlocked = false;
      });
  });
}

let database: Promise<IDBDatabase> | undefined;

const openDatabase = () =>
  new Promise<IDBDatabase>((resolve, reject) => {
    const request = indexedDB.open('quorvin_turns');
    request.onupgradeneeded = () => request.result.createObjectStore('turns');
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error);
  });

async function takeNumber(key: string): Promise<number> {
  const transaction = (await (database ??= openDatabase())).transaction('turns', 'readwrite');
  const store = abortWhenLeft(transaction).objectStore('turns');
  return new Promise((resolve, reject) => {
    const last = store.get(key);
    let number = 1;
    last.onsuccess = () => store.put((number += last.result ?? 0), key);
    transaction.oncomplete = () => resolve(number);
    transaction.onabort = () => reject(transaction.error);
  });
}
