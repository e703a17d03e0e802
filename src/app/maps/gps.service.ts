import { DestroyRef, inject, Service, signal } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { BehaviorSubject, merge } from 'rxjs';
import { type AlertAnswer, AlertService } from '../core/alert/alert.service';
import { CoreService } from '../core/core.service';
import { DataStoreService } from '../core/data-store.service';
import { APP_LIFE } from '../core/platform/app-life';
import { type Fix, GEOLOCATION, type LocationPermissions } from '../core/platform/geolocation';
import { PLATFORM } from '../core/platform/platform';
import { SYSTEM_SETTINGS } from '../core/platform/system-settings';
import { LOCATION_CONSENT_KEY } from '../signin/onboarding/store-keys';
import { UserService } from '../signin/user.service';
import { PositionReportingService } from './position-reporting.service';

/** Knows where the device is and whether the app may ask, and reports a phone's positions while the user works. */
@Service()
export class GpsService {
  private readonly geolocation = inject(GEOLOCATION);
  private readonly platform = inject(PLATFORM);
  private readonly settings = inject(SYSTEM_SETTINGS);
  private readonly alert = inject(AlertService);
  private readonly reporting = inject(PositionReportingService);
  private readonly store = inject(DataStoreService);
  private readonly translate = inject(TranslateService);
  private readonly users = inject(UserService);

  /** Latitude of the last known position; 0 while there is none, as is `longitude`. */
  readonly latitude = signal(0);
  readonly longitude = signal(0);
  /** Whether the app can get positions, as far as it knows. */
  readonly gps_allowed$ = new BehaviorSubject(false);
  /** The device's last answer about the location permissions. */
  readonly devicePermits$ = new BehaviorSubject<LocationPermissions | null>(null);
  /** Positions of the background tracker, also while the app is in the background. */
  readonly reported$ = this.reporting.positions$.asObservable();

  /** Whether the user is being asked to open the phone's settings. */
  private requestingPermission = false;
  private asking?: Promise<LocationPermissions | boolean | undefined>;

  constructor() {
    const core = inject(CoreService);
    merge(core.on('login'), core.on('locationConsent')).subscribe(() => void this.prepare());
    core.on('logout').subscribe(() => {
      this.latitude.set(0);
      this.longitude.set(0);
    });
    this.reporting.positions$.subscribe((fix) => this.notePosition(fix));
    this.reporting.denied$.subscribe(() => {
      this.gps_allowed$.next(false);
      this.offerSettings().catch(console.error);
    });
    // The user may come back from the phone's settings.
    const stopListening = inject(APP_LIFE).onActive((isActive) => {
      if (isActive && this.reporting.waitsForPermission) void this.checkPermissions();
    });
    inject(DestroyRef).onDestroy(stopListening);
    void this.prepare();
  }

  /** Returns the device's position. Never fails: without a position it returns 0, 0. */
  async getCurrentPosition({ accurate = false } = {}): Promise<Fix> {
    try {
      const fix = await this.geolocation.fix({
        enableHighAccuracy: accurate,
        timeout: 20_000,
        maximumAge: 30_000,
      });
      this.notePosition(fix);
      return fix;
    } catch {
      // a computer may be allowed to tell, and not know
      this.gps_allowed$.next(this.platform === 'web' && (await this.geolocation.isAllowed()));
      return { coords: { latitude: 0, longitude: 0 }, timestamp: Date.now() };
    }
  }

  /**
   * Returns a new position. Fails in a browser, for a user whom the company doesn't track, and when the position can't
   * be found.
   */
  async getCoordinates(): Promise<Fix['coords']> {
    if (this.platform === 'web' || !this.isTracked()) {
      throw new Error('Positions are not taken here');
    }
    const { coords } = await this.getCurrentPosition();
    if (!coords.latitude && !coords.longitude) throw new Error('There is no position');
    return coords;
  }

  /** Reads the location permissions. Never fails: a phone whose location is switched off counts as "denied". */
  async checkPermissions(): Promise<LocationPermissions> {
    const denied = { location: 'denied', coarseLocation: 'denied' } as const;
    const permissions = await this.geolocation.permissions().catch(() => denied);
    // a browser's permissions say nothing
    if (this.platform !== 'web') return this.notePermissions(permissions);
    return this.notePermissions(permissions, await this.geolocation.isAllowed());
  }

  /**
   * Asks the phone for the permission, if the user has agreed to that or the company tracks them. Returns the phone's
   * answer; true when there was nothing to ask, false after a failure.
   */
  requestPermission(): Promise<LocationPermissions | boolean | undefined> {
    return (this.asking ??= this.askForPermission().finally(() => (this.asking = undefined)));
  }

  private async askForPermission(): Promise<LocationPermissions | boolean | undefined> {
    if (this.platform === 'web') return this.askBrowser();
    if (!(await this.hasAgreed()) && !this.isTracked()) return undefined;

    try {
      const { location } = await this.checkPermissions();
      if (location === 'denied' || location === 'prompt') {
        return this.notePermissions(await this.geolocation.askPermissions());
      }
      if (location === 'prompt-with-rationale' && this.isTracked()) {
        const cancel = { text: this.translate.instant('c.cancel'), class: '_light' };
        this.offerSettings(this.translate.instant('c.settings'), cancel).catch(console.error);
      }
      return true;
    } catch {
      this.gps_allowed$.next(false);
      return false;
    }
  }

  /**
   * Makes the phone report its positions until `stop_gps` or the sign-out. Does nothing in a browser or for a user whom
   * the company doesn't track; without the user's consent, the reports begin when that is given.
   */
  async start_gps(): Promise<void> {
    await this.reporting.start();
  }

  stop_gps(): void {
    void this.reporting.stop();
  }

  /** Reads the permissions at start-up, and takes the first position of a user whom the company tracks. */
  private async prepare(): Promise<void> {
    await this.users.restored;
    if (!this.users.isAuthorized()) return;
    if (this.platform !== 'web' && !(await this.hasAgreed())) return;
    await this.checkPermissions();
    if (this.isTracked()) await this.getCurrentPosition({ accurate: true });
  }

  private isTracked(): boolean {
    return !!Number(this.users.user().permissions.GPS);
  }

  private async hasAgreed(): Promise<boolean> {
    return (await this.store.getJsonAsync(LOCATION_CONSENT_KEY)) === true;
  }

  private notePosition({ coords }: Fix): void {
    this.latitude.set(coords.latitude);
    this.longitude.set(coords.longitude);
    this.gps_allowed$.next(true);
  }

  private notePermissions(
    permissions: LocationPermissions,
    isAllowed = permissions.location !== 'denied',
  ): LocationPermissions {
    this.gps_allowed$.next(isAllowed);
    this.devicePermits$.next(permissions);
    if (permissions.location === 'granted' && this.reporting.waitsForPermission) {
      void this.reporting.start();
    }
    return permissions;
  }

  /**
   * Reads a browser's permissions. A browser only asks the user when a position is requested, so this requests one for
   * a user whom the company tracks.
   */
  private async askBrowser(): Promise<LocationPermissions> {
    if (this.isTracked() && !this.latitude()) await this.getCurrentPosition();
    return this.checkPermissions();
  }

  private async offerSettings(yes?: AlertAnswer, no?: AlertAnswer): Promise<void> {
    if (this.requestingPermission) return;
    this.requestingPermission = true;
    const question = this.translate.instant('a.appNeedsLocationNoPermissionOpenSettings');
    const isWanted = await this.alert.confirm(question, yes, no);
    this.requestingPermission = false;
    if (!isWanted) return;
    await this.settings.openApp();
    await this.checkPermissions();
  }

  // Part of the service's interface, not used by the app's screens.

  /** Whether the background tracker is active: from its first position until it stops. */
  readonly gps_tracking = this.reporting.isTracking.asReadonly();
}
