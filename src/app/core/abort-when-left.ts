/** Whether the browser is freezing the page, or has frozen it and not shown it again yet. */
let isFrozen = false;
addEventListener('pagehide', ({ persisted }) => (isFrozen = persisted));
addEventListener('pageshow', () => (isFrozen = false));

/**
 * Aborts an IndexedDB transaction when the page is frozen. Safari keeps a page that is left for the back button: a
 * transaction that runs then never ends, and blocks its stores for the next page and for all other tabs. Any browser
 * aborts it when a page is closed.
 */
export function abortWhenLeft(transaction: IDBTransaction): IDBTransaction {
  const abort = () => {
    try {
      if (isFrozen) transaction.abort();
    } catch {
      // It is committing already, and needs the page no more.
    }
  };
  const forget = () => removeEventListener('pagehide', abort);
  addEventListener('pagehide', abort);
  transaction.addEventListener('complete', forget);
  transaction.addEventListener('abort', forget);
  // Safari still runs the listeners of `visibilitychange`. The caller makes its requests first, and sees them fail.
  if (isFrozen) queueMicrotask(abort);
  return transaction;
}
