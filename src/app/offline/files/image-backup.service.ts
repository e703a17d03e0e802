import { inject, Service } from '@angular/core';
import { asyncUrlToBlob, readFileAsDataURL, stringIsObjectUrl } from '../../core/bytes';
import { HttpService } from '../../core/http.service';
import { NetworkService } from '../../core/network.service';
import { DEVICE_FILES } from '../../core/platform/device-files';
import { PLATFORM } from '../../core/platform/platform';
import { deepEqual, isTemporaryId } from '../../core/records';
import type { MediaFile } from '../../core/media-file';
import { digest } from '../../core/digest';
import { IdbStoreService } from '../cache/idb-store.service';
import { createMutex } from '../../core/mutex';
import { snapshot } from '../queue/offline-request';
import { currentOwner } from '../cache/own-records';
import { serverPathOf } from '../queue/save-body';
import type { UploadRequest } from '../queue/sync-endpoints';
import { provideUniqBackupMapKey } from './held-file';
import { contentsOf, Destination, HeldFilesService } from './held-files.service';

/** The held images of one picker. */
export interface ImageBackupBranch {
  uploadRequest: UploadRequest;
  offlineStoredImagesNames: string[];
  directory: string;
}

type Branches = Map<string, ImageBackupBranch>;

/** When the files of an estimate's lines are uploaded: before it ("firstLine") if the server has its lead, or else after it. */
export type PreUploadLine = 'firstLine' | 'secondLine';

const BACKUP_FOLDER = 'quorvin_backups';

const BRANCHES = 'storedImagesNames';
const LINE_KEYS = {
  firstLine: 'first_line_preupload_keys',
  secondLine: 'second_line_preupload_keys',
};

const removeParamsFromFileName = (name: string) => name.split('?')[0];
const isScheme = (text: string) => text.includes('scheme');

const plainName = (name: string) => serverPathOf(name) || removeParamsFromFileName(name);

/**
 * Name under which a picture's editor state is stored. A picked file has a unique `fileName`; on the server only the
 * path is unique, as each record has a folder of its own.
 */
export function backupNameOf({ serverUrl, fileName, name }: MediaFile): string {
  return serverPathOf(serverUrl) || removeParamsFromFileName(fileName || name);
}

/** Keys under which the parts of a picture's editor state are stored. */
function storeKeysOf(backupName: string) {
  if (!backupName) throw new Error('Invalid filename');
  const path = serverPathOf(backupName);
  const name = path ? digest(path) : plainName(backupName);
  return {
    copy: `edited_image_${name}`,
    bytes: `edited_bytes_${name}`,
    origin: `origin_image_${name}`,
  };
}

/**
 * Stores the state in which the image editor has left a picture, so that the picture can be shown and edited again
 * after a restart. Each user has their own states. A new picture that is saved without network is held for its upload too.
 */
@Service()
export class ImageBackupService {
  private readonly http = inject(HttpService);
  private readonly network = inject(NetworkService);
  private readonly idb = inject(IdbStoreService);
  private readonly device = inject(DEVICE_FILES);
  private readonly isPhone = inject(PLATFORM) !== 'web';
  private readonly files = inject(HeldFilesService);
  private readonly inTurn = createMutex();
  /** Names of the pictures that were saved since the app started. Their uploads may be under way without being in the queue. */
  private readonly savedNow = new Set<string>();

  /** Names of the pictures that were edited without network; the editors keep this list. */
  editeImages: string[] = [];

  readonly provideUniqBackupMapKey = provideUniqBackupMapKey;

  constructor() {
    this.files.removed$.subscribe(({ item, note }) => {
      if (note.owner !== currentOwner(this.http)) return;
      this.forget(item.files[0].fileName, note.path).catch(console.error);
    });
  }

  // ── pictures: each `name` is a `backupNameOf`, or a server picture's address ──

  /** Stores the editor's state of a picture, and sets its `editedUrl` to an object URL. Fails when that isn't kept. */
  async saveTmpImageState(image: MediaFile, key: string): Promise<void> {
    if (!image.fileName) throw new Error('FileName should be provided');
    const name = backupNameOf(image);
    const keys = storeKeysOf(name);
    this.savedNow.add(name);
    const contents = await contentsOf(image, true);

    // the scheme is saved by its own editor
    const branch = await this.getOfflineStoredImagesNamesBranch(key);
    if (branch && !isScheme(key)) {
      const isHeld = (await this.files.uploadRequests()).some(
        ({ files }) => files[0].uuid === image.uuid,
      );
      // The viewer queues the first edit of a server's picture itself, with what the user has seen: without that, the edit
      // would replace what a colleague has drawn meanwhile.
      const isNew = !serverPathOf(image.serverUrl);
      if (isHeld || (isNew && !this.network.isOnline())) {
        await this.files.hold(image, { ...branch, key }, contents);
      }
    }

    if (image.allowRewriteOrigin || !(await this.getUniversal(keys.origin))) {
      await this.setUniversal(keys.origin, await lasting(image.url ?? ''));
    }
    await this.setUniversal(keys.bytes, await readFileAsDataURL(contents.bytes));
    await this.setUniversal(keys.copy, copyOf(image));
    await this.editBranches((branches) => {
      const names = branches.get(key)?.offlineStoredImagesNames;
      if (names && !names.includes(name)) names.push(name);
    });
    if (!stringIsObjectUrl(image.editedUrl)) image.editedUrl = URL.createObjectURL(contents.bytes);
  }

  /** The picture as it was saved, with its origin as `url`; an empty record when there is none. */
  async restoreTmpImageState(name: string): Promise<Partial<MediaFile>> {
    const keys = storeKeysOf(name);
    const copy = await this.getUniversal<MediaFile>(keys.copy);
    const url = await this.getUniversal<string>(keys.origin);
    const edited = await this.getUniversal<string>(keys.bytes);
    if (!copy || url === null || !edited) return {};
    return { ...copy, url, editedUrl: URL.createObjectURL(await asyncUrlToBlob(edited)) };
  }

  /**
   * Whether the picture of an editor state still waits for its upload. If the app ended right after the upload, the state is
   * still there and nothing waits.
   */
  async isWaiting(state: MediaFile): Promise<boolean> {
    if (this.savedNow.has(backupNameOf(state))) return true;
    return (await this.files.uploadRequests()).some(({ files }) => files[0].uuid === state.uuid);
  }

  /** Removes the editor's state of these pictures, but not their held files. */
  async forget(...given: (string | undefined)[]): Promise<void> {
    const names = given.flatMap((name) => (name ? plainName(name) : []));
    this.editeImages = this.editeImages.filter((name) => !names.includes(name));
    const keys = names.flatMap((name) => Object.values(storeKeysOf(name)));
    await Promise.all(keys.map((key) => this.removeUniversal(key)));
    await this.editBranches((branches) => {
      for (const branch of branches.values()) {
        branch.offlineStoredImagesNames = branch.offlineStoredImagesNames.filter(
          (name) => !names.includes(name),
        );
      }
    });
  }

  // ── branches ──

  async addNewOfflineStoredImagesNamesBranch(
    key: string,
    uploadRequest: UploadRequest,
    directory: string,
    offlineStoredImagesNames: string[] = [],
  ): Promise<void> {
    await this.editBranches((branches) => {
      if (!key || branches.has(key)) return;
      branches.set(key, snapshot({ uploadRequest, offlineStoredImagesNames, directory }));
    });
  }

  async removeEmptyOfflineStoredImagesNamesBranch(key: string): Promise<void> {
    await this.editBranches((branches) => {
      if (!branches.get(key)?.offlineStoredImagesNames.length) branches.delete(key);
    });
  }

  async changeBranchUploadRequest(key: string, uploadRequest: UploadRequest): Promise<void> {
    await this.editBranches((branches) => {
      const branch = branches.get(key);
      if (branch) branch.uploadRequest = uploadRequest;
    });
  }

  /** Joins a branch to that of another key. `uploadRequest` is for a key that has no branch yet. */
  async changeBackupImagesKey(from: string, to: string, uploadRequest: UploadRequest) {
    if (!from || !to || from === to) return;
    const branches = await this.editBranches((branches) => {
      const old = branches.get(from);
      if (!old) return;
      const next = branches.get(to) ?? { ...old, uploadRequest, offlineStoredImagesNames: [] };
      next.offlineStoredImagesNames.push(...old.offlineStoredImagesNames);
      branches.set(to, next).delete(from);
    });
    await this.files.move(from, to, branches.get(to)?.uploadRequest ?? uploadRequest);
  }

  async getOfflineStoredImagesNamesBranch(key: string): Promise<ImageBackupBranch | undefined> {
    return (await this.branches()).get(key);
  }

  /** Makes the destination of files that go into the queue. Its key is that of the picker's branch, if there is one. */
  async destinationOf(uploadRequest: UploadRequest, directory: string): Promise<Destination> {
    const branches = [...(await this.branches())].reverse();
    const [key] = branches.find(
      ([, branch]) =>
        branch.directory === directory && deepEqual(branch.uploadRequest, snapshot(uploadRequest)),
    ) ?? [provideUniqBackupMapKey(uploadRequest)];
    return { uploadRequest, directory, key };
  }

  // ── the order of uploads ──

  determineLine(leadId: unknown): PreUploadLine | undefined {
    if (!/^\d+$/.test(String(leadId))) return undefined;
    return isTemporaryId(leadId) ? 'secondLine' : 'firstLine';
  }

  async getHoldsForPreupload(line: PreUploadLine): Promise<string[]> {
    return (await this.getUniversal<string[]>(LINE_KEYS[line])) ?? [];
  }

  storePreuploadBackupImagesKey(key: string, line: PreUploadLine): Promise<void> {
    return this.editLine(line, (keys) => [...new Set([...keys, key])]);
  }

  deletePreuploadBackupImagesKeysFromStorage(key: string, line: PreUploadLine): Promise<void> {
    return this.editLine(line, (keys) => keys.filter((other) => other !== key));
  }

  // ── the user's storage: files on a phone, the browser's database elsewhere. A call fails if the storage does. ──

  async getUniversal<T = unknown>(key: string): Promise<T | null> {
    const place = this.placeOf(key);
    let failure: unknown;
    const file = this.isPhone
      ? await this.device.read(place)
      : await this.idb.get<Blob>(place, undefined, (error) => (failure = error ?? key));
    if (failure) throw failure;
    return JSON.parse((await file?.text()) || 'null');
  }

  setUniversal(key: string, value: unknown): Promise<void> {
    const place = this.placeOf(key);
    const file = new Blob([JSON.stringify(value ?? null)]);
    return this.isPhone ? this.device.write(place, file) : this.idb.set(place, file);
  }

  async removeUniversal(key: string): Promise<void> {
    const place = this.placeOf(key);
    await (this.isPhone ? this.device.remove(place) : this.idb.remove(place));
  }

  /** Removes the editor's states of all users. Files that wait for their upload stay. */
  async removeAllTmpStoredImagesThings(): Promise<void> {
    await (this.isPhone ? this.device.removeFolder(BACKUP_FOLDER) : this.idb.clear());
  }

  private placeOf(key: string): string {
    return `${BACKUP_FOLDER}/${digest(currentOwner(this.http))}/${key}`;
  }

  private async branches(): Promise<Branches> {
    return new Map(await this.getUniversal<[string, ImageBackupBranch][]>(BRANCHES));
  }

  private editBranches(change: (branches: Branches) => void | Promise<void>): Promise<Branches> {
    const owner = currentOwner(this.http);
    return this.inTurn(BRANCHES, async () => {
      const branches = await this.branches();
      await change(branches);
      if (owner === currentOwner(this.http)) await this.setUniversal(BRANCHES, [...branches]);
      return branches;
    });
  }

  private editLine(line: PreUploadLine, change: (keys: string[]) => string[]): Promise<void> {
    const storeKey = LINE_KEYS[line];
    return this.inTurn(storeKey, async () => {
      const keys = change(await this.getHoldsForPreupload(line));
      await (keys.length ? this.setUniversal(storeKey, keys) : this.removeUniversal(storeKey));
    });
  }

  // Part of the service's interface, not used by the app's screens.

  /** Removes the state and the held file of a picture that the user has deleted, or that has been uploaded. */
  async removeTmpImageState(key: string, name: string): Promise<void> {
    const stored = plainName(name);
    await this.forget(name);
    await this.files.remove(
      ({ item, note }) =>
        note.path === stored || (note.key === key && item.files[0].fileName === stored),
    );
  }

  async removeTmpStateByUUID(key: string, uuid: string): Promise<void> {
    for (const name of await this.getOfflineStoredImagesNamesByMapKey(key)) {
      const copy = await this.getUniversal<MediaFile>(storeKeysOf(name).copy);
      if (copy?.uuid === uuid) await this.forget(name);
    }
    await this.files.removeHeldFile(uuid);
  }

  /** Editor states of the pictures in one branch, or in all. */
  async getTmpImageStatesFromBranch(key?: string, withScheme = false): Promise<MediaFile[]> {
    const names = [...(await this.branches())]
      .filter(([branchKey]) => !key || branchKey === key)
      .flatMap(([, branch]) => branch.offlineStoredImagesNames)
      .filter((name) => withScheme || !isScheme(name));
    const states = await Promise.all(names.map((name) => this.restoreTmpImageState(name)));
    return states.filter((state): state is MediaFile => !!state.uuid);
  }

  async getOfflineStoredImagesNamesByMapKey(key: string): Promise<string[]> {
    return (await this.getOfflineStoredImagesNamesBranch(key))?.offlineStoredImagesNames ?? [];
  }

  /** Removes the names whose pictures are gone from all branches, and returns these. */
  checkIfNamesHaveStoredImages(dropEmpty = false): Promise<Branches> {
    return this.editBranches(async (branches) => {
      for (const [key, branch] of branches) {
        const names = branch.offlineStoredImagesNames;
        const copies = await Promise.all(
          names.map((name) => this.getUniversal(storeKeysOf(name).copy)),
        );
        branch.offlineStoredImagesNames = names.filter((_, place) => copies[place]);
        if (dropEmpty && !copies.some(Boolean)) branches.delete(key);
      }
    });
  }
}

/** Turns an object URL, which ends with the app, into a data URL. Any other address stays as it is. */
const lasting = async (url: string) =>
  stringIsObjectUrl(url) ? readFileAsDataURL(await asyncUrlToBlob(url)) : url;

/** Copies a picture's record without the picture itself, which is stored beside it. */
function copyOf(image: MediaFile): MediaFile {
  // a picked file inherits `name` and `type` from `File`, so they aren't among its entries; streams can't be stored
  const fields = Object.entries(image).filter(([field]) => !field.endsWith('$'));
  const copy = { ...Object.fromEntries(fields), name: image.name, type: image.type } as MediaFile;
  for (const field of ['serverUrl', 'storedUrl'] as const) {
    if (stringIsObjectUrl(copy[field])) copy[field] = '';
  }
  // the stored origin of such a new picture has what was drawn on it
  if (image.allowRewriteOrigin) copy.objects = { objects: [] };
  return { ...copy, url: '', editedUrl: '', crop: [], steps: [], allowRewriteOrigin: false };
}
