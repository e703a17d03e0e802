import {
  Component,
  computed,
  DestroyRef,
  ElementRef,
  inject,
  input,
  output,
  OutputEmitterRef,
  signal,
  viewChild,
} from '@angular/core';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { AlertService } from '../../core/alert/alert.service';
import { fileType, isOnServer } from '../../core/files';
import { ModalService } from '../../core/modal/modal.service';
import { IconComponent } from '../../core/ui/icon.component';
import { holdRestartWhile } from '../../core/unsaved';
import { FileService } from '../../offline/files/file.service';
import type { UploadReply } from '../../offline/files/upload.model';
import type { UploadRequest } from '../../offline/sync-endpoints';
import { ConfigService } from '../../signin/config.service';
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

/** Number of uploaded pictures that stay in memory, so that they can be shown and edited without network. */
const KEPT_PICTURES = 20;
/** Milliseconds that picked pictures wait for the editor's code. */
const EDITOR_WAIT = 10_000;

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
  private readonly destroyRef = inject(DestroyRef);
  private readonly chooser = viewChild.required<ElementRef<HTMLElement>>('chooser');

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
    this.destroyRef.onDestroy(() => this.kept.splice(0).forEach(releaseContent));
  }

  /** Opens the system's file chooser. Must be called in the user's tap. */
  choose(): void {
    if (!this.hasToWait()) this.chooser().nativeElement.click();
  }

  /** Adds files as if the user had picked them. Resolves when the user has left the editor. */
  async readFiles(picked: File[]): Promise<void> {
    const files: MediaFile[] = [];
    this.unread.update((count) => count + picked.length);
    // one after the other: a phone has no memory for twenty photos at their full size
    for (const file of picked) {
      await this.read(file).then(
        (read) => files.push(read),
        () => this.alert.error(this.about('x.fileUnreadable', file)),
      );
    }
    this.pushFiles(await this.edit(files));
    this.unread.update((count) => count - picked.length);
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

  /**
   * Opens the editor for picked pictures, and returns the files to add: pictures only if the user saves them, other
   * files in any case.
   */
  private async edit(files: MediaFile[]): Promise<MediaFile[]> {
    // a HEIC photo that the browser can read is a PNG by now
    const images = files.filter(({ ext }) => fileType(ext) === 'image' && ext !== 'heic');
    if (!images.length || this.cropperOpened() || !(await this.hasEditor())) return files;
    // the editor must not open over another screen
    if (this.destroyRef.destroyed) return files;
    let edited: MediaFile[] = [];
    const [multiple, key] = [this.multiple(), this.backupImagesMapKey()];
    const onUpload = (saved: MediaFile[]) => (edited = saved);
    await this.fileService.openCropper(images, multiple, onUpload, undefined, true, key);
    if (!multiple && edited.length) return edited;
    return [...files.filter((file) => !images.includes(file)), ...edited];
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

  private pushFiles(files: MediaFile[]): void {
    if (!files.length) return;
    const request = this.upload() ? this.uploadRequest() : undefined;
    this.batch.set(files);
    if (request) this.travelling.update((others) => [...others, ...files]);
    this.reportChange({ files, action: 'add' });
    if (request) for (const file of files) void this.onUpload(file, request);
  }

  private async onUpload(file: MediaFile, uploadRequest: UploadRequest): Promise<void> {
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
      await this.fileService.addFiles({
        files: [file],
        uploadRequest,
        directory,
        cb,
        errorHandler,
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
