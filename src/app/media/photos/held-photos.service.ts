import { computed, DestroyRef, inject, Injectable, signal } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { filter, Subject, take } from 'rxjs';
import { stringIsObjectUrl } from '../../core/bytes';
import { extensionOfName, fileType } from '../../core/files';
import { deepEqual } from '../../core/records';
import { isPreUpload } from '../../offline/files/held-file';
import { HeldFilesService } from '../../offline/files/held-files.service';
import { ImageBackupService } from '../../offline/files/image-backup.service';
import type { UploadedFile } from '../../offline/files/upload.model';
import { snapshot } from '../../offline/queue/offline-request';
import { ReplayService } from '../../offline/replay/replay.service';
import type { UploadRequest } from '../../offline/queue/sync-endpoints';
import type { HeldFile, HeldUploadRequest } from '../../offline/queue/waiting-work';
import { ConfigService } from '../../company/config.service';
import { applyReply } from '../file-input/file-input-rules';
import { pathOnServer } from '../gallery/gallery-item';
import type { MediaFile } from '../../core/media-file';

/** The files of one picker that wait on the device for the network. */
@Injectable()
export class HeldPhotosService {
  private readonly config = inject(ConfigService);
  private readonly held = inject(HeldFilesService);
  private readonly backups = inject(ImageBackupService);
  private readonly replay = inject(ReplayService);
  private readonly destroyRef = inject(DestroyRef);

  private readonly waiting = signal<MediaFile[]>([]);
  readonly files = this.waiting.asReadonly();
  /**
   * Whether one of the files is being uploaded. It is false while the server can't be reached or has refused them, as
   * nobody should wait for that.
   */
  readonly isSending = computed(
    () =>
      this.replay.isSending() &&
      this.replay
        .waiting()
        .some(
          ({ list, item, note }) =>
            list === 'uploadRequests' && note.refusal === undefined && this.find(item.files[0]),
        ),
  );
  /** Emits a file that was held before this picker opened, when it has reached the server. */
  readonly arrived$ = new Subject<MediaFile>();
  /** Emits a file that was held before the app started, when its upload has ended; also after the picker has closed. */
  readonly sentAhead$ = new Subject<{ file: MediaFile; stored?: UploadedFile }>();
  /** Emits a file that has been deleted, maybe in the list of waiting work. */
  readonly removed$ = new Subject<MediaFile>();

  private key = '';
  private request?: UploadRequest;
  private readonly restored = new Set<MediaFile>();
  /** Ended uploads by `uuid`, because a file may be sent while it is being read. */
  private readonly ends = new Map<string, UploadedFile | undefined>();

  constructor() {
    this.held.ended$.pipe(takeUntilDestroyed()).subscribe(({ file, stored }) => {
      this.ends.set(file.uuid, stored);
      this.end(file);
    });
    this.destroyRef.onDestroy(() => this.close());
  }

  /**
   * Whether the files belong to a new form, which has no record yet. Such files are shown only while the form lists
   * them.
   */
  get isOfForm(): boolean {
    return isPreUpload(this.request?.requestUrl ?? '');
  }

  /** Starts to hold files for a record, and returns their key. */
  open(request: UploadRequest | undefined, directory: string): string {
    this.close();
    this.request = request;
    this.key = this.backups.provideUniqBackupMapKey(request);
    if (request) this.openBranch(this.key, request, directory).catch(console.error);
    return this.key;
  }

  /** Adds or removes a held file. That of a form goes with the request that names it. */
  follow(file: MediaFile, isHeld: boolean): void {
    const others = this.files().filter((other) => other !== file);
    this.waiting.set(isHeld ? [...others, file] : others);
  }

  /** Removes a held file that another has replaced, as it would be sent with the form's record all the same. */
  drop(file: MediaFile): void {
    if (!this.isOfForm || !this.files().includes(file)) return;
    this.follow(file, false);
    this.held.removeHeldFile(file.uuid).catch(console.error);
  }

  /** Loads the contents of the held files in a list, and finds those that are held for the record. */
  async restore(listed: MediaFile[]): Promise<void> {
    const key = this.key;
    const local = listed.filter((file) => !pathOnServer(file));
    if (!local.length && (!this.request || this.isOfForm)) return;
    const ahead: MediaFile[] = [];
    const shown = this.files();
    const requests = await this.held.uploadRequests();
    // another tab has sent them, or the user has given them up there
    const isGone = (file: MediaFile) => !requests.some(({ files }) => isSameFile(file, files[0]));
    if (!this.isOfForm) for (const file of shown.filter(isGone)) this.follow(file, false);
    for (const request of requests) {
      const [held] = request.files;
      const given = local.find((file) => isSameFile(file, held));
      if (given ? this.files().includes(given) : this.find(held) || !this.isOwn(request)) continue;
      const contents = await this.held.read(held);
      if (this.destroyRef.destroyed || key !== this.key) return;
      if (!contents) continue;
      const known = this.find(held);
      if (known) this.follow(known, false);
      const file = this.show(given ?? recordOf(held), held, contents.bytes);
      this.restored.add(file);
      this.follow(file, true);
      if (this.ends.has(held.uuid)) this.end(held);
      else ahead.push(file);
    }
    const { isOfForm } = this;
    for (const file of ahead) {
      // a form's files go ahead only for a screen that waits for them
      if (isOfForm) void this.held.whenSent(file.uuid);
      const ended$ = this.held.ended$.pipe(filter((end) => end.file.uuid === file.uuid));
      ended$.pipe(take(1)).subscribe(({ stored }) => this.sentAhead$.next({ file, stored }));
    }
    if (isOfForm && ahead.length) void this.replay.sync();
  }

  private async openBranch(key: string, request: UploadRequest, directory: string): Promise<void> {
    // a record's key comes from its ids; that of a form is found again only through its branch
    if (this.isOfForm)
      await this.backups.addNewOfflineStoredImagesNamesBranch(key, request, directory);
    // An estimate has the key of the form in which it was made, whose branch may still be there: the estimate's new
    // pictures would wait for another save of that form.
    const branch = await this.backups.getOfflineStoredImagesNamesBranch(key);
    if (branch && !deepEqual(branch.uploadRequest, snapshot(request)))
      await this.backups.changeBranchUploadRequest(key, request);
  }

  private end(held: HeldFile): void {
    const [file, stored] = [this.find(held), this.ends.get(held.uuid)];
    if (!file) return;
    if (!stored) this.removed$.next(file);
    else if (this.restored.delete(file)) {
      applyReply(file, stored, this.config.url());
      this.arrived$.next(file);
    }
    this.follow(file, false);
  }

  private show(file: MediaFile, { uuid, filepath, show_client }: HeldFile, bytes: Blob): MediaFile {
    const url = URL.createObjectURL(bytes);
    const storedUrl = fileType(file.ext) === 'image' ? url : filepath;
    if (stringIsObjectUrl(file.editedUrl)) file.editedUrl = url;
    return Object.assign(file, { uuid, url, storedUrl, serverUrl: storedUrl, show_client });
  }

  private isOwn({ uploadRequest: { requestUrl, requestPayload } }: HeldUploadRequest): boolean {
    return (
      !this.isOfForm &&
      requestUrl === this.request?.requestUrl &&
      deepEqual(requestPayload, snapshot(this.request.requestPayload))
    );
  }

  private find({ uuid }: HeldFile): MediaFile | undefined {
    return this.files().find((file) => file.uuid === uuid);
  }

  private close(): void {
    this.waiting.set([]);
    this.restored.clear();
    if (this.isOfForm)
      this.backups.removeEmptyOfflineStoredImagesNamesBranch(this.key).catch(console.error);
  }
}

/**
 * Whether a listed file is the same as a held one. It doesn't compare `name`, as a phone gives all its photos the same.
 */
const isSameFile = ({ uuid, fileName, storedUrl }: MediaFile, held: HeldFile) =>
  uuid === held.uuid || fileName === held.fileName || storedUrl === held.filepath;

function recordOf({ uuid, name, fileName, type, show_client }: HeldFile): MediaFile {
  return { uuid, name, fileName, type, show_client, ext: extensionOfName(fileName) };
}
