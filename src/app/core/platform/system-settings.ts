import { InjectionToken } from '@angular/core';
import { isNative } from './platform';

export interface SystemSettingsAbility {
  /** Opens the app's own page in the phone's settings. */
  openApp(): Promise<void>;
}

// a browser has no such page
const browser: SystemSettingsAbility = { openApp: async () => undefined };

const phone: SystemSettingsAbility = {
  async openApp() {
    const { AndroidSettings, IOSSettings, NativeSettings } =
      await import('capacitor-native-settings');
    await NativeSettings.open({
      optionAndroid: AndroidSettings.ApplicationDetails,
      optionIOS: IOSSettings.App,
    });
  },
};

export const SYSTEM_SETTINGS = new InjectionToken<SystemSettingsAbility>('system settings', {
  factory: () => (isNative ? phone : browser),
});
