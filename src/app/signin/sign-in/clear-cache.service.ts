import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { AlertService } from '../../core/alert/alert.service';
import { DataStoreService } from '../../core/data-store.service';
import { injectLazy } from '../../core/inject-lazy';
import { DATA_PREFIX, kindOfKey, TRACKER_OWNER_KEY } from '../../core/stored-keys';
import { LOCATION_CONSENT_KEY } from '../onboarding/store-keys';

/** Keys that "Clear cache" keeps. The page reads the unprefixed colour mode before the store is open. */
const KEPT = [
  DATA_PREFIX + LOCATION_CONSENT_KEY,
  DATA_PREFIX + TRACKER_OWNER_KEY,
  DATA_PREFIX + 'mode',
  'mode',
];

/** Clears what the app stores on the device, except for waiting work. */
@Service()
export class ClearCacheService {
  private readonly store = inject(DataStoreService);
  private readonly alert = inject(AlertService);
  private readonly translate = inject(TranslateService);
  private readonly files = injectLazy(
    async () => (await import('../../offline/files/clear-files.service')).ClearFilesService,
  );

  /** Asks whether the user is sure; a double tap asks only once. */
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
   * Removes the keys one by one, so that waiting work stays in the store all the time. Fails when they couldn't be
   * removed.
   */
  async clear(): Promise<void> {
    const isGone = (key: string) =>
      !['work', 'file'].includes(kindOfKey(key)) && !KEPT.includes(key);
    if (!(await this.store.removeWhere(isGone))) throw new Error('The cache was not cleared');
    await this.files()
      .then((files) => files.clearCachedFiles())
      .catch(console.error);
  }
}
