import { inject, Service } from '@angular/core';
import { filter, firstValueFrom, map, Subject, takeUntil } from 'rxjs';
import { asyncUrlToBlob } from '../../core/bytes';
import { CoreService } from '../../core/core.service';
import { DataStoreService } from '../../core/data-store.service';
import { HttpService } from '../../core/http.service';
import { DEVICE_FILES } from '../../core/platform/device-files';
import type { MediaFile } from '../../core/media-file';
import { digest } from '../../core/digest';
import { Payload, snapshot } from '../queue/offline-request';
import { currentOwner, userOf } from '../cache/own-records';
import { serverPathOf } from '../queue/save-body';
import type { UploadRequest } from '../queue/sync-endpoints';
import type { Call } from '../queue/temporary-ids';
import { Draft, HeldFile, HeldUploadRequest, Note, Noted, revised } from '../queue/waiting-work';
import { WaitingWorkService } from '../queue/waiting-work.service';
import {
  isForm,
  isOfRecord,
  isPreUpload,
  paintRequest,
  photoRequestOf,
  photosIn,
} from './held-file';
import { heldFolder } from './picked-file';
import { formOf } from './upload-form';
import type { UploadedFile } from './upload.model';

type Held = Noted<HeldUploadRequest>;

export interface Destination {
  uploadRequest: UploadRequest;
  directory: string;
  /** Key of the picker's `ImageBackupBranch`. */
  key: string;
}

/** What the server keeps with an edited picture, so that the drawing can be changed later. */
export interface Painting {
  objects?: unknown;
  paint_id?: number | null;
}

export interface Contents {
  bytes: Blob;
  painting?: Painting;
  /** The picture under the painting, while the server doesn't have it. */
  origin?: Blob;
}

export const digestOfBytes = async (bytes: Blob) =>
  digest(new Uint8Array(await bytes.arrayBuffer()));

/** Holds files and pictures for the replay: their bytes in the user's folder, and an entry for each in the queue. */
@Service()
export class HeldFilesService {
  private readonly core = inject(CoreService);
  private readonly http = inject(HttpService);
  private readonly device = inject(DEVICE_FILES);
  private readonly store = inject(DataStoreService);
  private readonly work = inject(WaitingWorkService);

  /** Emits a held file when it has reached the server or, without `stored`, never will. */
  readonly ended$ = new Subject<{ file: HeldFile; stored?: UploadedFile }>();
  /** Emits the entry of a file that has left the queue, sent or not. */
  readonly removed$ = new Subject<Held>();
  /** The `uuid`s of the held files whose screens wait for the end of the upload. */
  readonly awaited = new Set<string>();

  /**
   * Puts a file into the queue, or the newer version of one that is there, and returns its path on the device. Fails
   * when the device can't store it.
   * `cutOff` is given if an upload of the file has had no answer, so that the server may have it. It has the mark of
   * that upload, unless other files were in it.
   * `more` goes into the note of the entry; its `owner` is for a file whose user has just been signed out.
   */
  async hold(
    file: MediaFile,
    { uploadRequest, directory, key }: Destination,
    contents: Contents,
    cutOff?: { mark?: string },
    more?: Partial<Note>,
  ): Promise<string> {
    const owner = more?.owner ?? currentOwner(this.http);
    const folder = heldFolder(userOf(owner), directory);
    const { uuid, name, show_client = true } = file;
    const fileName = (file.fileName || name).split('?')[0];
    // a picture on the server that was drawn on is known by its path there
    const path = contents.painting && serverPathOf(file.serverUrl);
    // a drawing is simply sent again; of any other file the replay first looks whether the server has it
    const tried = cutOff && !path ? await noteOfTry(contents.bytes, cutOff.mark) : {};
    let filepath = '';

    const change = async (ofUser: Held[], ofOthers: Held[]) => {
      const older = ofUser.find(
        ({ item, note }) =>
          !note.isDeleted && (item.files[0].uuid === uuid || (path && note.path === path)),
      );
      filepath = older
        ? older.item.files[0].filepath
        : freePath([...ofUser, ...ofOthers], folder, fileName, uuid);
      await this.writeContents(filepath, contents, !older);

      const type = contents.bytes.type || (file.type ?? '');
      const files: [HeldFile] = [{ filepath, type, name, fileName, uuid, show_client, directory }];
      // the queue may have directed the older version to a record that the server has made meanwhile
      const known = older?.item.uploadRequest;
      const isPainting = path && (!known || isPreUpload(known.requestUrl));
      const request = isPainting ? paintRequest : (known ?? snapshot(uploadRequest));
      const item = { uploadRequest: request, directory, files };
      const note = older ? noteOfNewer(older, item, more) : { key, ...tried, ...more };
      const rest = ofUser.filter((held) => held !== older);
      return [...rest, { item, note: path ? { ...note, path } : note }];
    };
    await this.work.edit('uploadRequests', change, owner);
    return filepath;
  }

  /** Puts the photos that a call at this path names into the queue, unless they are there since they were picked. */
  async holdWith(path: string, photos: MediaFile[]): Promise<void> {
    if (!photos.length) return;
    const known = (await this.work.read('uploadRequests')).map(({ item }) => item.files[0].uuid);
    const destination = { uploadRequest: photoRequestOf(path), directory: 'reports', key: '' };
    for (const photo of photos.filter(({ uuid }) => !known.includes(uuid)))
      await this.hold(photo, destination, await contentsOf(photo, !!photo.editedOffline));
  }

  /** The body of a call as the server takes it: with its photos in a form, or as it is. */
  async bodyOf({ path, body }: Call): Promise<Payload | FormData> {
    if (!isForm(path)) return body;
    const photos = photosIn({ path, body });
    const form = formOf({ ...body, files: undefined });
    for (const { item } of photos.length ? await this.work.read('uploadRequests') : []) {
      const [file] = item.files;
      const contents = photos.includes(file.uuid) ? await this.read(file) : undefined;
      if (contents) form.append('files[]', contents.bytes, `${Date.now()}${file.name}`);
    }
    return form;
  }

  /**
   * Stores a file during its first upload, so that it isn't lost if the app is killed. As long as the app runs, neither the
   * replay nor the screens see the entry. Returns a function for the end of the upload. It removes the file again, unless
   * `stays` is true, or `hold` has put the file into the queue meanwhile.
   */
  async holdDuringTry(
    file: MediaFile,
    destination: Destination,
    contents: Contents,
    cutOff: { mark?: string },
    more: Partial<Note> & { owner: string },
  ): Promise<(stays: boolean) => Promise<void>> {
    const mark = this.core.UUID();
    const end = await this.work.firstTries.begin(mark);
    const note = { ...more, mark, isTried: true };
    await this.hold(file, destination, contents, cutOff, note).catch(console.error);
    return async (stays) => {
      // `hold` gives the entry another mark
      const isUnchanged = (held: Held) => held.note.mark === mark;
      if (!stays) await this.takeOut(isUnchanged, more.owner).catch(console.error);
      await end();
    };
  }

  /**
   * Resolves to the server's record of a held file when the server has the file; to undefined when the file has been removed,
   * or its user has signed out.
   */
  whenSent(uuid: string): Promise<UploadedFile | undefined> {
    this.awaited.add(uuid);
    const ended = this.ended$.pipe(
      filter(({ file }) => file.uuid === uuid),
      map(({ stored }) => stored),
      takeUntil(this.core.on('logout')),
    );
    return firstValueFrom(ended, { defaultValue: undefined }).finally(() =>
      this.awaited.delete(uuid),
    );
  }

  /** Upload requests of the user's held files, oldest first. */
  async uploadRequests(): Promise<HeldUploadRequest[]> {
    return (await this.waiting()).filter(({ note }) => !note.isDeleted).map(({ item }) => item);
  }

  /** The user's held files with their notes, oldest first, without those whose first upload is still under way. */
  async waiting(): Promise<Held[]> {
    const [tries, held] = await Promise.all([
      this.work.firstTries.marks(),
      this.work.read('uploadRequests'),
    ]);
    return held.filter(({ note }) => !tries.includes(note.mark));
  }

  /** Contents of a held file; null when the device has lost them. */
  async read({ filepath, type }: HeldFile): Promise<Contents | null> {
    const bytes = await this.device.read(filepath, type);
    if (!bytes) return null;
    const painting = await (await this.device.read(`${filepath}.json`))?.text();
    const origin = (await this.device.read(`${filepath}.origin`, type)) ?? undefined;
    return { bytes, origin, painting: painting ? JSON.parse(painting) : undefined };
  }

  /** Shows a held file to the client, or hides it. Resolves to false when the file isn't in the queue. */
  setShown(uuid: string, show_client: boolean): Promise<boolean> {
    return this.change(
      ({ item }) => item.files[0].uuid === uuid,
      (held) => revised(held, { ...held.item, files: [{ ...held.item.files[0], show_client }] }),
    );
  }

  /**
   * Removes a held file that the user has deleted. Resolves to false when it isn't in the queue. If the file has left the
   * device, the server may have it: the entry then stays, and the replay deletes the file there. The user may have picked
   * the same photo twice and deleted one: the files at the paths `kept` stay, though they look the same.
   */
  removeHeldFile(uuid: string, kept?: string[]): Promise<boolean> {
    const isMeant = ({ item, note }: Held) => item.files[0].uuid === uuid && !note.isDeleted;
    return this.remove(isMeant, currentOwner(this.http), (held) =>
      mayBeOnRecord(held) ? deletionOf(held, kept) : undefined,
    );
  }

  /** Removes the held files of a directory, for a line that is taken out of its estimate. */
  removeHeldDirectory(directory: string): Promise<boolean> {
    return this.remove(({ item }) => item.directory === directory);
  }

  /** An object URL of a held file's content; "" when there is none. */
  async getFileUrl(name: string, directory?: string): Promise<string> {
    const held = (await this.uploadRequests()).map(({ files }) => files[0]);
    const file = held.find((other) => other.directory === directory && other.fileName === name);
    const bytes = file && (await this.device.read(file.filepath, file.type));
    return bytes ? URL.createObjectURL(bytes) : '';
  }

  /** Moves the held files of one picker's branch to another, so that they are uploaded where its files go. */
  async move(from: string, key: string, uploadRequest: UploadRequest): Promise<void> {
    await this.change(
      ({ note }) => note.key === from && !note.path,
      (held) => {
        const { item, note } = revised(held, { ...held.item, uploadRequest });
        return { item, note: { ...note, key } };
      },
    );
  }

  /**
   * Removes held files with their bytes. Resolves to false when there are none. `deletion` may give an entry that takes the
   * place of a file's: with it, the replay deletes the file on the server.
   */
  async remove(
    isGone: (held: Held) => boolean,
    owner = currentOwner(this.http),
    deletion?: (held: Held) => Draft<HeldUploadRequest> | undefined,
  ): Promise<boolean> {
    const gone = await this.takeOut(isGone, owner, deletion);
    for (const held of gone) {
      this.ended$.next({ file: held.item.files[0] });
      this.removed$.next(held);
    }
    return !!gone.length;
  }

  /** Removes held files that nobody needs any more, such as the photos of a report that the server has. */
  async drop(uuids: string[], owner?: string): Promise<void> {
    if (uuids.length) await this.remove(({ item }) => uuids.includes(item.files[0].uuid), owner);
  }

  private async takeOut(
    isGone: (held: Held) => boolean,
    owner: string,
    deletion = (_: Held): Draft<HeldUploadRequest> | undefined => undefined,
  ): Promise<Held[]> {
    let gone: Held[] = [];
    const change = async (own: Held[]) => {
      gone = own.filter(isGone);
      for (const { item } of gone) await this.removeBytes(item.files[0].filepath);
      const deletions = gone.flatMap((held) => deletion(held) ?? []);
      return gone.length ? [...own.filter((held) => !gone.includes(held)), ...deletions] : own;
    };
    await this.work.edit('uploadRequests', change, owner);
    return gone;
  }

  private change(
    fits: (held: Held) => boolean,
    change: (held: Held) => Draft<HeldUploadRequest>,
  ): Promise<boolean> {
    const isChanged = (held: Held) => fits(held) && !this.work.firstTries.endOf(held.note.mark);
    return this.work.edit('uploadRequests', (own) =>
      own.some(isChanged) ? own.map((held) => (isChanged(held) ? change(held) : held)) : own,
    );
  }

  private async writeContents(
    filepath: string,
    { bytes, painting, origin }: Contents,
    isNew: boolean,
  ): Promise<void> {
    if (isNew) await this.removeBytes(filepath); // the app may have ended before it had stored the entry of such a file
    if (painting) await this.writeBytes(`${filepath}.json`, new Blob([JSON.stringify(painting)]));
    if (origin && isNew) await this.writeBytes(`${filepath}.origin`, origin);
    await this.writeBytes(filepath, bytes);
  }

  private writeBytes(filepath: string, bytes: Blob): Promise<void> {
    return this.store.withRoom(() => this.device.write(filepath, bytes));
  }

  private async removeBytes(filepath: string): Promise<void> {
    for (const end of ['', '.json', '.origin']) await this.device.remove(filepath + end);
  }
}

/** What the queue notes of an upload without an answer, so that the replay finds out whether the server has the file. */
async function noteOfTry(bytes: Blob, mark?: string): Promise<Partial<Note>> {
  const sent = await digestOfBytes(bytes);
  return { sent, firstTry: mark ? { mark, sent } : undefined };
}

/** A path on the device that no other held file has. */
function freePath(held: Held[], folder: string, fileName: string, uuid: string): string {
  const filepath = `${folder}/${fileName}`;
  const isTaken = held.some(({ item }) => item.files[0].filepath === filepath);
  return isTaken ? `${folder}/${uuid}/${fileName}` : filepath;
}

/** The note of a newer version of a held file. */
function noteOfNewer(
  older: Held,
  item: HeldUploadRequest,
  { seen = [], refusal, mark, isTried }: Partial<Note> = {},
): Partial<Note> {
  const { note } = revised(older, item);
  return {
    ...note,
    // Olivia draws a line on a picture, gets no answer, and adds a circle. If the server has the line now, it is hers, and no
    // clash. So the note keeps the picture as she saw it at first, and each of her versions that may have arrived.
    ...(older.note.seen && { seen: [...older.note.seen, ...seen.slice(1)] }),
    ...(refusal !== undefined && { refusal }),
    // the upload of this version may be under way: see `holdDuringTry`
    ...(mark && { mark, isTried }),
  };
}

/** Whether the server may have added a held file to its record, although no answer has said so. */
const mayBeOnRecord = ({ item, note }: Held) =>
  note.sent !== undefined && isOfRecord(item.uploadRequest.requestUrl);

/** The entry that deletes a file on the server. Its new mark tells it from the upload that may still be under way. */
function deletionOf(held: Held, kept?: string[]): Draft<HeldUploadRequest> {
  const { item, note } = revised(held, held.item);
  return { item, note: { ...note, isDeleted: true, kept } };
}

/**
 * Reads the contents of a file for the queue. A picture that the server doesn't have yet is sent as it looks now, with what
 * was drawn on it. With any other, the drawing stays apart, so that it can be changed later.
 */
export async function contentsOf(file: MediaFile, isEdited = false): Promise<Contents> {
  const bytes = await asyncUrlToBlob(file.editedUrl || file.url || '');
  const isOnServer = !!serverPathOf(file.serverUrl);
  if (!isEdited || (file.notDownloaded && !isOnServer)) return { bytes };
  const painting = { objects: file.objects, paint_id: file.paintId };
  if (isOnServer || !file.url) return { bytes, painting };
  return { bytes, painting, origin: await asyncUrlToBlob(file.url) };
}
