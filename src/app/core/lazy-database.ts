import { IDBPDatabase, openDB, unwrap } from 'idb';
import { abortWhenLeft } from './abort-when-left';

/**
 * Returns a function that opens an IndexedDB database when it is first needed, and again after the browser has closed
 * it.
 */
export function lazyDatabase(
  name: string,
  version: number,
  upgrade: (database: IDBPDatabase) => void,
): () => Promise<IDBPDatabase> {
  let opening: Promise<IDBPDatabase> | undefined;
  const forget = () => (opening = undefined);
  return () =>
    (opening ??= openDB(name, version, {
      upgrade,
      terminated: forget,
      // this or another tab wants to delete it
      blocking: (_now, _wanted, { target }) => {
        (target as IDBDatabase).close();
        forget();
      },
    }).then(guardTransactions, (error) => {
      forget();
      throw error;
    }));
}

/**
 * Aborts the database's transactions when the page is left, also those of shortcuts such as `get` and `put`, which the
 * caller never sees.
 */
function guardTransactions(database: IDBPDatabase): IDBPDatabase {
  const native = unwrap(database);
  const begin = native.transaction.bind(native);
  native.transaction = (...given) => abortWhenLeft(begin(...given));
  return database;
}
