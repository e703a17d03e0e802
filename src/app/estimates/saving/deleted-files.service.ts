import { inject, Service } from '@angular/core';
import { readFileAsDataURL } from '../../core/bytes';
import { AskService } from '../../offline/ask.service';
import { FileService } from '../../offline/files/file.service';
import { serverPathOf } from '../../offline/queue/save-body';
import { ConfigService } from '../../company/config.service';
import type { FileModel } from '../../company/models/file.model';
import { fullAddress } from '../../company/models/server-image';
import type { ServiceModel } from '../../company/models/service.model';
import { applyReply } from '../../media/file-input/file-input-rules';
import { SeenPicturesService } from '../../media/gallery/seen-pictures.service';
import { addFiles, completeFile, lineDirectory } from '../drafts/picked-files';
import { lineUpload } from '../line-editor/line-files';
import { allLines } from '../lines/line-order';
import { schemePath } from '../scheme/scheme-state';
import type { SchemeState, WorkingEstimate } from '../working-estimate.model';
import { isKnown, isPicked, uploadRequestOf } from './estimate-payload';

/** A file that the server has deleted with an estimate. */
export interface DeletedFile {
  name: string;
  path: string;
  /** Its content, if the page or the browser's cache still has it. */
  picture?: Blob;
  /** The record that listed it. Without one, it is the picture of the scheme. */
  file?: FileModel;
  /** The line that it belonged to, if it wasn't the estimate's own. */
  line?: ServiceModel;
}

/** Brings the pictures of a deleted estimate to the new one that is made of it. */
@Service()
export class DeletedFiles {
  private readonly ask = inject(AskService);
  private readonly config = inject(ConfigService);
  private readonly files = inject(FileService);
  private readonly seen = inject(SeenPicturesService);

  /** Finds what the server has deleted. `hasLead`: whether it still has the lead, and with it the lead's files. */
  async find(estimate: WorkingEstimate, hasLead: boolean): Promise<DeletedFile[]> {
    const read = async (deleted: DeletedFile): Promise<DeletedFile> => {
      const address = fullAddress(deleted.path, this.config.url());
      return { ...deleted, picture: await this.seen.read(address).catch(() => undefined) };
    };
    return Promise.all(deletedWith(estimate, hasLead).map(read));
  }

  /** Uploads the pictures for the new estimate, whose save claims them, and removes the deleted files from its lists. */
  async restore(estimate: WorkingEstimate, deleted: DeletedFile[]): Promise<void> {
    estimate.files = [];
    for (const { name, picture, file, line } of deleted) {
      const list = line ? line.files : estimate.clientFiles;
      if (file) list.splice(list.indexOf(file), 1);
      else if (await this.restoreScheme(estimate, picture)) continue;
      if (!picture) continue;
      const directory = line ? lineDirectory(line) : `estimate${estimate.leadId}`;
      const content = new File([picture], name, { type: picture.type });
      const show_client = file?.show_client ?? true;
      const read = await this.files.processFileToImageConversion(content, directory);
      const added = Object.assign(read, { show_client });
      addFiles(list, [added], line ? {} : { projectFileData: { entityType: 'estimate' } });
      await this.files.addFiles({
        files: [added],
        uploadRequest: line ? lineUpload(line, estimate) : uploadRequestOf(estimate),
        directory,
        cb: ({ data }) => {
          // one that waits for the network joins the estimate later
          if (!data?.[0]?.id) return;
          applyReply(added, data[0], this.config.url());
          completeFile(list, added);
        },
      });
    }
  }

  /** Gives the lead's drawing its picture again. False if there is no drawing any more: it went with the lead. */
  private async restoreScheme(estimate: WorkingEstimate, picture?: Blob): Promise<boolean> {
    const body = { lead_id: estimate.leadId };
    const { data } = await this.ask.post<SchemeState>('/estimates/scheme', body);
    estimate.scheme = data && picture ? { ...data, result: await readFileAsDataURL(picture) } : {};
    return !!data;
  }
}

/** The files that went with a deleted estimate. Its signature isn't missed, as the client signs the new one. */
function deletedWith(estimate: WorkingEstimate, hasLead: boolean): DeletedFile[] {
  const wasSaved = isKnown(estimate);
  const isDeleted = (file: FileModel) =>
    file.projectFileData?.entityType === 'lead' ? !hasLead : wasSaved && !isPicked(file);
  const listed = (file: FileModel, line?: ServiceModel): DeletedFile => {
    const path = serverPathOf(file.filepath) || serverPathOf(file.file);
    return { name: file.name ?? '', path, file, line };
  };
  const lines = allLines(estimate.items).filter(({ _id }) => wasSaved && _id);
  const files = [
    ...estimate.clientFiles.filter(isDeleted).map((file) => listed(file)),
    ...lines.flatMap((line) => line.files.map((file) => listed(file, line))),
  ].filter(({ path }) => path && !/signature|scheme/.test(path));
  const scheme = wasSaved && schemePath(estimate.scheme);
  return scheme ? [...files, { name: scheme.replace(/.*\//, ''), path: scheme }] : files;
}
