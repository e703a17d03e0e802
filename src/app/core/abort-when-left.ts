/** The page is being frozen, or was until a moment ago. */
let isFrozen = false;
addEventListener('pagehide', ({ persisted }) => (isFrozen = persisted));
addEventListener('pageshow', () => (isFrozen = false));

/**
 * Safari freezes a page that is left and keeps it for the back button. An IndexedDB transaction that is running then
 * never ends, and blocks its stores for the next page and for all other tabs. Any browser aborts it when a page is closed.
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
