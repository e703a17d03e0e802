import { InjectionToken } from '@angular/core';

export interface Fix {
  coords: { latitude: number; longitude: number; accuracy?: number };
  /** Milliseconds since the epoch. */
  timestamp: number;
}

export interface GeolocationAbility {
  /** Where the device is. Fails when the user refuses, or when the device can't tell in time. */
  fix(options: PositionOptions): Promise<Fix>;
}

const browser: GeolocationAbility = {
  async fix(options) {
    const { coords, timestamp } = await new Promise<GeolocationPosition>((resolve, reject) =>
      navigator.geolocation.getCurrentPosition(resolve, reject, options),
    );
    const { latitude, longitude, accuracy } = coords;
    return { coords: { latitude, longitude, accuracy }, timestamp };
  },
};

export const GEOLOCATION = new InjectionToken<GeolocationAbility>('geolocation', {
  factory: () => browser,
});
