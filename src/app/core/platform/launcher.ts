import { InjectionToken } from '@angular/core';
import { isNative } from './platform';

export interface LauncherAbility {
  /** Opens an address in the app that handles its kind; false when there is none. */
  launch(url: string): Promise<boolean>;
}

// a page can't tell which apps there are
const browser: LauncherAbility = { launch: async () => false };

const phone: LauncherAbility = {
  async launch(url) {
    const { AppLauncher } = await import('@capacitor/app-launcher');
    return (await AppLauncher.openUrl({ url })).completed;
  },
};

export const LAUNCHER = new InjectionToken<LauncherAbility>('launcher', {
  factory: () => (isNative ? phone : browser),
});
