import { Component, computed, DestroyRef, effect, inject, signal, untracked } from '@angular/core';
import { takeUntilDestroyed, toSignal } from '@angular/core/rxjs-interop';
import { ActivatedRoute, Router } from '@angular/router';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { briefly } from '../../core/briefly';
import { CoreService } from '../../core/core.service';
import { deepEqual } from '../../core/records';
import { FrameService } from '../../core/frame.service';
import type { CameraConfig, MapMarker } from '../../maps/map-marker';
import { MapComponent } from '../../maps/map/map.component';
import { refreshOnReturn } from '../../offline/lists/refresh-on-return.effect';
import { AskService, isGone } from '../../offline/ask.service';
import { ConfigService } from '../../company/config.service';
import { UxService } from '../../company/ux.service';
import { ChangedPlanService } from '../changed-plan.service';
import { IN_PROGRESS, type JobRecord, ON_MY_WAY } from '../job.model';
import { JobMenuService } from './job-menu.service';
import { JobProfileComponent } from './job-profile.component';
import { JobSummaryComponent } from './job-summary.component';
import { OpenJobService } from './open-job.service';

const AGENDA = '/fieldworker/agenda';
/** Zoom level that shows a house and its neighbours. */
const CLOSE = 20;

/** Shows a job: its profile, the summary of its work, or its place on the map. */
@Component({
  selector: 'app-job',
  imports: [JobProfileComponent, JobSummaryComponent, MapComponent, TranslatePipe],
  providers: [JobMenuService, OpenJobService],
  template: `
    @if (job(); as job) {
      @if (showSummary) {
        @if (open.isLoaded()) {
          <app-job-summary [data]="job" (reload)="load()" />
        }
      } @else {
        @if (showWorkMap()) {
          <div class="sub">
            <button type="button" class="btn _light" (click)="showWorkMap.set(false)">
              {{ 'c.closeMap' | translate }}
            </button>
          </div>
          <wmap class="job-map" [markers]="markers()" [cameraConfig]="camera()" />
        }
        <app-job-profile
          [data]="job"
          [date]="address().date"
          [showWorkMap]="showWorkMap()"
          [canGoOn]="canGoOn"
          (reload)="load()"
          (toggleMap)="showWorkMap.set(true)"
        />
      }
    }
    @if (!job() || (showSummary && !open.isLoaded())) {
      <p class="loading" role="status">{{ 'c.loading' | translate }}</p>
    }
  `,
})
export class JobProfilePageComponent {
  private readonly ask = inject(AskService);
  private readonly config = inject(ConfigService);
  private readonly destroyRef = inject(DestroyRef);
  private readonly plan = inject(ChangedPlanService);
  private readonly router = inject(Router);
  protected readonly open = inject(OpenJobService);

  private readonly route = inject(ActivatedRoute);
  private readonly path = toSignal(this.route.paramMap, { requireSync: true });
  protected readonly address = computed(() => ({
    id: Number(this.path().get('id')),
    date: this.path().get('date') ?? '',
  }));
  protected readonly showSummary = !!this.route.snapshot.routeConfig?.path?.endsWith('summary');
  protected readonly showWorkMap = signal(false);
  protected readonly job = this.open.job;

  private readonly position = computed(
    () => ({ lat: this.job()?.latitude || 0, lng: this.job()?.longitude || 0 }),
    { equal: (one, other) => one.lat === other.lat && one.lng === other.lng },
  );
  /** Whether the job's position is known; otherwise the map shows the surroundings of the office. */
  private readonly isPlaced = computed(() => !!(this.position().lat || this.position().lng));
  protected readonly camera = computed((): CameraConfig | null =>
    this.isPlaced() ? { coordinate: this.position(), zoom: CLOSE } : null,
  );
  protected readonly markers = computed((): MapMarker[] => {
    const mId = `job${this.address().id}`;
    return this.isPlaced() ? [{ mId, id: mId, coordinate: this.position(), ...PIN }] : [];
  });

  constructor() {
    inject(FrameService).pageTitle.set(inject(TranslateService).instant('f.jobProfile'));
    const { hideCorners } = inject(UxService);
    hideCorners.set(!this.showSummary);
    this.destroyRef.onDestroy(() => hideCorners.set(false));
    effect(() => {
      this.address();
      untracked(() => {
        this.showWorkMap.set(false);
        void this.load();
      });
    });
    // what was done without network has reached the server; a summary that is being written isn't disturbed
    inject(CoreService)
      .on('sync')
      .pipe(takeUntilDestroyed())
      .subscribe(() => this.showSummary || void this.refresh(false));
    this.plan.changed$
      .pipe(takeUntilDestroyed())
      .subscribe(({ id, start, end, address, latitude, longitude }) => {
        this.open.update(id, { start, end, address, latitude, longitude });
        void this.locate();
      });
    refreshOnReturn(
      async () => {
        if (!this.showSummary && this.open.isLoaded()) await this.refresh();
      },
      { whileOpen: true },
    );
  }

  /**
   * Loads the job. `isQuiet` means that the user hasn't asked for it and isn't told of a failure. False if the crew no
   * longer has the job: the agenda opens then.
   */
  protected async load(isQuiet = false): Promise<boolean> {
    const { id, date } = this.address();
    const failure = await this.open.load(id, date, isQuiet);
    if (this.destroyRef.destroyed) return false;
    if (!failure) void this.locate();
    if (!failure || failure.failure === 'left' || (isQuiet && !isGone(failure))) return true;
    const job = this.job();
    if (job && isGone(failure)) this.plan.tellGone(job, failure);
    else if (failure.failure !== 'offline') this.ask.tell(failure);
    void this.router.navigateByUrl(AGENDA);
    return false;
  }

  /**
   * Loads the job anew. If the office has moved it, corrected its address or taken it off the plan, the crew is told, and the
   * result is false, unless the crew is at work: it can finish the job at any time. `isQuiet`: see `load`.
   */
  private async refresh(isQuiet = true): Promise<boolean> {
    const seen = this.job();
    if (!(await this.load(isQuiet))) return false;
    const job = this.job();
    if (!job || job.id !== seen?.id) return false;
    return !this.plan.tellChanges(job, seen) || job.state === IN_PROGRESS;
  }

  /**
   * Whether the crew can still take the step that is shown, as far as a slow line tells in time. Meanwhile the user may
   * have left the page, and the leader's other phone may have begun or finished the job.
   */
  protected readonly canGoOn = async (): Promise<boolean> => {
    if (!this.config.online()) return true;
    const { id } = this.address();
    const stage = stageOf(this.job()!);
    const endSpinner = this.config.addSpinner();
    const isAsSeen = (await briefly(this.refresh()).finally(endSpinner)) ?? true;
    const job = this.job();
    const isOpen = !this.destroyRef.destroyed && job?.id === id;
    return isAsSeen && isOpen && stageOf(job) === stage;
  };

  /** Finds the position of a job that has only an address. */
  private async locate(): Promise<void> {
    const job = this.job();
    if (!job || this.isPlaced() || !this.config.online()) return;
    const { lat, lng } = await this.config.geocodeAddress(job.address);
    // the office may have moved the job meanwhile
    const now = this.job();
    if (now?.id !== job.id || this.isPlaced() || !deepEqual(now.address, job.address)) return;
    this.open.update(job.id, { latitude: lat, longitude: lng });
  }
}

/** The job's state, in which a crew on its way has the same steps before it as one that hasn't set out. */
const stageOf = ({ state }: JobRecord) => Math.max(state, ON_MY_WAY);

const PIN = { iconSize: { width: 34, height: 48 }, iconAnchor: { x: 17, y: 48 } };
