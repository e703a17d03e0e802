import { inject, Service } from '@angular/core';
import { ChangesService } from '../../offline/changes.service';
import { deleteCall, DeleteRequest, FileCall, FilesInfo, hideCall } from './file-calls';
import type { GalleryItem } from './gallery-item';

/** Hides and deletes files. Each gives false when nothing has changed; the user has been told why. */
@Service()
export class FileChangesService {
  private readonly changes = inject(ChangesService);

  showClient(item: GalleryItem, show: boolean, info?: FilesInfo): Promise<boolean> {
    return this.send(hideCall(item.filepath ?? '', show, info));
  }

  delete(item: GalleryItem, template?: DeleteRequest, fwId?: number): Promise<boolean> {
    return this.send(deleteCall(item, template, fwId));
  }

  private async send(call?: FileCall): Promise<boolean> {
    return !call || (await this.changes.send(call.path, call.body)) !== 'failed';
  }
}
