/*
 * Shows the estimator's sales figures, first from the local cache and then from the server, and
 * asks for the location permission at intervals while the screen exists. A change of the
 * connection, a return and `refresh` all lead to `load`, which fills `stats`; today's estimates
 * and the periods are computed from it. Loads may overlap, so each takes a number, and only the
 * latest may show its answer and write it to the cache.
 */
import {
  Component,
  computed,
  DestroyRef,
  effect,
  inject,
  signal,
  untracked,
  ViewEncapsulation,
} from '@angular/core';
import { RouterLink } from '@angular/router';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import type { Figures, SalesFigures } from '../../../../server/estimatorhome/records';
import { ColonPipe } from '../../core/ui/colon.pipe';
import { IconComponent } from '../../core/ui/icon.component';
import { LoadFailureComponent } from '../../core/ui/load-failure.component';
import { FrameService } from '../../core/frame.service';
import { estimateTone } from '../../estimates/estimate-tone';
import { PullToRefreshDirective } from '../../formengine/controls/list/pull-to-refresh.directive';
import { GpsService } from '../../maps/gps.service';
import { refreshOnReturn } from '../../offline/lists/refresh-on-return.effect';
import { AskService } from '../../offline/ask.service';
import { ConfigService } from '../../company/config.service';
import { MoneyPipe } from '../../company/format/money.pipe';
import { EstDashboardDocuments } from './est-dashboard-documents.service';

const RECORD = 1;
const PERMISSION_INTERVAL = 10_000;

const periods = [
  ['this_week', 'e.thisWeek'],
  ['last_week', 'e.lastWeek'],
  ['this_month', 'e.thisMonth'],
  ['last_month', 'e.lastMonth'],
] as const;

/** The estimator's start screen: what was quoted and confirmed today, and in longer periods. */
@Component({
  selector: 'app-estimator-dashboard',
  imports: [
    ColonPipe,
    IconComponent,
    LoadFailureComponent,
    MoneyPipe,
    PullToRefreshDirective,
    RouterLink,
    TranslatePipe,
  ],
  templateUrl: './estimator-dashboard.screen.html',
  styleUrl: './estimator-dashboard.screen.css',
  encapsulation: ViewEncapsulation.None,
})
export class EstimatorDashboardComponent {
  private readonly ask = inject(AskService);
  private readonly documents = inject(EstDashboardDocuments);
  private readonly gps = inject(GpsService);
  protected readonly config = inject(ConfigService);

  /**
   * Uses what the cache has at hand, so that the first drawing may already have figures; otherwise
   * `load` fills them in.
   */
  readonly stats = signal<SalesFigures | undefined>(this.documents.getNow(RECORD));
  readonly showEstimates = signal(false);
  protected readonly hasFailed = signal(false);
  /** Number of the latest load; answers to earlier ones are ignored. */
  private turn = 0;

  /**
   * An estimate number `1204-E` gives the lead `1204`. A status that the configuration doesn't
   * know leaves name and tone empty.
   */
  protected readonly today = computed(() =>
    this.stats()?.today.estimates.map((estimate) => {
      const status = this.config.estimateStatus(estimate.status);
      return {
        ...estimate,
        lead: estimate.estimate_no.split('-')[0],
        state: status?.name ?? '',
        tone: status ? estimateTone(status) : '',
      };
    }),
  );

  /**
   * The sales figures of each period, drawn as tree trunks. Their areas represent the amounts, so the widths are square
   * roots.
   */
  protected readonly periods = computed(() => {
    const stats = this.stats();
    if (!stats) return [];
    const most = Math.max(...periods.map(([key]) => stats[key].revenue));
    // With a highest revenue of 10,000, a period of 2,500 gets the size √0.25 = 0.5; if 900 of it
    // is confirmed, its heart is √0.36 = 0.6 of that. A whole of 0 gives 0 instead of a division
    // by zero.
    const share = (part: number, whole: number) => (whole > 0 ? Math.sqrt(part / whole) : 0);
    return periods.map(([key, label]) => {
      const figures: Figures = stats[key];
      const { revenue, revenue_confirmed } = figures;
      return {
        ...figures,
        key,
        label,
        size: share(revenue, most),
        heart: share(revenue_confirmed, revenue),
      };
    });
  });

  constructor() {
    inject(FrameService).pageTitle.set(inject(TranslateService).instant('s.dashboard'));
    effect(() => {
      // Read only to make the effect run again when the connection changes; `untracked` keeps
      // signals read by `load` from doing the same.
      this.config.online();
      untracked(() => void this.load());
    });
    refreshOnReturn(() => this.load(), { whileOpen: true });
    const { hideCorners } = inject(FrameService);
    hideCorners.set(true);
    const timer = setInterval(() => void this.gps.requestPermission(), PERMISSION_INTERVAL);
    // The frame outlives this screen, so its corners have to be restored, and the timer would go
    // on without being cleared.
    inject(DestroyRef).onDestroy(() => {
      clearInterval(timer);
      hideCorners.set(false);
    });
  }

  protected refresh(): void {
    void this.gps.requestPermission();
    void this.load();
  }

  /** Shows the cached figures at once, then the server's. */
  protected async load(): Promise<void> {
    const turn = ++this.turn;
    this.hasFailed.set(false);
    // Cached figures only fill an empty screen and don't replace figures that are already shown.
    const restored = this.documents.get(RECORD).then((kept) => {
      if (kept && !this.stats()) this.stats.set(kept);
    });
    const { data } = await this.ask.get<SalesFigures>('/leads/stat');
    // Waits for the cache as well, so a failure is reported only after the kept figures had their
    // chance to appear.
    await restored;
    // If load 2 starts while load 1 is waiting, answer 1 is dropped here, and so is its failure.
    if (turn !== this.turn) return;
    this.hasFailed.set(!data);
    // After a failure the earlier figures stay on the screen and in the cache.
    if (!data) return;
    this.stats.set(data);
    void this.documents.replaceAll([{ ...data, id: RECORD }]);
  }
}
