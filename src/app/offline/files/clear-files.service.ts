import { inject, Service } from '@angular/core';
import { DataStoreService } from '../../core/data-store.service';
import { DEVICE_FILES } from '../../core/platform/device-files';
import { readText } from '../stored-work';
import { ImageBackupService } from './image-backup.service';

/** Removes files and editor states when the user clears the cache. */
@Service()
export class ClearFilesService {
  private readonly store = inject(DataStoreService);
  private readonly device = inject(DEVICE_FILES);
  private readonly backups = inject(ImageBackupService);

  /** Removes cached files. The users' folders stay while a file of any user waits in them for its upload. */
  async clearCachedFiles(): Promise<void> {
    await this.backups.removeAllTmpStoredImagesThings();
    if (!(await readText(this.store, 'uploadRequests'))) await this.device.removeFolder('quorvin');
  }
}
