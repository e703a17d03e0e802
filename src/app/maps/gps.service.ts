import { inject, Service, signal } from '@angular/core';
import { BehaviorSubject } from 'rxjs';
import { type Fix, GEOLOCATION } from '../core/platform/geolocation';

/** Knows where the device is, and whether the app may ask. */
@Service()
export class GpsService {
  private readonly geolocation = inject(GEOLOCATION);

  /** The last known position; 0, 0 while there is none. */
  readonly latitude = signal(0);
  readonly longitude = signal(0);
  /** Whether positions can be had, as far as the app knows. */
  readonly gps_allowed$ = new BehaviorSubject(false);

  /** Never fails: without a position it gives 0, 0. */
  async getCurrentPosition({ accurate = false } = {}): Promise<Fix> {
    try {
      const fix = await this.geolocation.fix({
        enableHighAccuracy: accurate,
        timeout: 20_000,
        maximumAge: 30_000,
      });
      this.latitude.set(fix.coords.latitude);
      this.longitude.set(fix.coords.longitude);
      this.gps_allowed$.next(true);
      return fix;
    } catch {
      this.gps_allowed$.next(false);
      return { coords: { latitude: 0, longitude: 0 }, timestamp: Date.now() };
    }
  }
}
