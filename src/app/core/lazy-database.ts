import { IDBPDatabase, openDB } from 'idb';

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
    }).catch((error) => {
      forget();
      throw error;
    }));
}
