import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { AlertService } from '../../core/alert/alert.service';
import { isCompared } from '../../offline/calls';
import { type ChangeOutcome, ChangesService } from '../../offline/changes.service';
import { FileService } from '../../offline/files/file.service';
import { WaitingLibraryFiles } from '../library/waiting-library-files.service';
import { deleteCall, DeleteRequest, FileCall, FilesInfo, hideCall } from './file-calls';
import { type GalleryItem, kindOf } from './gallery-item';
import { PictureEditsService } from './picture-edits.service';

/**
 * Hides and deletes files, on the server and among those that wait for it. Each call returns false when nothing has
 * changed; the user has been told why.
 */
@Service()
export class FileChangesService {
  private readonly changes = inject(ChangesService);
  private readonly files = inject(FileService);
  private readonly copies = inject(WaitingLibraryFiles);
  private readonly edits = inject(PictureEditsService);
  private readonly alert = inject(AlertService);
  private readonly translate = inject(TranslateService);

  showClient(item: GalleryItem, show: boolean, info?: FilesInfo): Promise<boolean> {
    const call = hideCall(item.filepath ?? '', show, info);
    const send = () => call && this.changes.send(call.path, call.body);
    return this.change(item, send, (uuid) => this.files.setHeldFileShown(uuid, show));
  }

  /** `shown`: the files of the record, as the user sees them. */
  delete(
    item: GalleryItem,
    template?: DeleteRequest,
    fwId?: number,
    shown: GalleryItem[] = [],
  ): Promise<boolean> {
    if (item.libraryFileData) return this.copies.deleteCopy(item.libraryFileData, item.id);
    // after a lost answer the record may show the server's copy, too: the user deletes one of the two
    const kept = shown.flatMap((it) => (it !== item && it.filepath) || []);
    const call = deleteCall(item, template, fwId);
    const send = () => call && this.sendDeletion(item, call);
    return this.change(item, send, async (uuid) => {
      await this.files.removeHeldFile(uuid, kept);
      await this.edits.discard(item.filepath);
    });
  }

  /** Deletes a picture on the server only while it is what the user sees: somebody may have drawn on it since. */
  private async sendDeletion(item: GalleryItem, { path, body }: FileCall): Promise<ChangeOutcome> {
    const { filepath } = item;
    if (!filepath || !isCompared(path) || kindOf(item) !== 'image')
      return this.changes.send(path, body);
    const [seen, ...earlier] = await this.edits.seenOf(filepath);
    const outcome = await this.changes.update(path, { body, seen, earlier });
    if (outcome === 'failed') this.edits.showAnew(filepath);
    return outcome;
  }

  private async change(
    { uuid }: GalleryItem,
    send: () => Promise<ChangeOutcome> | undefined,
    changeHeld: (uuid: string) => Promise<unknown>,
  ): Promise<boolean> {
    try {
      if ((await send()) === 'failed') return false;
      if (uuid) await changeHeld(uuid);
      return true;
    } catch (error) {
      console.error('Error while changing a held file: ', error);
      this.alert.error(this.translate.instant('a.somethingWrong'));
      return false;
    }
  }
}
