import { Service } from '@angular/core';
import { deleteDB } from 'idb';
import { lazyDatabase } from '../../core/lazy-database';

const DATABASE = 'quorvin_c';
const STORE = 'quorvin';
const PREFIX = 'quorvin_';

type Failure = (error: unknown) => void;

/** Key-value store in IndexedDB, for what is too large for the web view's storage. Opens on first use. */
@Service()
export class IdbStoreService {
  private readonly database = lazyDatabase(DATABASE, 2, (database) => {
    const stores = database.objectStoreNames;
    if (stores.contains('myObjectStore')) database.deleteObjectStore('myObjectStore');
    if (!stores.contains(STORE)) database.createObjectStore(STORE);
  });

  /**
   * Stores a value. `get` gives a blob back as a blob, and any other value as JSON keeps it. A text that is itself JSON
   * comes back parsed: the text "[1]" as a list. Fails when the value wasn't stored.
   */
  async set(key: string, value: unknown, success?: () => void, failure?: Failure): Promise<void> {
    try {
      const stored = await toStored(value);
      const { store, done } = (await this.initIndexedDB()).transaction(STORE, 'readwrite', {
        durability: 'strict',
      });
      // a full disk shows only at the end of the transaction
      await Promise.all([store.put(stored, PREFIX + key), done]);
    } catch (error) {
      console.error('Error while set value to indexedDB: ', error);
      failure?.(error);
      throw error;
    }
    success?.();
  }

  /** Reads a value. Null when there is none, or when it can't be read: only then is `failure` called. */
  async get<T = unknown>(
    key: string,
    success?: (stored: unknown) => void,
    failure?: Failure,
  ): Promise<T | null> {
    try {
      const stored: unknown = await (await this.initIndexedDB()).get(STORE, PREFIX + key);
      success?.(stored);
      return fromStored(stored) as T | null;
    } catch (error) {
      console.error(error);
      failure?.(error);
      return null;
    }
  }

  async remove(key: string, success?: () => void, failure?: Failure): Promise<boolean> {
    try {
      await (await this.initIndexedDB()).delete(STORE, PREFIX + key);
    } catch (error) {
      console.error('ERROR: ', error);
      failure?.(error);
      return false;
    }
    success?.();
    return true;
  }

  /** Deletes all values. The store can be used again afterwards. */
  async clear(success?: () => void, failure?: Failure): Promise<boolean> {
    try {
      await deleteDB(DATABASE);
    } catch (error) {
      console.error('Error deleting database', error);
      failure?.(error);
      return false;
    }
    success?.();
    return true;
  }

  private async initIndexedDB() {
    try {
      return await this.database();
    } catch (error) {
      console.error('Error occurred when indexedDB init', errorMessageProvider(error));
      throw error;
    }
  }
}

function errorMessageProvider(error: unknown): unknown {
  const isOlder = (error as Error | null)?.name === 'VersionError';
  return isOlder ? 'DB version you try open is lower than actual stored' : error;
}

/**
 * Stored form of a blob. A picked file's blob doesn't contain the bytes but refers to the file, and private windows
 * refuse blobs.
 */
interface StoredBytes {
  bytes: Uint8Array<ArrayBuffer>;
  type: string;
}

async function toStored(value: unknown): Promise<unknown> {
  if (value instanceof Blob) {
    const bytes = new Uint8Array(await value.arrayBuffer());
    return { bytes, type: value.type } satisfies StoredBytes;
  }
  if (typeof value === 'string') {
    try {
      const read: unknown = JSON.parse(value);
      return typeof read === 'string' ? value : read;
    } catch {
      // a plain text
    }
  }
  return JSON.stringify(value, (name, member: unknown) => {
    if (member instanceof Blob) throw new Error(`The bytes in "${name}" need a key of their own`);
    return member;
  });
}

function fromStored(stored: unknown): unknown {
  if (typeof stored === 'string') return JSON.parse(stored);
  const { bytes, type } = (stored ?? {}) as Partial<StoredBytes>;
  return ArrayBuffer.isView(bytes) ? new Blob([bytes], { type }) : (stored ?? null);
}
