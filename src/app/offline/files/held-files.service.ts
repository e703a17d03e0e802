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
   * Holds a file, or the newer version of one, and returns its path on the device. Fails when it can't be stored.
   * `cutOff`: an upload of the file has had no answer, and may have arrived; with its mark, if it was of this file
   * alone. `more` goes into the note of a new entry; its `owner` is for a file whose user has just been signed out.
   */
  async hold(
    file: MediaFile,
    { uploadRequest, directory, key }: Destination,
    { bytes, painting, origin }: Contents,
    cutOff?: { mark?: string },
    more?: Partial<Note>,
  ): Promise<string> {
    const owner = more?.owner ?? currentOwner(this.http);
    const folder = heldFolder(userOf(owner), directory);
    const { uuid, name, show_client = true } = file;
    const fileName = (file.fileName || name).split('?')[0];
    const path = painting && serverPathOf(file.serverUrl);
    // With its path known, `sent` would mean that the server shows these bytes. An edit is simply sent again.
    const sent = cutOff && !path ? await digestOfBytes(bytes) : undefined;
    const firstTry = sent && cutOff?.mark ? { mark: cutOff.mark, sent } : undefined;
    let filepath = `${folder}/${fileName}`;

    const change = async (own: Held[], others: Held[]) => {
      const older = own.find(
        ({ item, note }) =>
          !note.isDeleted && (item.files[0].uuid === uuid || (path && note.path === path)),
      );
      const isTaken = [...own, ...others].some(({ item }) => item.files[0].filepath === filepath);
      if (older) filepath = older.item.files[0].filepath;
      else if (isTaken) filepath = `${folder}/${uuid}/${fileName}`;

      if (!older) await this.removeBytes(filepath); // of a hold that was interrupted
      if (painting) await this.writeBytes(`${filepath}.json`, new Blob([JSON.stringify(painting)]));
      if (origin && !older) await this.writeBytes(`${filepath}.origin`, origin);
      await this.writeBytes(filepath, bytes);

      const type = bytes.type || (file.type ?? '');
      const files: [HeldFile] = [{ filepath, type, name, fileName, uuid, show_client, directory }];
      // what the queue has learnt about an older version's record holds for this one too
      const known = older?.item.uploadRequest;
      let request = known ?? snapshot(uploadRequest);
      if (path && (!known || isPreUpload(known.requestUrl))) request = paintRequest;
      const item = { uploadRequest: request, directory, files };
      const { note } = older ? revised(older, item) : { note: { key, sent, firstTry, ...more } };
      const rest = own.filter((held) => held !== older);
      // an earlier version of an edit may have arrived
      const seen = older?.note.seen && [...older.note.seen, ...(more?.seen ?? []).slice(1)];
      const { refusal, mark, isTried } = more ?? {};
      const news = {
        // a later version whose own upload is under way
        ...(mark && { mark, isTried }),
        ...(seen && { seen }),
        ...(path && { path }),
        ...(refusal !== undefined && { refusal }),
      };
      return [...rest, { item, note: { ...note, ...news } }];
    };
    await this.work.edit('uploadRequests', change, owner);
    return filepath;
  }

  /** Holds the photos that a call at this path names, unless a picker has held them already. */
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
   * Stores a file while its first upload is under way, for the case that the app is killed. Until then neither the
   * replay nor the screens see it. Returns the function that ends this; the file stays only if that is told so, or if
   * `hold` has kept it meanwhile.
   */
  async holdDuringTry(
    file: MediaFile,
    destination: Destination,
    contents: Contents,
    cutOff: { mark?: string },
    more: Partial<Note> & { owner: string },
  ): Promise<(stays: boolean) => Promise<void>> {
    const [{ owner }, mark] = [more, this.core.UUID()];
    const end = await this.work.firstTries.begin(mark);
    const note = { ...more, mark, isTried: true };
    await this.hold(file, destination, contents, cutOff, note).catch(console.error);
    return async (stays) => {
      const isIt = (held: Held) => held.note.mark === mark;
      if (!stays) await this.takeOut(isIt, owner).catch(console.error);
      await end();
    };
  }

  /** Resolves to the server's record of a held file once it has it; to undefined when the file or its user is gone. */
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

  /** The user's held files with their notes, oldest first. Those on their first try are left out. */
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

  /** Shows a held file to the client, or hides it. Resolves to false when the file isn't held, or no more. */
  setShown(uuid: string, show_client: boolean): Promise<boolean> {
    return this.change(
      ({ item }) => item.files[0].uuid === uuid,
      (held) => revised(held, { ...held.item, files: [{ ...held.item.files[0], show_client }] }),
    );
  }

  /**
   * Removes a held file that the user has deleted. Resolves to false when it isn't held. If its upload has left the
   * device, the server may have the file: the entry stays then, and the replay deletes the file there, but none of those at
   * the paths `kept`.
   */
  removeHeldFile(uuid: string, kept?: string[]): Promise<boolean> {
    const isIt = ({ item, note }: Held) => item.files[0].uuid === uuid && !note.isDeleted;
    return this.remove(isIt, currentOwner(this.http), (held) =>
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
    const file = held.find((it) => it.directory === directory && it.fileName === name);
    const bytes = file && (await this.device.read(file.filepath, file.type));
    return bytes ? URL.createObjectURL(bytes) : '';
  }

  /**
   * Removes held files with their bytes. Resolves to false when there are none. `deletion` gives the entry that a file
   * leaves, to be deleted on the server.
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

  /** Removes the held photos of a report that the server has taken, or that the user has given up. */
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
    const isMeant = (held: Held) => fits(held) && !this.work.firstTries.endOf(held.note.mark);
    return this.work.edit('uploadRequests', (own) =>
      own.some(isMeant) ? own.map((held) => (isMeant(held) ? change(held) : held)) : own,
    );
  }

  private writeBytes(filepath: string, bytes: Blob): Promise<void> {
    return this.store.withRoom(() => this.device.write(filepath, bytes));
  }

  private async removeBytes(filepath: string): Promise<void> {
    for (const end of ['', '.json', '.origin']) await this.device.remove(filepath + end);
  }

  // Part of the service's interface, not used by the app's screens.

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
 * Contents of a file for the queue. A picture that is only here goes up as it looks now; others keep drawings apart.
 */
export async function contentsOf(file: MediaFile, isEdited = false): Promise<Contents> {
  const bytes = await asyncUrlToBlob(file.editedUrl || file.url || '');
  const isOnServer = !!serverPathOf(file.serverUrl);
  if (!isEdited || (file.notDownloaded && !isOnServer)) return { bytes };
  const painting = { objects: file.objects, paint_id: file.paintId };
  if (isOnServer || !file.url) return { bytes, painting };
  return { bytes, painting, origin: await asyncUrlToBlob(file.url) };
}
