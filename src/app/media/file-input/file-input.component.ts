import {
  Component,
  computed,
  DestroyRef,
  effect,
  ElementRef,
  inject,
  input,
  output,
  OutputEmitterRef,
  signal,
  untracked,
  viewChild,
} from '@angular/core';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { AlertService } from '../../core/alert/alert.service';
import { asyncUrlToBlob } from '../../core/bytes';
import { fileType, isOnServer } from '../../core/files';
import { ModalService } from '../../core/modal/modal.service';
import { IconComponent } from '../../core/ui/icon.component';
import { holdRestartWhile } from '../../core/unsaved';
import { FileService } from '../../offline/files/file.service';
import { isOfRecord } from '../../offline/files/held-file';
import type { UploadReply } from '../../offline/files/upload.model';
import type { UploadRequest } from '../../offline/queue/sync-endpoints';
import { ConfigService } from '../../company/config.service';
import type { MediaFile } from '../../core/media-file';
import { withTimeLimit } from '../editor/time-limit';
import {
  applyReply,
  fitForCopies,
  isAccepted,
  plainHeic,
  releaseContent,
  withTrueName,
} from './file-input-rules';
import { Batch, placeOf, UnsavedPicture, UnsavedPicturesService } from './unsaved-pictures.service';

/** Number of uploaded pictures that stay in memory, so that they can be shown and edited without network. */
const KEPT_PICTURES = 20;
/** Milliseconds that picked pictures wait for the editor's code. */
const EDITOR_WAIT = 10_000;
/** Milliseconds that picked pictures wait until the device has stored them. */
const LONGEST_KEEPING = 2000;

export interface FilesChange {
  files: MediaFile[];
  action: 'add' | 'delete';
}

/**
 * A button that picks files from the device, passes pictures through the image editor, and uploads each file
 * separately.
 */
@Component({
  selector: 'app-file',
  imports: [IconComponent, TranslatePipe],
  host: { class: 'file-input' },
  template: `
    <button
      type="button"
      [class]="buttonClass()"
      [disabled]="disabled()"
      [attr.aria-disabled]="hasToWait() || null"
      [attr.aria-label]="'x.addFile' | translate"
      (click)="choose()"
    >
      <app-icon [name]="icon()" />
    </button>
    <input
      #chooser
      id="fileSelect"
      type="file"
      hidden
      [accept]="accept()"
      [multiple]="multiple()"
      (change)="pick(chooser)"
    />
  `,
})
export class FileInputComponent {
  readonly multiple = input(false);
  /** Allowed MIME types and extensions, joined by commas. */
  readonly accept = input('');
  /** Folder in which the device stores the files while there is no network. */
  readonly directory = input('');
  readonly buttonClass = input('ibtn');
  readonly icon = input('paperclip');
  readonly uploadRequest = input<UploadRequest>();
  /** Whether files are uploaded. Otherwise they are only reported. */
  readonly upload = input(true);
  /** Whether this input is inside the image editor, whose pictures must not open another one. */
  readonly cropperOpened = input(false);
  readonly disabled = input(false);
  readonly disableWhenUploading = input(false);
  /** Key under which the image editor stores the state of the pictures. */
  readonly backupImagesMapKey = input<string>();
  /**
   * Name of the form or message that gets the files, under which the device keeps pictures while they are in the image
   * editor; "" keeps nothing. By default they belong to the record of `uploadRequest`.
   */
  readonly keptAs = input<string>();
  /** The request that uploaded files to the record before it was saved for the first time, if it had another name then. */
  readonly formerRequest = input<UploadRequest>();
  /**
   * Called when an upload has ended, also after the user has left the screen, with whether the server has taken the
   * file. Not called for a removed file.
   */
  readonly uploadEnded = input<(file: MediaFile, isTaken: boolean) => void>();
  /** Called like `filesChange`, but also when the user has left the screen while the picked files were being read. */
  readonly filesChangeEvenAfterLeaving = input<(change: FilesChange) => void>();
  /** Resolves when the device has stored the record that names the files. Until then they count as uploading. */
  readonly recordKept = input<() => Promise<unknown>>();

  readonly filesChange = output<FilesChange>();
  /**
   * Emits a file when the server has it, or when the device holds it for later; in that case again when the server has
   * it.
   */
  readonly filesUploaded = output<MediaFile>();
  /** Emits a file whose upload has failed. The user has been told. */
  readonly uploadError = output<MediaFile>();

  private readonly alert = inject(AlertService);
  private readonly translate = inject(TranslateService);
  private readonly config = inject(ConfigService);
  private readonly modal = inject(ModalService);
  private readonly fileService = inject(FileService);
  private readonly unsaved = inject(UnsavedPicturesService);
  private readonly destroyRef = inject(DestroyRef);
  private readonly chooser = viewChild.required<ElementRef<HTMLElement>>('chooser');

  /** Where the device keeps pictures while they are in the image editor; "" for nowhere. */
  private readonly place = computed(() => {
    const request = this.upload() ? this.uploadRequest() : undefined;
    return this.keptAs() ?? (request ? placeOf(request) : '');
  });
  private readonly batch = signal<MediaFile[]>([]);
  /** Files that were removed. Their uploads may still be running, but aren't reported any more. */
  private readonly removed = new WeakSet<MediaFile>();
  /** Uploaded pictures that stay in memory, the oldest first. */
  private readonly kept: MediaFile[] = [];
  private readonly unread = signal(0);
  private readonly travelling = signal<MediaFile[]>([]);
  /** Number of picked files that are still being read, or are open in the image editor. */
  readonly reading = this.unread.asReadonly();
  readonly uploading = this.travelling.asReadonly();
  /** Whether files are being uploaded: from the pick until each is uploaded, held or has failed. */
  readonly isFilesUploading = computed(() => !!(this.reading() || this.uploading().length));
  protected readonly hasToWait = computed(
    () => this.disableWhenUploading() && this.isFilesUploading(),
  );

  constructor() {
    // what is still being read is nowhere else, if it comes from a camera
    holdRestartWhile(() => this.reading() > 0);
    effect(() => {
      const place = this.place();
      this.unsaved.passedOn();
      if (place) untracked(() => void this.resume(place).catch(console.error));
    });
    this.destroyRef.onDestroy(() => this.kept.splice(0).forEach(releaseContent));
  }

  /** Opens the system's file chooser. Must be called in the user's tap. */
  choose(): void {
    if (!this.hasToWait()) this.chooser().nativeElement.click();
  }

  /** Adds files as if the user had picked them. Resolves when the user has left the editor. */
  async readFiles(picked: File[]): Promise<void> {
    const files: MediaFile[] = [];
    const batch: Batch = { place: this.place(), files: [] };
    this.unread.update((count) => count + picked.length);
    // before they are read, as that keeps a phone busy
    const hasPictures = picked.some(({ type }) => type.startsWith('image/'));
    // the other files wait for the pictures in the editor
    const unread = hasPictures && !this.cropperOpened() ? picked : [];
    for (const place of unread.keys()) this.unsaved.keep(batch, [], unread.slice(0, place + 1));
    if (unread.length)
      await withTimeLimit(this.unsaved.settled(), LONGEST_KEEPING).catch(console.error);
    // one after the other: a phone has no memory for twenty photos at their full size
    for (const [place, file] of picked.entries()) {
      await this.read(file).then(
        (read) => files.push(read),
        () => this.alert.error(this.about('x.fileUnreadable', file)),
      );
      if (unread.length) this.unsaved.keep(batch, files, unread.slice(place + 1));
    }
    await this.finish(files, batch);
    this.unread.update((count) => count - picked.length);
  }

  /**
   * Opens the editor with what was in it when the app ended, or when its screen was closed, and uploads what the user had
   * saved there.
   */
  private async resume(place: string): Promise<void> {
    const request = this.keptAs() === undefined && this.uploadRequest();
    const requests = [request || [], this.formerRequest() ?? []].flat();
    const places = request ? await this.unsaved.placesOf(...requests) : [place];
    for (const batch of await this.unsaved.find(places)) {
      if (this.destroyRef.destroyed || place !== this.place()) this.unsaved.leave(batch);
      else await this.reopen(batch);
    }
  }

  private async reopen(batch: Batch): Promise<void> {
    const { length } = batch.files;
    this.unread.update((count) => count + length);
    const files: MediaFile[] = [];
    for (const file of batch.files) {
      await this.restore(file).then(
        (restored) => files.push(restored),
        () => this.alert.error(this.about('x.fileUnreadable', file)),
      );
    }
    this.unsaved.keep(batch, files);
    if (batch.isSaved) this.pushFiles(files, batch);
    else {
      if (files.length)
        this.alert.info({ text: this.translate.instant('x.inputIsBack'), unique: 'inputIsBack' });
      await this.finish(files, batch, true);
    }
    this.unread.update((count) => count - length);
  }

  private async restore({ uuid, name, ext, type, url = '', objects }: UnsavedPicture) {
    const picked = new File([await asyncUrlToBlob(url)], name, { type });
    if (!ext) return this.read(picked);
    const file = fitForCopies(picked);
    const restored = this.fileService.prepareImageFile(file, url, ext, uuid, this.directory());
    return objects ? Object.assign(restored, { objects }) : restored;
  }

  /** Adds files, pictures by way of the editor. */
  private async finish(files: MediaFile[], batch: Batch, isRestored = false): Promise<void> {
    const added = await this.edit(files, batch, isRestored);
    if (!added) return this.unsaved.leave(batch);
    const isAdded = ({ uuid }: UnsavedPicture) => added.some((file) => file.uuid === uuid);
    this.unsaved.drop(
      batch,
      batch.files.filter((file) => !isAdded(file)),
    );
    if (this.isReplaced()) this.unsaved.passOn(batch, added);
    else this.pushFiles(added, batch);
  }

  /**
   * Whether nobody would hear of an upload any more that needs the save of its record: a colleague has saved an estimate's
   * draft while a photo for it was in the editor, and the saved estimate has an input of its own.
   */
  private isReplaced(): boolean {
    const request = this.upload() && this.uploadRequest();
    const isHeard = !this.destroyRef.destroyed || !!this.filesChangeEvenAfterLeaving();
    return !isHeard && !!request && !isOfRecord(request.requestUrl);
  }

  private read(file: File): Promise<MediaFile> {
    const read = (it: File) =>
      this.fileService.processFileToImageConversion(fitForCopies(it), this.directory());
    return read(withTrueName(file)).catch((error) => {
      const plain = this.cropperOpened() ? undefined : plainHeic(file);
      if (!plain) throw error;
      return read(plain);
    });
  }

  addFromOutside(file: File): Promise<void> {
    return this.readFiles([file]);
  }

  /** Adds a picture that has been in the editor already. */
  async addEdited(picture: File): Promise<void> {
    const { fileService } = this;
    this.pushFiles([await fileService.processFileToImageConversion(picture, this.directory())]);
  }

  /** Gives up an upload. The file isn't reported any more, and isn't held either. */
  giveUp(file: MediaFile): void {
    this.removed.add(file);
    this.end(file);
  }

  protected pick(chooser: HTMLInputElement): void {
    const picked = [...(chooser.files ?? [])].filter((file) => this.isAllowed(file));
    chooser.value = ''; // the same file may be picked again
    void this.readFiles(picked);
  }

  private isAllowed(file: File): boolean {
    const limit = this.config.maxFileSize();
    if (!isAccepted(file, this.accept())) {
      this.alert.warning(this.about('x.fileKindRefused', file));
    } else if (limit && file.size > limit) {
      const megabytes = Number((limit / 1024 / 1024).toFixed(2));
      const text = `${this.translate.instant('a.maximalAllowedFileSizeIs')} ${megabytes}MB`;
      this.alert.warning({ text, unique: 'fileSize' });
    } else return true;
    return false;
  }

  private isForEditor({ ext }: MediaFile): boolean {
    // a HEIC photo that the browser can read is a PNG by now
    return fileType(ext) === 'image' && ext !== 'heic' && !this.cropperOpened();
  }

  /**
   * Opens the editor for picked pictures, and returns the files to add: pictures only if the user saves them, other
   * files in any case. Undefined if the editor was closed without the user's decision, and the device keeps all.
   */
  private async edit(
    files: MediaFile[],
    batch: Batch,
    isRestored: boolean,
  ): Promise<MediaFile[] | undefined> {
    const images = files.filter((file) => this.isForEditor(file));
    if (!images.length || !(await this.hasEditor())) return files;
    // several inputs of a screen may find pictures that were left in the editor
    while (this.fileService.openEditor) await this.fileService.openEditor;
    // the editor must not open over another screen
    if (this.destroyRef.destroyed) return isRestored ? undefined : files;
    let edited: MediaFile[] = [];
    const [multiple, key] = [this.multiple(), this.backupImagesMapKey()];
    const onUpload = (saved: MediaFile[]) => (edited = saved);
    const others = files.filter((file) => !images.includes(file));
    let isGivenUp = !batch.place;
    const keeper = {
      isRestored,
      keep: (pictures: MediaFile[]) => this.unsaved.keep(batch, [...others, ...pictures]),
      giveUp: () => (isGivenUp = true),
    };
    await this.fileService.openCropper(images, multiple, onUpload, undefined, true, key, keeper);
    if (!edited.length && !isGivenUp) return undefined;
    if (!multiple && edited.length) return edited;
    return [...others, ...edited];
  }

  /**
   * Whether the editor's code can be loaded. Without it, pictures are added unedited, as a photo can't always be taken
   * again.
   */
  private async hasEditor(): Promise<boolean> {
    try {
      await withTimeLimit(this.modal.prepare('imageEditor'), EDITOR_WAIT);
      return true;
    } catch (error) {
      console.error('Error while loading the image editor', error);
      this.alert.info({ text: this.translate.instant('x.addedUnedited'), unique: 'noEditor' });
      return false;
    }
  }

  private pushFiles(files: MediaFile[], batch?: Batch): void {
    if (!files.length) return;
    const request = this.upload() ? this.uploadRequest() : undefined;
    this.batch.set(files);
    if (request) this.travelling.update((others) => [...others, ...files]);
    this.reportChange({ files, action: 'add' });
    if (batch && request && isOfRecord(request.requestUrl)) this.unsaved.save(batch, files);
    for (const file of files) {
      const onKept = () => void (batch && this.unsaved.handOver(batch, file));
      if (request) void this.onUpload(file, request, onKept);
      else onKept();
    }
  }

  private async onUpload(
    file: MediaFile,
    uploadRequest: UploadRequest,
    onKept: () => void,
  ): Promise<void> {
    const isHeard = () => !this.destroyRef.destroyed && !this.removed.has(file);
    const errorHandler = () => {
      if (isHeard()) {
        this.uploadError.emit(file);
        this.fileDeletedCallback()?.(file.uuid);
        this.uploadErrorCallback()?.();
      }
      if (!this.removed.has(file)) this.uploadEnded()?.(file, false);
      this.end(file);
    };
    const cb = ({ data }: UploadReply) => {
      const entry = data?.[0];
      if (!entry) {
        this.alert.error(this.about('a.errorFileUploading', file));
        return errorHandler();
      }
      applyReply(file, entry, this.config.url());
      if (isOnServer(file.url, this.config.url())) this.keep(file);
      if (isHeard()) {
        this.filesUploaded.emit(file);
        this.fileUploadedCallback()?.(file);
      }
      const isTaken = isOnServer(file.serverUrl, this.config.url());
      if (isTaken && !this.removed.has(file)) this.uploadEnded()?.(file, true);
      const kept = this.recordKept()?.();
      if (kept) void kept.catch(console.error).then(() => this.end(file));
      else this.end(file);
    };
    try {
      const directory = this.directory();
      // whoever finds the file on the device after the end of the app must know that the server may have it
      const isFinal = isOfRecord(uploadRequest.requestUrl);
      if (isFinal)
        await withTimeLimit(this.unsaved.settled(), LONGEST_KEEPING).catch(console.error);
      await this.fileService.addFiles({
        files: [file],
        uploadRequest,
        directory,
        cb,
        errorHandler,
        onKept,
        mark: isFinal ? file.uuid : undefined,
      });
      // an upload that was cut off has been held after the user removed its file
      if (this.removed.has(file)) await this.fileService.removeHeldFile(file.uuid);
    } catch (error) {
      console.error('Error while adding files', error);
      cb({ status: false, data: [] });
    }
  }

  private keep(picture: MediaFile): void {
    this.kept.push(picture);
    const room = this.destroyRef.destroyed ? 0 : KEPT_PICTURES;
    while (this.kept.length > room) releaseContent(this.kept.shift()!);
  }

  private end(file: MediaFile): void {
    this.travelling.update((files) => files.filter((other) => other !== file));
  }

  private reportChange(change: FilesChange): void {
    this.report(this.filesChange, change);
    this.filesChangeEvenAfterLeaving()?.(change);
  }

  /** Emits an event, unless the screen has been left: an upload goes on even then. */
  private report<T>(event: OutputEmitterRef<T>, value: T): void {
    if (!this.destroyRef.destroyed) event.emit(value);
  }

  private about(key: string, { name }: { name: string }): string {
    return `${this.translate.instant(key)} ${name}`;
  }

  // Part of the component's interface, not used by the app's screens.

  /** Emits the `uuid` of a file that was removed or cleared. */
  readonly fileDeleted = output<string>();

  /** The files that the user picked last. */
  readonly files = this.batch.asReadonly();

  /** Removes the file at this index of `files`, with its copy on the device and its waiting upload. */
  async removeFile(index: number, _directory?: string, notify = true): Promise<void> {
    const file = this.files()[index];
    if (!file) return;
    this.removed.add(file);
    this.batch.update((files) => files.filter((other) => other !== file));
    this.end(file);
    await this.fileService.removeHeldFile(file.uuid);
    this.fileService.revokeBlobUrl(file);
    if (!notify || this.destroyRef.destroyed) return;
    this.fileDeleted.emit(file.uuid);
    this.fileDeletedCallback()?.(file.uuid);
  }

  /** Removes all files from the list, for instance once they are sent with a message. Their uploads go on. */
  clearInput(): void {
    for (const file of this.files()) {
      this.report(this.fileDeleted, file.uuid);
      this.fileService.revokeBlobUrl(file);
    }
    this.batch.set([]);
    this.travelling.set([]);
    this.reportChange({ files: [], action: 'delete' });
  }

  // Each of these is called right after its output: `filesUploaded`, `uploadError`, `fileDeleted`.
  readonly fileUploadedCallback = input<(file: MediaFile) => unknown>();

  readonly uploadErrorCallback = input<() => void>();

  /** Called when a file was removed, and also when its upload has failed. */
  readonly fileDeletedCallback = input<(uuid: string) => void>();
}
