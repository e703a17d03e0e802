import {
  Component,
  computed,
  DestroyRef,
  inject,
  output,
  untracked,
  viewChild,
} from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import type { MediaFile } from '../../core/media-file';
import { pathOnServer } from '../../media/gallery/gallery-item';
import { PhotosComponent } from '../../media/photos/photos.component';
import { ImageBackupService } from '../../offline/files/image-backup.service';
import { ConfigService } from '../../company/config.service';
import { addFiles, completeFile, lineDirectory, removeFile } from '../drafts/picked-files';
import { sameLine } from '../lines/line-order';
import { formerUpload, lineUpload } from './line-files';
import { LinePart } from './line-part.base';

/** The line's photos, documents and recordings. They are uploaded at once, or held until there is a network. */
@Component({
  selector: 'line-files',
  imports: [PhotosComponent, TranslatePipe],
  template: `<photos
    [title]="'e.attachedFiles' | translate"
    [photos]="files()"
    [upload]="true"
    [uploadRequest]="uploadRequest()"
    [formerRequest]="formerRequest()"
    [directory]="directory(line())"
    [audioRecord]="!line().TI"
    [allowedFileTypes]="{ audio: true, doc: true, pdf: true, txt: true, video: true }"
    [galleryActions]="{
      allowDelete: true,
      allowDownload: true,
      allowEditing: config.online(),
      allowHide: false,
    }"
    [info]="{ service: line(), estimateId: estimateId() }"
    [deleteRequest]="
      estimateId() ? { url: '/files/:id/delete', urlParams: ['id'], body: {} } : undefined
    "
    [uploadEnded]="uploadEnded"
    [recordKept]="draftKept"
    (photosUploading)="keepNew()"
    (filesAdded)="add($event)"
    [fileDeletedCallback]="remove"
    (backupImagesKey$)="backupImagesKey = $event"
    (onViewPdf)="viewPdf.emit()"
  />`,
})
export class LineFilesComponent extends LinePart {
  private readonly backups = inject(ImageBackupService);
  private readonly destroyRef = inject(DestroyRef);
  protected readonly config = inject(ConfigService);

  readonly viewPdf = output();

  private readonly strip = viewChild.required(PhotosComponent);
  protected readonly directory = lineDirectory;
  protected backupImagesKey = '';
  private keyKept?: Promise<void>;
  private readonly opened = this.estimates.estimate();
  protected readonly estimateId = computed(() => this.estimates.estimate()?._id);
  protected readonly uploadRequest = computed(() => {
    const estimate = this.estimates.estimate();
    return estimate && lineUpload(this.line(), estimate);
  });
  protected readonly formerRequest = computed(() => {
    const estimate = this.estimates.estimate();
    return estimate && formerUpload(this.line(), estimate);
  });

  /** The line's files, as a new list when an upload has ended, as the strip otherwise keeps its own. */
  protected readonly files = computed(() => {
    this.arrived();
    return untracked(() => [...this.line().files]);
  });
  private readonly arrived = computed(() => this.live().files.filter(pathOnServer).length);

  finishAdding(): Promise<void> {
    return this.strip().finishAdding();
  }

  /**
   * Puts a new line into the draft as soon as a photo is picked for it: if the app ends in the image editor, the photo is found
   * again through its line. The line still goes if the user gives the photo up.
   */
  protected keepNew(): void {
    if (this.line().isNewItem) this.estimates.setDraftItem(this.line());
  }

  protected add(files: MediaFile[]): void {
    const line = this.line();
    addFiles(line.files, files);
    const branch = this.backups.determineLine(this.estimates.estimate()?.leadId);
    if (this.backupImagesKey && branch) {
      line.backupImagesKey = this.backupImagesKey;
      this.keyKept = this.backups.storePreuploadBackupImagesKey(this.backupImagesKey, branch);
      this.keyKept.catch(console.error);
    }
    this.change();
  }

  protected readonly remove = (key: string, file?: MediaFile): void => {
    // the user has gone on to another line or estimate
    if (this.destroyRef.destroyed) return file && this.uploadEnded(file, false);
    removeFile(this.line().files, key, file);
    this.change();
  };

  protected readonly draftKept = () => Promise.all([this.keyKept, this.estimates.saveDraft()]);

  /** Takes over or removes a file when its upload has ended, also after the user has left the line or its estimate. */
  protected readonly uploadEnded = (file: MediaFile, isTaken: boolean): void => {
    const open = this.estimates.estimate();
    const estimate = open?.leadId === this.opened?.leadId ? open : this.opened;
    const line = sameLine(estimate, this.line());
    if (!line) return;
    if (!isTaken) removeFile(line.files, file.uuid);
    else if (!completeFile(line.files, file)) return;
    this.estimates.setDraftItem(line, estimate);
    this.estimates.redraw();
  };
}
