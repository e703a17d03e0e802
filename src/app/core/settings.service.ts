import { inject, Service } from '@angular/core';
import { SYSTEM_SETTINGS } from './platform/system-settings';

/** The app's own page in the phone's settings, where refused permissions are granted. */
@Service()
export class SettingsService {
  private readonly settings = inject(SYSTEM_SETTINGS);

  /** Ends when the phone has been asked; does nothing in a browser. */
  openSettings(): Promise<void> {
    return this.settings.openApp();
  }
}
