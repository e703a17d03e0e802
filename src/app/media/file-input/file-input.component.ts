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
import { IconComponent } from '../../core/ui/icon.component';
import { FileService } from '../../offline/files/file.service';
import type { UploadReply } from '../../offline/files/upload.model';
import type { UploadRequest } from '../../offline/sync-endpoints';
import { ConfigService } from '../../signin/config.service';
import type { MediaFile } from '../../core/media-file';
import { applyReply, fitForCopies, isAccepted, withTrueName } from './file-input-rules';

/** Takes files from the device, through the system's chooser, and uploads each by itself. */
@Component({
  selector: 'app-file',
  imports: [IconComponent, TranslatePipe],
  host: { class: 'file-input' },
  template: `
    <button
      #button
      type="button"
      [class]="buttonClass()"
      [disabled]="disabled()"
      [attr.aria-disabled]="hasToWait() || null"
      [attr.aria-label]="'x.addFile' | translate"
      (click)="hasToWait() || chooser.click()"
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
  /** MIME types and extensions, joined by commas. */
  readonly accept = input('');
  /** Where the device holds the files while there is no network. */
  readonly directory = input('');
  readonly buttonClass = input('ibtn');
  readonly icon = input('paperclip');
  readonly uploadRequest = input<UploadRequest>();
  /** False: the files are only reported. */
  readonly upload = input(true);
  /** True inside the image editor, whose pictures must not open another one. */
  readonly cropperOpened = input(false);
  readonly disabled = input(false);
  readonly disableWhenUploading = input(false);

  readonly filesChange = output<{ files: MediaFile[]; action: 'add' }>();
  /** The server has it, or the device holds it; a held file comes again when the server has it. */
  readonly filesUploaded = output<MediaFile>();
  /** The user has been told. */
  readonly uploadError = output<MediaFile>();

  private readonly alert = inject(AlertService);
  private readonly translate = inject(TranslateService);
  private readonly config = inject(ConfigService);
  private readonly fileService = inject(FileService);
  private readonly destroyRef = inject(DestroyRef);
  private readonly button = viewChild.required<ElementRef<HTMLElement>>('button');

  private readonly unread = signal(0);
  private readonly travelling = signal<MediaFile[]>([]);
  /** How many of the picked files aren't reported yet. */
  readonly reading = this.unread.asReadonly();
  readonly uploading = this.travelling.asReadonly();
  /** From the pick until each of its files is uploaded, held or has failed. */
  readonly isFilesUploading = computed(() => !!(this.reading() || this.uploading().length));
  protected readonly hasToWait = computed(
    () => this.disableWhenUploading() && this.isFilesUploading(),
  );

  focus(): void {
    this.button().nativeElement.focus();
  }

  /** As if they had been picked. */
  async readFiles(picked: File[]): Promise<void> {
    const files: MediaFile[] = [];
    this.unread.update((count) => count + picked.length);
    // one after the other: a phone has no memory for twenty photos at their full size
    for (const file of picked) {
      await this.fileService
        .processFileToImageConversion(fitForCopies(withTrueName(file)), this.directory())
        .then(
          (read) => files.push(read),
          () => this.alert.error(this.about('x.fileUnreadable', file)),
        );
    }
    this.pushFiles(files);
    this.unread.update((count) => count - picked.length);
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

  private pushFiles(files: MediaFile[]): void {
    if (!files.length) return;
    const request = this.upload() ? this.uploadRequest() : undefined;
    if (request) this.travelling.update((others) => [...others, ...files]);
    this.report(this.filesChange, { files, action: 'add' });
    if (request) for (const file of files) this.onUpload(file, request);
  }

  private onUpload(file: MediaFile, uploadRequest: UploadRequest): void {
    const cb = ({ data, message }: UploadReply) => {
      const entry = data?.[0];
      if (!entry || entry.error) {
        this.alert.error(message || this.about('a.errorFileUploading', file));
        return this.end(file, this.uploadError);
      }
      applyReply(file, entry, this.config.url());
      this.end(file, this.filesUploaded);
    };
    const errorHandler = () => this.end(file, this.uploadError);
    const directory = this.directory();
    this.fileService
      .addFiles({ files: [file], uploadRequest, directory, cb, errorHandler })
      .catch((error) => {
        console.error('Error while adding files', error);
        cb({ status: false, data: [] });
      });
  }

  private end(file: MediaFile, event: OutputEmitterRef<MediaFile>): void {
    this.report(event, file);
    this.travelling.update((files) => files.filter((other) => other !== file));
  }

  /** An upload goes on when its screen is left. */
  private report<T>(event: OutputEmitterRef<T>, value: T): void {
    if (!this.destroyRef.destroyed) event.emit(value);
  }

  private about(key: string, { name }: { name: string }): string {
    return `${this.translate.instant(key)} ${name}`;
  }
}
