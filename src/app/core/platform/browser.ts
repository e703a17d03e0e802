import { InjectionToken } from '@angular/core';
import { isNative } from './platform';

/** Opens web pages beside the app. */
export interface BrowserAbility {
  /** Opens a page in a new window, or on a phone in the browser inside the app. */
  openPage(url: string): Promise<void>;
}

const browser: BrowserAbility = {
  async openPage(url) {
    window.open(url, '_blank', 'noopener');
  },
};

const phone: BrowserAbility = {
  openPage: async (url) => (await import('@capacitor/browser')).Browser.open({ url }),
};

export const BROWSER = new InjectionToken<BrowserAbility>('browser', {
  factory: () => (isNative ? phone : browser),
});
