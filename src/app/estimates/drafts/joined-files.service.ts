import { inject, Service } from '@angular/core';
import { ConfigService } from '../../company/config.service';
import type { FileModel } from '../../company/models/file.model';
import type { MediaFile } from '../../core/media-file';
import { applyReply } from '../../media/file-input/file-input-rules';
import { HeldFilesService } from '../../offline/files/held-files.service';
import type { UploadedFile } from '../../offline/files/upload.model';
import { serverPathOf } from '../../offline/queue/save-body';
import { EstimateState } from '../estimate-state.service';
import { allLines } from '../lines/line-order';
import type { WorkingEstimate } from '../working-estimate.model';
import { completeFile } from './picked-files';

const pathOf = ({ file, filepath }: FileModel) => serverPathOf(filepath) || serverPathOf(file);

/**
 * Shows each photo of a draft once that was added to the estimate which another device has made of the draft. The replay may
 * bring it to the server while the user opens the estimate, which then lists it already, or not yet.
 */
@Service()
export class JoinedFiles {
  private readonly config = inject(ConfigService);
  private readonly state = inject(EstimateState);

  /** What the replay has sent since the app started, by the `uuid`s of the files. */
  private readonly sent = new Map<string, UploadedFile>();
  private estimate?: WorkingEstimate;
  private drafted = new Set<FileModel['uuid']>();

  constructor() {
    inject(HeldFilesService).ended$.subscribe(({ file: { uuid }, stored }) => {
      if (!stored?.filepath) return;
      this.sent.set(uuid, stored);
      if (this.drafted.has(uuid)) this.complete(uuid, stored);
    });
  }

  /** Whether a file was sent since the app started. */
  isSent(uuid = ''): boolean {
    return this.sent.has(uuid);
  }

  /** Follows the files of a draft that was added to this estimate. True if some of them are among those that are `waiting`. */
  follow(estimate: WorkingEstimate, draft: WorkingEstimate, waiting: string[]): boolean {
    this.estimate = estimate;
    this.drafted = new Set(listsOf(draft).flatMap((files) => files.map(({ uuid }) => uuid)));
    for (const [uuid, stored] of this.sent) if (this.drafted.has(uuid)) this.complete(uuid, stored);
    return waiting.some((uuid) => this.drafted.has(uuid));
  }

  private complete(uuid: string, stored: UploadedFile): void {
    const uploaded = { uuid } as MediaFile;
    applyReply(uploaded, stored, this.config.url());
    const isIt = (file: FileModel) => file.uuid === uuid;
    const isTwin = (file: FileModel) =>
      !isIt(file) && pathOf(file) === serverPathOf(stored.filepath);
    for (const files of listsOf(this.estimate!)) {
      if (!completeFile(files, uploaded)) continue;
      if (files.some(isTwin)) files.splice(files.findIndex(isIt), 1);
    }
    if (this.state.isOpen(this.estimate!)) this.state.redraw();
  }
}

const listsOf = ({ clientFiles, items }: WorkingEstimate): FileModel[][] => [
  clientFiles,
  ...allLines(items).map(({ files }) => files),
];
