import { IDBPDatabase, openDB, unwrap } from 'idb';
import { abortWhenLeft } from './abort-when-left';

/** Opens a database of the browser when it is first asked for, and again after the browser has closed it. */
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

/** Covers the shortcuts too, such as `get` and `put`, whose transactions the caller never sees. */
function guardTransactions(database: IDBPDatabase): IDBPDatabase {
  const native = unwrap(database);
  const begin = native.transaction.bind(native);
  native.transaction = (...given) => abortWhenLeft(begin(...given));
  return database;
}
