import { InjectionToken } from '@angular/core';

export type PlatformName = 'web' | 'ios' | 'android';

// the phone's shell puts this on the window before any script of the page runs
const shell = (
  globalThis as { Capacitor?: { isNativePlatform?(): boolean; getPlatform?(): PlatformName } }
).Capacitor;

/** Whether the app runs as an installed phone app, and not in a browser. */
export const isNative: boolean = shell?.isNativePlatform?.() ?? false;

export const platformName: PlatformName = (isNative && shell?.getPlatform?.()) || 'web';

export const PLATFORM = new InjectionToken<PlatformName>('platform', {
  factory: () => platformName,
});
