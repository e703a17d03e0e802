import { DestroyRef, inject, Service, signal } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { merge, Subject } from 'rxjs';
import { CoreService } from '../core/core.service';
import { DataStoreService } from '../core/data-store.service';
import { HttpService } from '../core/http.service';
import { APP_LIFE } from '../core/platform/app-life';
import { BACKGROUND_TRACKER } from '../core/platform/background-tracker';
import type { Fix } from '../core/platform/geolocation';
import { PLATFORM } from '../core/platform/platform';
import { TRACKER_OWNER_KEY } from '../core/stored-keys';
import { currentOwner } from '../offline/cache/own-records';
import { LOCATION_CONSENT_KEY } from '../signin/onboarding/store-keys';
import { UserService } from '../signin/user.service';

/** Stored owner of a tracker that still has to be stopped. */
const NOBODY = '-';
const METRES_BETWEEN_POSITIONS = 100;

interface Upload {
  owner: string;
  url: string;
  token: string;
}

const headersOf = ({ token }: Upload) => ({
  Accept: 'application/json, text/plain, */*',
  Authorization: token,
  'Content-Type': 'application/json',
});

/**
 * Keeps the phone's background tracker in step with the session: it runs while it is wanted and the user has agreed,
 * always with that user's current token. Screens use it through `GpsService`.
 */
@Service()
export class PositionReportingService {
  private readonly core = inject(CoreService);
  private readonly http = inject(HttpService);
  private readonly platform = inject(PLATFORM);
  private readonly store = inject(DataStoreService);
  private readonly tracker = inject(BACKGROUND_TRACKER);
  private readonly translate = inject(TranslateService);
  private readonly users = inject(UserService);

  /** Whether the tracker is active: from its first position until it stops. */
  readonly isTracking = signal(false);
  readonly positions$ = new Subject<Fix>();
  readonly denied$ = new Subject<void>();

  /**
   * Owner for whom the tracker should run, or "". Before `start` or `stop` is called, it is as the app's last run has
   * left it.
   */
  private wantedBy?: string;
  private isDenied = false;
  private running?: Upload;
  private lastUpdate = Promise.resolve();

  constructor() {
    this.core.on('logout').subscribe(() => void this.stop());
    merge(this.core.on('tokenRenewed'), this.core.on('locationConsent')).subscribe(
      () => void this.update(),
    );
    // A start or a stop that has failed is tried again.
    const stopListening = inject(APP_LIFE).onActive((isActive) => isActive && void this.update());
    inject(DestroyRef).onDestroy(stopListening);
    void this.update();
  }

  /** Whether the tracker would run if the phone allowed it. */
  get waitsForPermission(): boolean {
    return this.isWanted() && this.isDenied;
  }

  start(): Promise<void> {
    this.wantedBy = currentOwner(this.http);
    this.isDenied = false;
    return this.update();
  }

  stop(): Promise<void> {
    this.wantedBy = '';
    this.isTracking.set(false);
    return this.update();
  }

  /**
   * Starts or stops the tracker as needed. Updates run one at a time, so that a stop never overtakes a start. Never
   * fails.
   */
  private update(): Promise<void> {
    if (this.platform === 'web') return this.lastUpdate;
    return (this.lastUpdate = this.lastUpdate.then(() => this.bringInStep()).catch(console.error));
  }

  private async bringInStep(): Promise<void> {
    await this.users.restored;
    const hasAgreed = (await this.store.getJsonAsync(LOCATION_CONSENT_KEY)) === true;
    const lastOwner = await this.store.get(TRACKER_OWNER_KEY);
    this.wantedBy ??= lastOwner === currentOwner(this.http) ? lastOwner : '';
    const upload = hasAgreed ? this.wantedUpload() : undefined;

    if (!upload) {
      if (!this.running && !lastOwner) return;
      this.running = undefined;
      this.isTracking.set(false);
      await this.store.set(TRACKER_OWNER_KEY, NOBODY);
      await this.tracker.stop();
      await this.store.remove(TRACKER_OWNER_KEY);
    } else if (upload.owner !== this.running?.owner) {
      await this.startTracker(upload);
    } else if (upload.token !== this.running.token) {
      await this.tracker.setHeaders(headersOf(upload));
      this.running = upload;
    }
  }

  private isWanted(): boolean {
    return !!this.wantedBy && this.wantedBy === currentOwner(this.http);
  }

  private wantedUpload(): Upload | undefined {
    const token = this.http.header('authorization');
    const isTracked = !!Number(this.users.user().permissions.GPS);
    if (!this.isWanted() || this.isDenied || !token || !isTracked) return undefined;
    return { owner: currentOwner(this.http), url: `${this.http.url}/gps/create`, token };
  }

  private async startTracker(upload: Upload): Promise<void> {
    await this.store.set(TRACKER_OWNER_KEY, upload.owner);
    const settings = {
      url: upload.url,
      headers: headersOf(upload),
      distanceFilter: METRES_BETWEEN_POSITIONS,
      notice: { title: 'Quorvin', text: this.translate.instant('s.positionIsRecorded') },
    };
    const isCurrent = () => upload.owner === this.wantedBy;
    await this.tracker.start(settings, {
      position: (fix) => {
        if (!isCurrent()) return;
        this.isTracking.set(true);
        this.positions$.next(fix);
      },
      denied: () => {
        if (!isCurrent()) return;
        this.isDenied = true;
        void this.update();
        this.denied$.next();
      },
      failed: (error) => {
        console.error(error);
        if (!isCurrent()) return;
        this.running = undefined;
        this.isTracking.set(false);
      },
    });
    this.running = upload;
  }
}
