import { InjectionToken } from '@angular/core';
import { isNative } from './platform';

/** Files that the user takes out of the app. */
export interface DownloadsAbility {
  /** Whether the app may put files among the user's own; asks him when it has to. */
  permit(): Promise<boolean>;
  /** A browser downloads the file. A phone keeps it among the user's files, and shows it. */
  deliver(name: string, bytes: Blob, openWithDefault: boolean): Promise<void>;
}

/** Milliseconds that a browser is given to take the bytes; Safari first asks the user. */
const TAKING_TIME = 60_000;

const browser: DownloadsAbility = {
  permit: async () => true,
  async deliver(download, bytes) {
    const href = URL.createObjectURL(bytes);
    Object.assign(document.createElement('a'), { href, download }).click();
    setTimeout(() => URL.revokeObjectURL(href), TAKING_TIME);
  },
};

const phone: DownloadsAbility = {
  permit: async () => (await import('./phone-files')).permitDownloads(),
  deliver: async (...file) => (await import('./phone-files')).saveAndOpen(...file),
};

export const DOWNLOADS = new InjectionToken<DownloadsAbility>('downloads', {
  factory: () => (isNative ? phone : browser),
});
