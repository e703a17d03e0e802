/**
 * Safari freezes a page that is left and keeps it for the back button. An IndexedDB transaction that is running then
 * never ends, and blocks its stores for the next page and for all other tabs. Any browser aborts it when a page is closed.
 */
export function abortWhenLeft(transaction: IDBTransaction): IDBTransaction {
  const abort = ({ persisted }: PageTransitionEvent) => {
    try {
      if (persisted) transaction.abort();
    } catch {
      // It is committing already, and needs the page no more.
    }
  };
  const forget = () => removeEventListener('pagehide', abort);
  addEventListener('pagehide', abort);
  transaction.addEventListener('complete', forget);
  transaction.addEventListener('abort', forget);
  return transaction;
}
