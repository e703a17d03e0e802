import { Component, computed, inject, input, untracked, viewChild } from '@angular/core';
import type { MediaFile } from '../../core/media-file';
import { areIdsEqual, deepEqual, isTemporaryId } from '../../core/records';
import { pathOnServer } from '../../media/gallery/gallery-item';
import type { FileLibraryConfig } from '../../media/library/library-copy';
import { PhotosComponent } from '../../media/photos/photos.component';
import { ConfigService } from '../../company/config.service';
import { createPayloadForDraftFilesWithPdf } from '../drafts/draft-files';
import { addFiles, completeFile, removeFile } from '../drafts/picked-files';
import { EstimateService } from '../estimate.service';
import { uploadRequestOf } from '../saving/estimate-payload';
import type { WorkingEstimate } from '../working-estimate.model';

/** The project's files: those of the lead, and the estimate's own. Each one stays with the estimate that it was picked for. */
@Component({
  selector: 'estimate-files',
  imports: [PhotosComponent],
  template: `
    @if (isShown()) {
      <photos
        hostComponent="estimateCreate"
        [photos]="photos()"
        [upload]="true"
        [uploadAlert]="true"
        [uploadRequest]="uploadRequest()"
        [directory]="'estimate' + estimate().leadId"
        [fileLibraryConfig]="fileLibraryConfig()"
        [allowedFileTypes]="{ video: true, pdf: true, doc: true, txt: true }"
        [galleryActions]="{
          allowDelete: true,
          allowDownload: true,
          allowEditing: true,
          allowHide: false,
        }"
        [deleteRequest]="{ method: 'get', url: '/files/:id/delete', urlParams: ['id'], body: {} }"
        [info]="estimate()._id ? { entityType: 'estimate', entityId: estimate()._id } : undefined"
        [showProjectEntity]="true"
        [uploadEnded]="onUploadEnded"
        [recordKept]="draftKept"
        [fileUploadedCallback]="onFileUploaded"
        [fileDeletedCallback]="onFileDelete"
        (filesAdded)="onFilesAdded($event)"
        (wChangePhotos)="write()"
      />
    }
  `,
})
export class EstimateFilesComponent {
  private readonly config = inject(ConfigService);
  private readonly estimates = inject(EstimateService);

  readonly estimate = input.required<WorkingEstimate>();
  private readonly strip = viewChild(PhotosComponent);
  readonly isUploading = computed(() => !!this.strip()?.isAdding());

  /** Whether files are shown. A lead that only the device has can't get any offline, if the server knows its client. */
  protected readonly isShown = computed(() => {
    const { clientId, leadId } = this.estimate();
    return this.config.online() || isTemporaryId(clientId) || !isTemporaryId(leadId);
  });
  /** The files as a new list whenever one was added, removed or uploaded. */
  protected readonly photos = computed(() => {
    this.state();
    return untracked(() => [...this.current().clientFiles]);
  });
  private readonly state = computed(() =>
    this.current()
      .clientFiles.map((file) => `${file.uuid} ${pathOnServer(file)}`)
      .join(),
  );

  protected readonly uploadRequest = computed(() => uploadRequestOf(this.estimate()), {
    equal: deepEqual,
  });
  protected readonly fileLibraryConfig = computed<FileLibraryConfig>(
    () => {
      const { _id, clientId, leadId } = this.estimate();
      if (_id) return { entityType: 'estimate', entityId: _id };
      const fileLibraryRequestUrl = '/files/:fileId/copyDraft/:clientId/:leadId';
      return { entityType: 'estimate', fileLibraryRequestUrl, clientId, leadId };
    },
    { equal: deepEqual },
  );

  protected onFilesAdded(files: MediaFile[]): void {
    const projectFileData = { entityType: 'estimate', entityId: this.estimate()._id };
    addFiles(this.current().clientFiles, files, { projectFileData });
    this.write();
  }

  /** Takes over an uploaded file. One from the company's library is added here, not by `onFilesAdded`. */
  protected readonly onFileUploaded = (file: MediaFile): void => {
    const { clientFiles } = this.current();
    const path = pathOnServer(file);
    const known = clientFiles.find(
      (one) => one.uuid === file.uuid || (path && pathOnServer(one) === path),
    );
    if (file.libraryFileData) {
      const { id, filepath, serverUrl } = file;
      if (known) Object.assign(known, { id, filepath });
      else clientFiles.push({ ...file, file: serverUrl, url: serverUrl, isNew: true });
    } else {
      const { _id: entityId } = this.estimate();
      // one that was added on the saved estimate's own page isn't known here until it has been sent
      if (!path || !(known ?? entityId)) return;
      if (!known)
        addFiles(clientFiles, [file], { projectFileData: { entityType: 'estimate', entityId } });
      completeFile(clientFiles, file);
    }
    this.write();
  };

  /** Takes over or removes a file when its upload has ended, also after the user has left the page. */
  protected readonly onUploadEnded = (file: MediaFile, isTaken: boolean): void => {
    if (isTaken) this.onFileUploaded(file);
    else this.onFileDelete(file.uuid);
  };

  protected readonly draftKept = () => this.estimates.saveDraft();

  protected readonly onFileDelete = (key: string, file?: MediaFile): void => {
    removeFile(this.current().clientFiles, key, file);
    this.write();
  };

  protected write(): void {
    const estimate = this.current();
    this.estimates.redraw();
    void this.estimates.setDraftField(createPayloadForDraftFilesWithPdf(estimate), estimate);
  }

  /** The estimate's present record: the user may have left it and opened it anew since the file was picked. */
  private current(): WorkingEstimate {
    const [own, open] = [this.estimate(), this.estimates.estimate()];
    const isSame = open && areIdsEqual(open.leadId, own.leadId) && open._id === own._id;
    return isSame ? open : own;
  }
}
