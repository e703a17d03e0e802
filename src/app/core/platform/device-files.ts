import { InjectionToken } from '@angular/core';
import { lazyDatabase } from '../lazy-database';
import { isNative } from './platform';

/**
 * The app's own files, which outlast a restart. Paths look like "quorvin/user_7/lead12/plan.pdf"; folders are created
 * with their first file. Calls fail when something can't be done.
 */
export interface DeviceFilesAbility {
  /** Reads a file; null when there is none. On a phone the path may also be a "file://" address. */
  read(path: string, type?: string): Promise<Blob | null>;
  /** Writes a file. Resolves when it is complete; a half-written file is never read. */
  write(path: string, bytes: Blob): Promise<void>;
  /** Removes a file. Succeeds when it is gone already. */
  remove(path: string): Promise<void>;
  /** Removes a folder with everything in it. Succeeds when it is gone already. */
  removeFolder(path: string): Promise<void>;
}

/** Loads the phone's file functions, which are a part of the installed app, so this works without network. */
const load = () => import('./phone-files');

const phone: DeviceFilesAbility = {
  read: async (path, type) => (await load()).readFile(path, type),
  write: async (path, bytes) => (await load()).writeFile(path, bytes),
  remove: async (path) => (await load()).removeFile(path),
  removeFolder: async (path) => (await load()).removeFolder(path),
};

function browser(): DeviceFilesAbility {
  const open = lazyDatabase('quorvin_files', 1, (made) => made.createObjectStore('files'));
  return {
    async read(path, type = '') {
      const bytes: ArrayBuffer | undefined = await (await open()).get('files', path);
      return bytes ? new Blob([bytes], { type }) : null;
    },
    async write(path, blob) {
      // not the blob: that of a picked file only points to it, and private windows refuse blobs
      const bytes = await blob.arrayBuffer();
      const { store, done } = (await open()).transaction('files', 'readwrite', {
        durability: 'strict',
      });
      await Promise.all([store.put(bytes, path), done]);
    },
    remove: async (path) => (await open()).delete('files', path),
    // "0" is the character after "/"
    removeFolder: async (path) =>
      (await open()).delete('files', IDBKeyRange.bound(`${path}/`, `${path}0`, false, true)),
  };
}

export const DEVICE_FILES = new InjectionToken<DeviceFilesAbility>('device files', {
  factory: () => (isNative ? phone : browser()),
});
