import { InjectionToken } from '@angular/core';
import type { PermissionState } from '@capacitor/core';
import { isNative } from './platform';

export interface Fix {
  coords: { latitude: number; longitude: number; accuracy?: number };
  /** Time of the position in milliseconds since 1970. */
  timestamp: number;
}

export interface LocationPermissions {
  location: PermissionState;
  coarseLocation: PermissionState;
}

export interface GeolocationAbility {
  /** Finds where the device is. Fails when the user refuses, or when the device can't tell in time. */
  fix(options: PositionOptions): Promise<Fix>;
  /** Reads the location permissions. Fails while the phone's location is switched off, as `askPermissions` does. */
  permissions(): Promise<LocationPermissions>;
  askPermissions(): Promise<LocationPermissions>;
  /** Whether `fix` works without asking the user. */
  isAllowed(): Promise<boolean>;
}

/**
 * Error codes of a refused location: a browser's, then the phones' for a refusal and for a location that is switched
 * off.
 */
const REFUSALS: unknown[] = [
  1,
  ...['03', '07', '08', '09', '17'].map((n) => `OS-PLUG-GLOC-00${n}`),
];

/** Whether `fix` has failed for a reason that the user can put right in the settings. */
export function isLocationRefused(failure: unknown): boolean {
  const { code, message } = (failure ?? {}) as { code?: unknown; message?: unknown };
  return REFUSALS.includes(code) || message === 'location disabled';
}

// a browser asks by itself when the first position is wanted
const granted = async () => ({ location: 'granted', coarseLocation: 'granted' }) as const;

const browser: GeolocationAbility = {
  async fix(options) {
    const { coords, timestamp } = await new Promise<GeolocationPosition>((resolve, reject) =>
      navigator.geolocation.getCurrentPosition(resolve, reject, options),
    );
    const { latitude, longitude, accuracy } = coords;
    return { coords: { latitude, longitude, accuracy }, timestamp };
  },
  permissions: granted,
  askPermissions: granted,
  async isAllowed() {
    const permission = navigator.permissions?.query({ name: 'geolocation' });
    return (await permission?.catch(() => undefined))?.state === 'granted';
  },
};

const load = () => import('@capacitor/geolocation');

const phone: GeolocationAbility = {
  fix: async (options) => (await load()).Geolocation.getCurrentPosition(options),
  permissions: async () => (await load()).Geolocation.checkPermissions(),
  askPermissions: async () =>
    (await load()).Geolocation.requestPermissions({ permissions: ['location', 'coarseLocation'] }),
  async isAllowed() {
    const permissions = await phone.permissions().catch(() => undefined);
    return permissions?.location === 'granted' || permissions?.coarseLocation === 'granted';
  },
};

export const GEOLOCATION = new InjectionToken<GeolocationAbility>('geolocation', {
  factory: () => (isNative ? phone : browser),
});
