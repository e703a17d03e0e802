import { InjectionToken } from '@angular/core';
import { isNative } from './platform';

/** Pages of the web that open beside the app. */
export interface BrowserAbility {
  /** In a new window, on a phone in the browser inside the app. */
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
