import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { AlertService } from '../../core/alert/alert.service';
import { DataStoreService } from '../../core/data-store.service';
import { LocalStorageService } from '../../core/local-storage.service';
import { readText } from '../../offline/stored-work';
import { LOCATION_CONSENT_KEY } from '../onboarding/store-keys';

/** Work that waits for the network, and whose it is. */
const WAITING = ['requests', 'post_requests', 'get_requests', 'uploadRequests'].flatMap((key) => [
  key,
  `${key}_owners`,
]);

/** Empties what the app keeps on the device. */
@Service()
export class ClearCacheService {
  private readonly store = inject(DataStoreService);
  private readonly storage = inject(LocalStorageService);
  private readonly alert = inject(AlertService);
  private readonly translate = inject(TranslateService);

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
    for (const key of [LOCATION_CONSENT_KEY, 'mode', ...WAITING]) {
      const text = await readText(this.store, key);
      if (text) kept.set(key, text);
    }
    await this.store.clear();
    for (const [key, text] of kept) await this.store.set(key, text);
    const mode = kept.get('mode');
    if (mode) this.storage.setUnprefixed('mode', mode); // the page asks for it before the store is open
  }
}
