/*
 * Asks the map provider for the best round of a crew's open jobs as soon as the dialog starts, and
 * turns the answer into a proposed day with new times. Nothing is saved until the user confirms,
 * and then only if the proposal differs from the present order of stops. The events and the state
 * are set together from one answer, so a day that can't be optimized keeps an empty list of
 * events.
 */
import { Component, computed, inject, input, OnInit, signal } from '@angular/core';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { AlertService } from '../../../core/alert/alert.service';
import { injectIsWanted } from '../../../core/modal/open-dialog';
import { IconComponent } from '../../../core/ui/icon.component';
import { MapProviderService } from '../../../maps/map-provider.service';
import { ConfigService } from '../../../company/config.service';
import { DateFormatPipe } from '../../../company/format/date-format.pipe';
import { MoneyPipe } from '../../../company/format/money.pipe';
import type { ScheduleEventModel, TeamModel } from '../../../company/models/schedule.model';
import { workOf } from '../event-work';
import { isBegun, sortEventsByStartDate } from '../schedule-times';
import { ScheduleService } from '../schedule.service';
import { checkIfRoutesOptimized, placeOf, reordered, RouteState } from './route-order';

/** Sorts a crew's day for the shortest drive from the office and back. */
@Component({
  selector: 'app-routes-optimization',
  imports: [DateFormatPipe, IconComponent, MoneyPipe, TranslatePipe],
  templateUrl: './routes-optimization.dialog.html',
})
export class RoutesOptimizationModalComponent implements OnInit {
  private readonly alert = inject(AlertService);
  private readonly config = inject(ConfigService);
  private readonly isWanted = injectIsWanted();
  private readonly maps = inject(MapProviderService);
  private readonly schedule = inject(ScheduleService);
  private readonly translate = inject(TranslateService);

  readonly team = input.required<TeamModel>();
  readonly close = input.required<() => void>();

  /** Whether the route can be optimized; undefined while the map provider is asked. */
  protected readonly state = signal<RouteState | undefined>(undefined);
  /** The events in the proposed order, with their new times. */
  private readonly events = signal<ScheduleEventModel[]>([]);
  protected readonly isSaving = signal(false);
  /**
   * For display only. The route request builds its own text from address and state, the form that
   * placeOf gives the stops.
   */
  protected readonly office = [this.config.office().address, this.config.office().city]
    .filter(Boolean)
    .join(', ');
  protected readonly rows = computed(() =>
    this.events().map((event) => ({ event, ...workOf(event) })),
  );

  ngOnInit(): void {
    // Started here and not in the constructor, as the required input `team` can't be read before
    // it is set.
    void this.findRoute();
  }

  private async findRoute(): Promise<void> {
    const { events } = this.team();
    const { address, state } = this.config.office();
    const office = [address, state].filter(Boolean).join(',');
    const toDo = events.filter((event) => !isBegun(event));
    // Dropping empty places keeps the sequence that `reordered` gives its stops, so the provider's
    // indexes fit both lists. With jobs at A, nowhere and C, index 1 means C in each.
    const waypoints = toDo.map(placeOf).filter(Boolean);
    // a crew that has begun its day drives on from the last job
    const last = sortEventsByStartDate(events.filter(isBegun)).map(placeOf).filter(Boolean).pop();
    const route = await this.maps
      .directions({ origin: last ?? office, destination: office, waypoints })
      .catch(() => undefined);
    // A failed request also ends with an empty order. The check for `route` tells it from a day
    // without stops, where an empty order is right and counts as optimized.
    const order = route?.waypoint_order ?? [];
    // An order of another length would leave out jobs or point past the list, and the proposal
    // would no longer hold the whole day.
    if (!route || order.length !== waypoints.length) return this.state.set('UNOPTIMIZABLE');
    const [start] = this.config.timeSteps();
    this.events.set(reordered(events, order, this.schedule.date(), start));
    this.state.set(checkIfRoutesOptimized(order));
  }

  protected async optimizeRoutes(): Promise<void> {
    // A second click while the first save is under way does nothing.
    if (this.isSaving() || this.state() !== 'OPTIMIZABLE') return;
    this.isSaving.set(true);
    const text = this.translate.instant('a.waitRoutesOptimizing');
    this.alert.loading({ text, unique: 'routes_optimizing' });
    const outcome = await this.schedule
      .updateEvents(this.events(), this.team().events, undefined, this.isWanted)
      .finally(() => {
        // Runs after an error too, or the button would stay blocked and the loading message would
        // remain.
        this.isSaving.set(false);
        this.alert.destroyLoading();
      });
    // A failed save leaves the dialog open with its proposal, so the user can try again. Other
    // outcomes close it, including a change that still waits in the queue.
    if (outcome !== 'failed') this.close()();
  }
}
