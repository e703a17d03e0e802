import { InjectionToken } from '@angular/core';
import { isNative } from './platform';

/** Saves files outside the app, for the user. */
export interface DownloadsAbility {
  /** Whether the app may save files among the user's own; asks the user if necessary. */
  permit(): Promise<boolean>;
  /** Gives a file to the user: a browser downloads it, a phone saves it among the user's files and shows it. */
  deliver(name: string, bytes: Blob, openWithDefault: boolean): Promise<void>;
}

/** Milliseconds until a download's object URL is revoked: Safari first asks the user. */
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
