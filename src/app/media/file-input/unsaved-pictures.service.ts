import { ApplicationRef, inject, Service, signal } from '@angular/core';
import { fileUrl, releaseFileUrl, stringIsObjectUrl } from '../../core/bytes';
import { newFileKey } from '../../core/files';
import type { MediaFile } from '../../core/media-file';
import { KeptInputService } from '../../offline/input/kept-input.service';
import type { UploadRequest } from '../../offline/queue/sync-endpoints';
import { idOf, kindOf, withServerIds } from '../../offline/queue/temporary-ids';
import { IDS_LIST } from '../../offline/queue/waiting-lists';
import { WaitingWorkService } from '../../offline/queue/waiting-work.service';

/**
 * A picked file with its content, and what the user has drawn on it so far. One without `ext` hasn't been read and scaled
 * down yet.
 */
export type UnsavedPicture = Pick<MediaFile, 'uuid' | 'name' | 'ext' | 'type' | 'url' | 'objects'>;

/** How a file is stored; `isSaved` is that of its batch. */
type StoredPicture = UnsavedPicture & Pick<Batch, 'isSaved'>;

/** Files that the user has picked together. */
export interface Batch {
  /** Name of the record or the form that gets the files; "" for one that can't be found again. */
  readonly place: string;
  files: UnsavedPicture[];
  /** Whether the user has saved them in the editor, so that they only have to be uploaded. */
  isSaved?: boolean;
  /** Whether the files only wait on the device until the user comes back to their record. */
  isLeft?: boolean;
}

/**
 * Keeps pictures on the device from when they are picked or taken until their record has them or the user gives them up:
 * a phone may end the app while they are in the image editor.
 */
@Service()
export class UnsavedPicturesService {
  private readonly app = inject(ApplicationRef);
  private readonly kept = inject(KeptInputService);
  private readonly work = inject(WaitingWorkService);
  /** All that is stored at the places where a batch is open, as the files of a place are stored together. */
  private readonly batches = new Set<Batch>();
  /** The places at which this service is looking for what was left there. Nothing is stored at these meanwhile. */
  private readonly loading = new Map<string, Promise<void>>();
  private readonly unread = new WeakMap<File, UnsavedPicture>();
  /** Changes when an input should look again for what was left at its place. */
  readonly passedOn = signal(0);

  /** Stores the files of a batch as they are now, and those that are still to be read. */
  keep(batch: Batch, files: UnsavedPicture[], unread: File[] = []): void {
    if (!batch.place) return;
    const before = batch.files;
    batch.files = [...files.map(recordOf), ...unread.map((file) => this.recordOfUnread(file))];
    if (!this.isOpen(batch.place)) void this.load(batch.place);
    this.batches.add(batch);
    this.store(batch.place);
    const isGone = ({ url }: UnsavedPicture) =>
      stringIsObjectUrl(url) && !batch.files.some((file) => file.url === url);
    const gone = before.filter(isGone);
    const release = () => gone.forEach(({ url }) => releaseFileUrl(url!));
    if (gone.length) void this.settled().then(release);
  }

  /** Stores files as they will be uploaded now. Their upload may arrive without the app learning of it. */
  save(batch: Batch, files: MediaFile[]): void {
    if (!this.batches.has(batch)) return;
    batch.isSaved = true;
    const asShown = (file: MediaFile) => ({
      ...recordOf(file),
      url: file.editedUrl || file.url,
      objects: undefined,
    });
    this.keep(batch, files.map(asShown));
  }

  /** Resolves when the device has stored what was given to `keep`, or can't. */
  async settled(): Promise<void> {
    await Promise.all(this.loading.values());
    await this.kept.settled();
  }

  /** Removes a file once the screen that has just got it, such as a form, has stored it with its other input. */
  async handOver(batch: Batch, file: MediaFile): Promise<void> {
    if (!this.batches.has(batch)) return;
    this.app.tick(); // runs the screen's effects
    await this.settled();
    this.drop(batch, [file]);
  }

  /** Removes files that the user has given up, or that another part of the app has stored. */
  drop(batch: Batch, files: Pick<MediaFile, 'uuid'>[] = batch.files): void {
    if (!this.batches.has(batch)) return;
    const gone = new Set(files.map(({ uuid }) => uuid));
    batch.files = batch.files.filter(({ uuid }) => !gone.has(uuid));
    if (!batch.files.length) this.batches.delete(batch);
    this.store(batch.place);
  }

  /** Gives files that the user has saved to the input that has taken the place of the one they were picked in. */
  passOn(batch: Batch, files: MediaFile[]): void {
    this.save(batch, files);
    this.leave(batch);
    this.passedOn.update((count) => count + 1);
  }

  /** Leaves the files on the device until the user comes back to their record. */
  leave(batch: Batch): void {
    batch.isLeft = true;
  }

  /**
   * Finds what the user has left in the editor at one of these places, and what was to be uploaded. While other files of
   * the place are in the editor, those that were left there stay where they are.
   */
  async find(places: string[]): Promise<Batch[]> {
    for (const place of places) {
      if (!this.isOpen(place)) await this.load(place);
      const isBusy = this.isOpen(place);
      const found = this.at(place).filter(({ isLeft, isSaved }) => isLeft && (isSaved || !isBusy));
      for (const batch of found) batch.isLeft = false;
      if (found.length || isBusy) return found;
    }
    return [];
  }

  /**
   * Finds the first of these records whose pictures were left in the editor, or are still to be uploaded. They come back when its
   * own screen opens.
   */
  async firstLeft(requests: UploadRequest[]): Promise<UploadRequest | undefined> {
    if (!(await this.kept.hasAny(pictures('')))) return undefined;
    for (const request of requests) {
      for (const place of await this.placesOf(request)) {
        if (!this.isOpen(place)) await this.load(place);
        if (this.at(place).some(({ isLeft }) => isLeft)) return request;
      }
    }
    return undefined;
  }

  /** Reads what was left at a place, as what is stored there next would overwrite it. */
  private load(place: string): Promise<void> {
    const known = this.loading.get(place);
    if (known) return known;
    for (const batch of this.at(place)) this.batches.delete(batch); // the device has them
    const loading = this.readLeft(place)
      .catch((error) => {
        console.error(error);
        return true; // what can't be read now stays on the device
      })
      .then((isEmpty) => {
        this.loading.delete(place);
        if (!isEmpty || this.at(place).length) this.store(place);
      });
    this.loading.set(place, loading);
    return loading;
  }

  /** Adds the files that were left at a place to the batches. Resolves to whether the device had none. */
  private async readLeft(place: string): Promise<boolean> {
    const kept = await this.kept.read<StoredPicture[]>(pictures(place));
    if (!kept) return true;
    // the app may have ended right after the queue had got them
    const queue = await this.work.read('uploadRequests').catch(() => []);
    const queued = queue.map(({ item }) => item.files[0].uuid);
    const open = this.at(place).flatMap(({ files }) => files.map(({ uuid }) => uuid));
    const others = new Set([...queued, ...open]);
    // without those whose content the device has lost
    const left = kept.filter(({ uuid, url }) => !others.has(uuid) && url?.startsWith('data:'));
    for (const isSaved of [true, false]) {
      const files = left.filter((file) => !!file.isSaved === isSaved);
      if (files.length) this.batches.add({ place, files, isSaved, isLeft: true });
    }
    return false;
  }

  /** The places of a record's files: that of its present ids, and that of the temporary ones it may have had before. */
  async placesOf(...requests: UploadRequest[]): Promise<string[]> {
    const known = await this.work.read(IDS_LIST).catch(() => []);
    const former = known.flatMap(({ item: { name, id } }) =>
      id ? [[`${kindOf(name)}_${id}`, Number(idOf(name))]] : [],
    );
    const places = requests.flatMap((request) => {
      const { requestUrl: path, requestPayload: body } = request;
      const before = withServerIds({ path, body }, Object.fromEntries(former));
      return [placeOf(request), placeOf({ ...request, requestPayload: before.body })];
    });
    return [...new Set(places)];
  }

  private recordOfUnread(file: File): UnsavedPicture {
    const { name, type } = file;
    const known = this.unread.get(file);
    const made = known ?? {
      uuid: newFileKey(),
      name,
      ext: '',
      type,
      url: fileUrl(file),
    };
    this.unread.set(file, made);
    return made;
  }

  private at(place: string): Batch[] {
    return [...this.batches].filter((batch) => batch.place === place);
  }

  private isOpen(place: string): boolean {
    return this.at(place).some(({ isLeft }) => !isLeft);
  }

  private store(place: string): void {
    if (this.loading.has(place)) return;
    const files = this.at(place).flatMap((batch): StoredPicture[] =>
      batch.files.map((file) => ({ ...file, isSaved: batch.isSaved })),
    );
    if (files.length) void this.kept.keep(pictures(place), files);
    else void this.kept.drop(pictures(place));
  }
}

/** The record of a file without what can be made anew. */
const recordOf = ({ uuid, name, ext, type, url, objects }: UnsavedPicture): UnsavedPicture => ({
  ...{ uuid, name, ext, type, url, objects },
});

const pictures = (place: string) => `pictures ${place}`;

/** Name of the record to which a request uploads files. An estimate keeps it when it is saved for the first time. */
export function placeOf({ requestUrl, requestPayload }: UploadRequest): string {
  const { client_id: _, estimate_id: __, ...ids } = requestPayload;
  return [requestUrl.replace('preupload', 'upload'), ...Object.values(ids)].join(' ');
}
