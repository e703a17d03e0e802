import { inject, Service } from '@angular/core';
import { SYSTEM_SETTINGS } from './platform/system-settings';

/** Opens the app's own page in the phone's settings, where refused permissions are granted. */
@Service()
export class SettingsService {
  private readonly settings = inject(SYSTEM_SETTINGS);

  /** Asks the phone to open the app's settings; does nothing in a browser. */
  openSettings(): Promise<void> {
    return this.settings.openApp();
  }
}
