import { inject, Service } from '@angular/core';
import { DataStoreService } from '../../core/data-store.service';
import { DEVICE_FILES } from '../../core/platform/device-files';
import { readText } from '../queue/stored-work';
import { ASIDE_KEY } from '../queue/waiting-lists';
import { ImageBackupService } from './image-backup.service';

/** Removes files and editor states when the user clears the cache. */
@Service()
export class ClearFilesService {
  private readonly store = inject(DataStoreService);
  private readonly device = inject(DEVICE_FILES);
  private readonly backups = inject(ImageBackupService);

  /**
   * Removes cached files. The users' folders stay while a file of any user waits in them for its upload, and while there is
   * a damaged list that may name one.
   */
  async clearCachedFiles(): Promise<void> {
    await this.backups.removeAllTmpStoredImagesThings();
    const isNeeded =
      (await readText(this.store, 'uploadRequests')) || (await this.store.keys(ASIDE_KEY)).length;
    if (!isNeeded) await this.device.removeFolder('quorvin');
  }
}
