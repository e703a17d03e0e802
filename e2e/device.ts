import type { Page } from '@playwright/test';

/** Reads all that this browser keeps for the app, by key: the web view's storage and all IndexedDB databases. */
export function keptOnDevice(page: Page): Promise<Record<string, unknown>> {
  return page.evaluate(async () => {
    const kept: Record<string, unknown> = { ...localStorage, ...sessionStorage };
    kept['cookie'] = document.cookie;
    kept['caches'] = await caches.keys();
    const settled = <T>(request: IDBRequest<T>) =>
      new Promise<T>((resolve, reject) => {
        request.onsuccess = () => resolve(request.result);
        request.onerror = () => reject(request.error);
      });
    for (const { name } of await indexedDB.databases()) {
      const database = await settled(indexedDB.open(name!));
      for (const table of database.objectStoreNames) {
        const rows = database.transaction(table).objectStore(table);
        const [keys, values] = await Promise.all([
          settled(rows.getAllKeys()),
          settled(rows.getAll()),
        ]);
        keys.forEach((key, place) => (kept[String(key)] = values[place]));
      }
      database.close();
    }
    return kept;
  });
}

/**
 * Lists the keys whose name or value contains a text. A test that fails on this prints a few keys, and not all that the
 * device keeps. JSON within JSON is read without its backslashes.
 */
export async function keysWith(page: Page, text: string | RegExp): Promise<string[]> {
  const holds = (row: string) => (typeof text === 'string' ? row.includes(text) : text.test(row));
  return Object.entries(await keptOnDevice(page))
    .filter((row) => holds(JSON.stringify(row).replaceAll('\\', '')))
    .map(([key]) => key);
}

/** Removes a record from the device's cache, by its whole key. */
export function removeCached(page: Page, key: string): Promise<unknown> {
  return page.evaluate(
    (key) =>
      new Promise((resolve) => {
        const request = indexedDB.open('quorvin_copies');
        request.onsuccess = () => {
          const transaction = request.result.transaction('copies', 'readwrite');
          transaction.objectStore('copies').delete(key);
          transaction.oncomplete = () => resolve(request.result.close());
        };
      }),
    key,
  );
}

/** Has the user be in another app for some minutes. `restarts`: whether the app then starts itself anew. */
export async function beAway(page: Page, minutes: number, restarts: boolean): Promise<void> {
  const turn = (state: 'hidden' | 'visible', since: number) =>
    page
      .evaluate(
        ([state, since]) => {
          Object.defineProperty(document, 'visibilityState', { value: state, configurable: true });
          if (since) localStorage.setItem('lastTimeUsed', String(since));
          document.dispatchEvent(new Event('visibilitychange'));
        },
        [state, since] as const,
      )
      .catch((error: Error) => {
        // the app may start anew before the answer
        if (!error.message.includes('context was destroyed')) throw error;
      });
  await page.evaluate(() => Object.assign(window, { isBefore: true }));
  const isAnew = () =>
    page.waitForFunction(() => !('isBefore' in window), undefined, { timeout: 4000 });
  // a page that comes slowly isn't loaded anew: the user goes on, and is away another time
  for (let tries = restarts ? 10 : 1; tries; tries--) {
    await turn('hidden', 0);
    await turn('visible', Date.now() - minutes * 60_000);
    const hasRestarted = await isAnew().then(
      () => true,
      () => false,
    );
    if (hasRestarted !== restarts && tries > 1) continue;
    if (hasRestarted !== restarts) throw new Error(`restarted: ${hasRestarted}`);
    return;
  }
}
