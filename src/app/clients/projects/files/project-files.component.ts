import { Component, computed, inject, input } from '@angular/core';
import type { MediaFile } from '../../../core/media-file';
import { areIdsEqual, deepEqual } from '../../../core/records';
import { pathOnServer } from '../../../media/gallery/gallery-item';
import { PhotosComponent } from '../../../media/photos/photos.component';
import { ConfigService } from '../../../company/config.service';
import {
  addFile,
  formatSingleProjectFile,
  removeFile,
  shownPaths,
  showToClient,
} from '../project-files';
import type { Project, ProjectStage } from '../project.model';
import { ProjectService } from '../project.service';
import { filesTarget, FilesTarget } from './stage-files';

/**
 * All files of the open project, as the tab of one of its records shows them: new ones join that record, and those that
 * are marked appear in its document for the client. Files that are being uploaded, or held on the device, are added by
 * the strip itself.
 */
@Component({
  selector: 'project-files',
  imports: [PhotosComponent],
  template: `
    @for (target of targets(); track target.stage + target.id) {
      <photos
        [photos]="photos()"
        [upload]="target.canAdd"
        [uploadAlert]="true"
        [uploadRequest]="target.request"
        [directory]="target.stage + target.id"
        [fileLibraryConfig]="{ entityType: target.stage, entityId: target.id }"
        [allowedFileTypes]="target.allowed"
        [galleryActions]="{
          allowDelete: true,
          allowDownload: true,
          allowEditing: true,
          allowHide: stage() !== 'lead',
        }"
        [deleteRequest]="{ method: 'post', url: '/files/:id/delete', urlParams: ['id'], body: {} }"
        [info]="{ entityType: target.stage, entityId: target.id }"
        [showProjectEntity]="true"
        [fileUploadedCallback]="target.uploaded"
        [fileDeletedCallback]="target.deleted"
        [uploadEnded]="target.ended"
        [visibilityChanged]="target.shown"
      />
    }
  `,
})
export class ProjectFilesComponent {
  private readonly config = inject(ConfigService);
  private readonly projects = inject(ProjectService);

  readonly stage = input.required<ProjectStage>();

  private readonly target = computed(
    () => {
      const project = this.projects.project();
      const invoice = this.projects.invoiceId();
      return project && filesTarget(project, this.stage(), this.config.online(), invoice);
    },
    { equal: deepEqual },
  );
  /**
   * The record that gets new files, with the strip's callbacks. Each record has a strip of its own, as an answer may
   * come when the user has gone on to another record.
   */
  protected readonly targets = computed(() => {
    const target = this.target();
    if (!target) return [];
    const uploaded = (file: MediaFile) => this.add(file, target);
    const ended = (file: MediaFile, isTaken: boolean) => isTaken && uploaded(file);
    const shown = (file: MediaFile, isShown: boolean) => this.show(file, isShown, target);
    const deleted = (_key: string, file?: MediaFile) =>
      file && this.change(target, (project) => removeFile(project, file));
    return [{ ...target, uploaded, ended, shown, deleted }];
  });

  private readonly shownPaths = computed(() => {
    const project = this.projects.project();
    return project && shownPaths(project, this.stage(), this.projects.invoiceId());
  });
  /** The project's files as copies, because the strip completes its records in place. */
  protected readonly photos = computed(() => {
    const shown = new Set(this.shownPaths());
    const isLead = this.stage() === 'lead';
    return this.projects.files().map((file) => ({
      ...file,
      show_client: shown.has(file.filepath ?? ''),
      galleryActions: { ...file.galleryActions, ...(isLead && { allowHide: false }) },
    }));
  });

  private add(file: MediaFile, target: FilesTarget): void {
    const filepath = pathOf(file);
    if (!filepath) return;
    const { id, uuid, name, fileName, show_client } = file;
    const { stage, id: entityId } = target;
    const raw = { id, name, filename: fileName, filepath };
    const data = { entityType: stage, entityId };
    const added = { ...formatSingleProjectFile(data, raw, this.config.url()), uuid };
    this.change(target, (project) => {
      const changed = addFile(project, added);
      return show_client ? showToClient(changed, stage, filepath, true, entityId) : changed;
    });
  }

  private show(file: MediaFile, isShown: boolean, target: FilesTarget): void {
    const path = pathOf(file);
    if (!path) return;
    this.change(target, (project) => showToClient(project, target.stage, path, isShown, target.id));
  }

  /** Changes the project if it is still open; otherwise its next load brings the change. */
  private change({ projectId }: FilesTarget, change: (project: Project) => Project): void {
    this.projects.update((project) =>
      areIdsEqual(project.lead._id, projectId) ? change(project) : project,
    );
  }
}

/** Path of a file; "" while only the device has it. A copy from the library is shown under the library's address. */
const pathOf = (file: MediaFile) =>
  file.libraryFileData ? (file.filepath ?? '') : pathOnServer(file);
