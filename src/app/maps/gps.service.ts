import { inject, Service, signal } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { BehaviorSubject } from 'rxjs';
import { AlertService } from '../core/alert/alert.service';
import { DataStoreService } from '../core/data-store.service';
import { type Fix, GEOLOCATION, type LocationPermissions } from '../core/platform/geolocation';
import { PLATFORM } from '../core/platform/platform';
import { SYSTEM_SETTINGS } from '../core/platform/system-settings';
import { LOCATION_CONSENT_KEY } from '../signin/onboarding/store-keys';
import { UserService } from '../signin/user.service';

/** Knows where the device is, and whether the app may ask. */
@Service()
export class GpsService {
  private readonly geolocation = inject(GEOLOCATION);
  private readonly platform = inject(PLATFORM);
  private readonly settings = inject(SYSTEM_SETTINGS);
  private readonly alert = inject(AlertService);
  private readonly store = inject(DataStoreService);
  private readonly translate = inject(TranslateService);
  private readonly users = inject(UserService);

  /** The last known position; 0, 0 while there is none. */
  readonly latitude = signal(0);
  readonly longitude = signal(0);
  /** Whether positions can be had, as far as the app knows. */
  readonly gps_allowed$ = new BehaviorSubject(false);

  /** The question about the phone's settings is on the screen. */
  private requestingPermission = false;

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

  /** A fresh position. Fails in a browser, for a user whom the company doesn't track, and without a fix. */
  async getCoordinates(): Promise<Fix['coords']> {
    if (this.platform === 'web' || !Number(this.users.user().permissions.GPS)) {
      throw new Error('Positions are not taken here');
    }
    const { coords } = await this.getCurrentPosition();
    if (!coords.latitude && !coords.longitude) throw new Error('There is no position');
    return coords;
  }

  /**
   * Asks the phone for the permission, if the user has agreed to that or the company tracks him. Gives the phone's
   * answer; true when the phone had nothing to be asked, false after a failure.
   */
  async requestPermission(): Promise<LocationPermissions | boolean | undefined> {
    if (this.platform === 'web') return this.geolocation.permissions();
    const hasAgreed = (await this.store.getJsonAsync(LOCATION_CONSENT_KEY)) === true;
    const isTracked = !!Number(this.users.user().permissions.GPS);
    if (!hasAgreed && !isTracked) return undefined;

    try {
      const { location } = this.note(await this.geolocation.permissions());
      if (location === 'denied' || location === 'prompt') {
        return this.note(await this.geolocation.askPermissions());
      }
      if (location === 'prompt-with-rationale' && isTracked)
        this.offerSettings().catch(console.error);
      return true;
    } catch {
      this.gps_allowed$.next(false);
      return false;
    }
  }

  private note(permissions: LocationPermissions): LocationPermissions {
    this.gps_allowed$.next(permissions.location !== 'denied');
    return permissions;
  }

  private async offerSettings(): Promise<void> {
    if (this.requestingPermission) return;
    this.requestingPermission = true;
    const isWanted = await this.alert.confirm(
      this.translate.instant('a.appNeedsLocationNoPermissionOpenSettings'),
      this.translate.instant('c.settings'),
      { text: this.translate.instant('c.cancel'), class: '_light' },
    );
    this.requestingPermission = false;
    if (!isWanted) return;
    await this.settings.openApp();
    this.note(await this.geolocation.permissions());
  }
}
