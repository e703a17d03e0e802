import { inject, injectAsync, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { AlertService } from '../../core/alert/alert.service';
import { DataStoreService } from '../../core/data-store.service';
import { LocalStorageService } from '../../core/local-storage.service';
import { readStored, readText } from '../../offline/stored-work';
import { IDS_LIST, LAST_PLACE_KEY, notesKey, WORK_LISTS } from '../../offline/waiting-lists';
import { LOCATION_CONSENT_KEY } from '../onboarding/store-keys';

/** Work that waits for the network, and whose it is. */
const WAITING = [...WORK_LISTS, IDS_LIST].flatMap((key) => [key, notesKey(key)]);

/** Empties what the app keeps on the device. */
@Service()
export class ClearCacheService {
  private readonly store = inject(DataStoreService);
  private readonly storage = inject(LocalStorageService);
  private readonly alert = inject(AlertService);
  private readonly translate = inject(TranslateService);
  private readonly files = injectAsync(
    async () => (await import('../../offline/files/clear-files.service')).ClearFilesService,
  );

  /** Asks whether the user is sure; a second tap doesn't ask twice. */
  ask(onYes: () => void): void {
    const text = (key: string): string => this.translate.instant(key);
    this.alert.question({
      text: text('a.sureClearCache'),
      unique: 'clear_cache',
      buttons: [
        { text: text('c.yes'), class: '_danger', callback: onYes },
        { text: text('c.no'), class: '_light' },
      ],
    });
  }

  /**
   * What the user has answered about his position, the dark mode, and work that isn't sent yet stay. Fails when that
   * can't be read, and removes nothing then.
   */
  async clear(): Promise<void> {
    const kept = new Map<string, string>();
    const statuses =
      (await readStored<string[]>(this.store, 'wo_update_status_payload_holds')) ?? [];
    for (const key of [LOCATION_CONSENT_KEY, 'mode', LAST_PLACE_KEY, ...WAITING, ...statuses]) {
      const text = await readText(this.store, key);
      if (text) kept.set(key, text);
    }
    await this.store.clear();
    for (const [key, text] of kept) await this.store.set(key, text);
    const mode = kept.get('mode');
    if (mode) this.storage.setUnprefixed('mode', mode); // the page asks for it before the store is open
    await this.files()
      .then((files) => files.clearCachedFiles())
      .catch(console.error);
  }
}
