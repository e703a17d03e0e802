/*
 * Tells which device the app runs on: a phone asks the Capacitor plugin, imported on demand, while
 * a browser answers by itself.
 */
import { InjectionToken } from '@angular/core';
import { isNative, PlatformName } from './platform';

/**
 * A browser fills in `platform` alone, so readers must cope with the other fields being undefined.
 */
export interface DeviceInfo {
  platform: PlatformName;
  model?: string;
  osVersion?: string;
  iOSVersion?: number;
  androidSDKVersion?: number;
}

export interface DeviceAbility {
  info(): Promise<DeviceInfo>;
  /** Identifier of this device; in a browser the current time. */
  id(): Promise<string>;
}

const browser: DeviceAbility = {
  info: async () => ({ platform: 'web' }),
  // Differs from call to call.
  id: async () => String(Date.now()),
};

const phone: DeviceAbility = {
  info: async () => (await import('@capacitor/device')).Device.getInfo(),
  id: async () => (await (await import('@capacitor/device')).Device.getId()).identifier,
};

export const DEVICE = new InjectionToken<DeviceAbility>('device', {
  factory: () => (isNative ? phone : browser),
});
